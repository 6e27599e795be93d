/**
 * Lays captions out in rows that stay where they are, so that nobody loses their place: words are only added to the
 * bottom row, and a full row is never wrapped again, even when the engine corrects it.
 */

import { clamp } from '../clamp'
import type { Milliseconds } from '../time/durations'
import type { CaptionSpeaker, LiveCaptionFrame, LiveCaptionLine } from './frame'
import { type CaptionToken, captionTokens, joinCaptionTokens } from './tokens'

/** The rest is room for corrections of a full row. */
const CAPTION_ROW_FILL = 0.95
/** Letters may be drawn a hair wider than they were measured, and the row would break. */
const CORRECTED_ROW_FILL = 0.99
/** How long words that drop out of what is being heard stay. Most of them come back at once. */
export const CAPTION_TAIL_HOLD_MS = 200
/** How many words a correction may move the end of a full row. */
const ANCHOR_REACH = 6

const CLOSING_MARK = /^[、。，．！？：；）」』】〉》”’]$/u

export interface CaptionRow {
  /** The same for as long as the row exists. */
  key: string
  blockId: string
  text: string
  /** Words that may still change, with the space before them. */
  tail: string
  /** Begins its block. */
  first: boolean
  /** Leaves room for the speaker's name. */
  named: boolean
  /** Complete: another row follows, or the block is committed. */
  done: boolean
  speaker?: CaptionSpeaker
}

export interface CaptionLayoutState {
  signature: string
  blocks: ReadonlyMap<string, BlockLayout>
  /** The rows of all blocks, in order. */
  rows: CaptionRow[]
  /** When to lay out again although no frame has come. */
  recheckAt: Milliseconds | null
}

export interface CaptionLayoutOptions {
  width: number
  measure(text: string): number
  /** Names all that `measure` depends on. */
  signature: string
  now: Milliseconds
  /** The room for the speaker's name. */
  indent?(line: LiveCaptionLine, index: number): number
}

interface Word extends CaptionToken {
  tentative: boolean
}

/** Positions count from the start of the line, with the words that were cut from its front. */
interface PlacedRow {
  number: number
  start: number
  end: number
  words: Word[]
  isFull: boolean
}

interface BlockLayout {
  line: LiveCaptionLine
  indent: number
  words: Word[]
  /** Since when these words stand there. */
  since: Milliseconds
  placed: PlacedRow[]
  nextNumber: number
  namedNumber: number | null
  rows: CaptionRow[]
  recheckAt: Milliseconds | null
}

export function layoutCaptionRows(
  previous: CaptionLayoutState | null,
  frame: LiveCaptionFrame | null,
  options: CaptionLayoutOptions,
): CaptionLayoutState {
  const before = previous?.signature === options.signature ? previous.blocks : new Map<string, BlockLayout>()
  const blocks = new Map<string, BlockLayout>()
  for (const [index, line] of (frame?.lines ?? []).entries()) {
    let id = line.id ?? fallbackId(line, index)
    while (blocks.has(id)) id += "'"
    blocks.set(id, layoutBlock(id, line, before.get(id), options.indent?.(line, index) ?? 0, options))
  }
  const laidOut = [...blocks.values()]
  const rechecks = laidOut.flatMap(({ recheckAt }) => recheckAt ?? [])
  return {
    signature: options.signature,
    blocks,
    rows: laidOut.flatMap(({ rows }) => rows),
    recheckAt: rechecks.length > 0 ? Math.min(...rechecks) : null,
  }
}

/** The last rows that the window has room for. With `extra`, also rows that are sliding out of it. */
export function visibleCaptionRows(rows: readonly CaptionRow[], lines: number, extra = 0): CaptionRow[] {
  return rows.slice(-(lines + extra))
}

/** How many lines the rows have moved up. */
export function captionAdvance(before: readonly string[], after: readonly string[]): number {
  const last = before.at(-1)
  const place = last === undefined ? -1 : after.indexOf(last)
  return place < 0 ? 0 : after.length - 1 - place
}

function fallbackId({ speaker }: LiveCaptionLine, index: number): string {
  return `line-${index}-${speaker?.label ?? ''}`
}

function layoutBlock(
  blockId: string,
  line: LiveCaptionLine,
  previous: BlockLayout | undefined,
  indent: number,
  { width, measure, now }: CaptionLayoutOptions,
): BlockLayout {
  if (previous && previous.recheckAt === null && isSameText(previous, line, indent)) {
    return { ...previous, line, rows: previous.rows.map((row) => withSpeaker(row, line.speaker)) }
  }

  const cut = line.cut ?? 0
  const isCommitted = !line.live && !line.tail
  const heard = blockWords(line)
  const held = isCommitted ? null : heldWords(heard, previous, cut, now)
  const words = held ?? heard
  const end = cut + words.length
  const since = previous && isSameWords(previous.words, words) ? previous.since : now

  let namedNumber = previous?.namedNumber ?? null
  /** Without the name's room on the one row that has it, which is the first row with enough. */
  function roomOf(number: number, used = 0): number {
    if (indent > 0 && namedNumber === null && used + indent <= width) namedNumber = number
    return width - (namedNumber === number ? indent : 0)
  }

  const placed: PlacedRow[] = []
  let start = cut
  let shift = 0
  const rowsBefore = previous?.placed ?? []
  for (const [index, row] of rowsBefore.entries()) {
    if (!row.isFull || start >= end) break
    if (row.end + shift <= cut) continue
    const guess = row.end + shift
    const rowEnd = findAnchor(words, cut, row, rowsBefore[index + 1], start, guess) ?? clamp(guess, start + 1, end)
    const inPlace = words.slice(start - cut, rowEnd - cut)
    const room = roomOf(row.number, measure(joinCaptionTokens(row.words)))
    const fits = row.start + shift >= cut && measure(joinCaptionTokens(inPlace)) <= room * CORRECTED_ROW_FILL
    const kept = isCommitted ? row.words.map((word) => ({ ...word, tentative: false })) : row.words
    const rowStart = Math.min(start, row.start + shift)
    placed.push({ ...row, start: rowStart, end: rowEnd, words: fits ? inPlace : kept })
    shift = rowEnd - row.end
    start = rowEnd
  }

  let nextNumber = previous?.nextNumber ?? 0
  const bottom = rowsBefore.find(({ isFull }) => !isFull)
  if (start < end) {
    const number = bottom?.number ?? nextNumber
    const spans = wrapRows(words, start - cut, width, roomOf(number), measure)
    for (const [index, span] of spans.entries()) {
      const isBottom = index === spans.length - 1
      const rowNumber = index === 0 && bottom ? bottom.number : nextNumber++
      placed.push({ number: rowNumber, start, end: start + span.length, words: span, isFull: !isBottom })
      start += span.length
    }
  }

  const rows = placed.map(
    ({ number, words }, index): CaptionRow =>
      withSpeaker(
        {
          key: `${blockId}#${number}`,
          blockId,
          ...rowText(words),
          first: number === 0,
          named: indent > 0 && number === namedNumber,
          done: isCommitted || index < placed.length - 1,
        },
        line.speaker,
      ),
  )
  const recheckAt = held ? since + CAPTION_TAIL_HOLD_MS : null
  return { line, indent, words, since, placed, nextNumber, namedNumber, rows, recheckAt }
}

