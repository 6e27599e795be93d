/** Brings together what two computers made of the same notes. Where both changed the same lines, both versions stay. */

import { AI_START, markAiLines, stripAiMarkers, stripAllAiBlocks } from './ai-markers'

interface Versions {
  /** What both started from. */
  base: string
  mine: string
  theirs: string
}

const LIST_ITEM = /^\s*(?:[-*+]|\d+[.)])\s/

export function mergeNotes({ base, mine, theirs }: Versions): string {
  if (theirs === base || theirs === mine) return mine
  if (mine === base) return theirs
  const versions = [base, mine, theirs]
  if (!versions.some((text) => text.includes(AI_START))) return mergeLines(versions)
  // Markers all look alike. Merged as lines, they could close round what the person typed, and the next rewrite drops that.
  const linesOf = (text: string) => text.split('\n').map((line) => line.trim())
  const own = new Set([mine, theirs].flatMap((text) => linesOf(stripAllAiBlocks(text))))
  const isOwn = (line: string) => (line.trim() ? own.has(line.trim()) : undefined)
  return markAiLines(mergeLines(versions.map(stripAiMarkers)), isOwn)
}

function mergeLines(versions: string[]): string {
  const [old, own, other] = versions.map((text) => (text ? text.split('\n') : [])) as [string[], string[], string[]]
  const placesInOwn = placesOf(old, own)
  const placesInOther = placesOf(old, other)
  const merged: string[] = []
  let start = { old: 0, own: 0, other: 0 }
  for (let index = 0; index <= old.length; index++) {
    const isEnd = index === old.length
    const [inOwn, inOther] = isEnd ? [own.length, other.length] : [placesInOwn[index], placesInOther[index]]
    if (inOwn === undefined || inOther === undefined) continue
    const before = old.slice(start.old, index)
    merged.push(...mergeStretch(before, own.slice(start.own, inOwn), other.slice(start.other, inOther)))
    if (!isEnd) merged.push(old[index] ?? '')
    start = { old: index + 1, own: inOwn + 1, other: inOther + 1 }
  }
  return merged.join('\n')
}

function mergeStretch(old: string[], own: string[], other: string[]): string[] {
  const isSame = (a: string[], b: string[]) => a.join('\n') === b.join('\n')
  if (isSame(other, old) || isSame(other, own)) return own
  if (isSame(own, old)) return other
  // A line that only one of them left as it was has been changed by the other, who may still be typing in it.
  const isChanged = (line: string) => line !== '' && old.includes(line) && !own.includes(line)
  const place = other.findIndex(isChanged)
  const mine = own.filter((line) => !line || !(other.includes(line) || old.includes(line)))
  const theirs = (start: number, end?: number) => other.slice(start, end).filter((line) => !isChanged(line))
  const parts = place < 0 ? [other, mine] : [theirs(0, place), mine, theirs(place)]
  const lines: string[] = []
  for (const part of parts.map(withoutOuterBlanks)) {
    const isOneList = LIST_ITEM.test(lines.at(-1) ?? '') && LIST_ITEM.test(part[0] ?? '')
    if (lines.length > 0 && part.length > 0 && !isOneList) lines.push('')
    lines.push(...part)
  }
  const blankAt = (place: number) => (own.at(place) === '' || other.at(place) === '' ? [''] : [])
  return lines.length > 0 ? [...blankAt(0), ...lines, ...blankAt(-1)] : blankAt(0)
}

function withoutOuterBlanks(lines: string[]): string[] {
  const first = lines.findIndex(Boolean)
  return first < 0 ? [] : lines.slice(first, lines.findLastIndex(Boolean) + 1)
}

/** Where each line of `old` stands in `text`, for the longest list of lines that both have in the same order. */
function placesOf(old: string[], text: string[]): (number | undefined)[] {
  // Most edits are at the end, and to compare all pairs of lines of long notes takes seconds.
  const first = old.findIndex((line, index) => line !== text[index])
  if (first < 0) return old.map((_, index) => index)
  const counts = Array.from({ length: old.length + 1 }, (_, a) => new Uint32Array(a < first ? 0 : text.length + 1))
  const countFrom = (a: number, b: number) => counts[a]?.[b] ?? 0
  for (let a = old.length - 1; a >= first; a--) {
    for (let b = text.length - 1; b >= first; b--) {
      const count =
        old[a] === text[b] ? countFrom(a + 1, b + 1) + 1 : Math.max(countFrom(a + 1, b), countFrom(a, b + 1))
      counts[a]?.fill(count, b, b + 1)
    }
  }
  const places: (number | undefined)[] = old.map(() => undefined)
  for (let a = 0, b = 0; a < old.length && b < text.length; ) {
    if (old[a] === text[b]) places[a++] = b++
    else if (countFrom(a + 1, b) >= countFrom(a, b + 1)) a++
    else b++
  }
  return places
}