function blockWords({ text, tail }: LiveCaptionLine): Word[] {
  const settled = captionTokens(text).map((token) => ({ ...token, tentative: false }))
  const tentative = captionTokens(tail).map((token) => ({ ...token, tentative: true }))
  const [last, first] = [settled.at(-1), tentative[0]]
  if (last?.cjk && first?.cjk) first.glue = true
  return [...settled, ...tentative]
}

function rowText(words: readonly Word[]): Pick<CaptionRow, 'text' | 'tail'> {
  const tentativeAt = words.findIndex(({ tentative }) => tentative)
  if (tentativeAt < 0) return { text: joinCaptionTokens(words), tail: '' }
  const tail = joinCaptionTokens(words.slice(tentativeAt))
  const hasSpace = tentativeAt > 0 && !words[tentativeAt]?.glue
  return { text: joinCaptionTokens(words.slice(0, tentativeAt)), tail: hasSpace ? ` ${tail}` : tail }
}

/** Every row takes at least one word, and then what fits. */
function wrapRows(
  words: readonly Word[],
  from: number,
  width: number,
  firstWidth: number,
  measure: (text: string) => number,
): Word[][] {
  const rows: Word[][] = []
  let row: Word[] = []
  for (const word of words.slice(from)) {
    const room = rows.length === 0 ? firstWidth : width
    // A full stop never begins a row.
    const limit = CLOSING_MARK.test(word.t) ? room : room * CAPTION_ROW_FILL
    if (row.length > 0 && measure(joinCaptionTokens([...row, word])) > limit) {
      rows.push(row)
      row = []
    }
    row.push(word)
  }
  return [...rows, row]
}

/**
 * Where a full row ends among words that may have been corrected: after the last word that it showed, and before the
 * first word of the row below it. One of the two is enough. The nearest place counts, the earlier one of two.
 */
function findAnchor(
  words: readonly Word[],
  cut: number,
  row: PlacedRow,
  next: PlacedRow | undefined,
  from: number,
  guess: number,
): number | null {
  const isAfterLast = (end: number) => isSameWord(words[end - 1 - cut], row.words.at(-1))
  const isBeforeNext = (end: number) => isSameWord(words[end - cut], next?.words[0])
  const isBoth = (end: number) => isAfterLast(end) && isBeforeNext(end)
  if (guess > from && isBoth(guess)) return guess
  const places = Array.from({ length: ANCHOR_REACH + 1 }, (_, distance) => [guess - distance, guess + distance])
    .flat()
    .filter((end) => end > from && end <= cut + words.length)
  return places.find(isBoth) ?? places.find((end) => isAfterLast(end) || isBeforeNext(end)) ?? null
}

function isSameWord(a: Word | undefined, b: Word | undefined): boolean {
  return !!a && !!b && (a.t === b.t || normalise(a.t) === normalise(b.t))
}

function normalise(word: string): string {
  return word.toLowerCase().replace(/[^\p{L}\p{M}\p{N}]/gu, '') || word
}

/** The words of before, while those that are missing at their end may still come back. */
function heldWords(words: Word[], previous: BlockLayout | undefined, cut: number, now: Milliseconds): Word[] | null {
  if (!previous || (previous.line.cut ?? 0) !== cut || now >= previous.since + CAPTION_TAIL_HOLD_MS) return null
  const missing = previous.words.slice(words.length)
  const isShorter = missing.length > 0 && isSameWords(previous.words.slice(0, words.length), words)
  return isShorter && missing.every(({ tentative }) => tentative) ? [...words, ...missing] : null
}

function isSameWords(a: readonly Word[], b: readonly Word[]): boolean {
  return a.length === b.length && a.every(({ t }, index) => t === b[index]?.t)
}

function isSameText({ line, indent }: BlockLayout, other: LiveCaptionLine, otherIndent: number): boolean {
  return (
    line.text === other.text &&
    line.tail === other.tail &&
    line.live === other.live &&
    line.cut === other.cut &&
    indent === otherIndent
  )
}

function withSpeaker({ speaker: _, ...row }: CaptionRow, speaker: CaptionSpeaker | undefined): CaptionRow {
  return speaker ? { ...row, speaker } : row
}
