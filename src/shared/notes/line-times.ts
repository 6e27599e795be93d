/** Each line of the notes keeps the meeting time at which it was started. The times are stored beside the Markdown. */
import { parseJson } from '../json'
import { clockText } from '../time/clock'
import { type Milliseconds, SECOND } from '../time/durations'

/** One text block of the editor, without Markdown markers. */
interface NoteLineInput {
  text: string
  heading?: boolean
}

export interface NoteLineTime extends NoteLineInput {
  t: Milliseconds | null
}

export interface StoredNoteLine {
  text: string
  t: Milliseconds
}

interface StoredNoteLineTimes {
  v: 1
  lines: StoredNoteLine[]
}

/** What cannot be read has no times. */
export function parseNoteLineTimes(json: string | null | undefined): StoredNoteLine[] {
  const stored = parseJson(json) as Partial<StoredNoteLineTimes> | null | undefined
  if (stored?.v !== 1 || !Array.isArray(stored.lines)) return []
  return stored.lines
    .filter((line) => typeof line?.text === 'string' && Number.isFinite(line.t) && line.t >= 0)
    .map(({ text, t }) => ({ text, t }))
}

export function serializeNoteLineTimes(entries: readonly NoteLineTime[]): string {
  const lines = entries.flatMap(({ text, t }) => (t === null ? [] : { text, t }))
  return JSON.stringify({ v: 1, lines } satisfies StoredNoteLineTimes)
}

export function formatNoteLineTime(time: Milliseconds): string {
  return clockText(time / SECOND)
}

/** Lines are matched by their text, without the spaces at its ends, which Markdown does not keep. */
export function applyStoredNoteLineTimes(
  current: readonly NoteLineTime[],
  stored: readonly StoredNoteLine[],
): NoteLineTime[] {
  const timesByText = new Map<string, Milliseconds[]>()
  for (const { text, t } of stored) timesByText.set(text.trim(), [...(timesByText.get(text.trim()) ?? []), t])
  return current.map((entry) => {
    const t = canHaveTime(entry) ? timesByText.get(entry.text.trim())?.shift() : undefined
    return t === undefined ? entry : { ...entry, t }
  })
}

/** Carries the times across one edit. `known` may remember the time of a text that comes back, as after a cut. */
export function reconcileNoteLineTimes(
  prev: readonly NoteLineTime[],
  lines: readonly NoteLineInput[],
  nowMs: Milliseconds | null,
  known?: (text: string) => Milliseconds | undefined,
): NoteLineTime[] {
  const shorter = Math.min(prev.length, lines.length)
  let start = 0
  while (start < shorter && isSameLine(prev[start], lines[start])) start++
  let end = 0
  while (end < shorter - start && isSameLine(prev.at(-1 - end), lines.at(-1 - end))) end++

  const untaken: (NoteLineTime | undefined)[] = prev.slice(start, prev.length - end)
  const take = (index: number) => untaken.splice(index, 1, undefined)[0]?.t ?? null
  const changed = lines.slice(start, lines.length - end)

  // Unchanged lines go first. Else a new line above one of them would pass for an edit of it, and take its time.
  const keptTimes = changed.map((line) => {
    if (!canHaveTime(line)) return null
    const index = untaken.findIndex((old) => isSameLine(old, line))
    return index < 0 ? undefined : take(index)
  })
  const timeOfNewText = ({ text }: NoteLineInput, index: number) => {
    const old = untaken[index]
    if (old && canHaveTime(old)) return old.t ?? nowMs
    const isFirstKey = old && !old.heading && [...text.trim()].length === 1
    return isFirstKey ? nowMs : (known?.(text) ?? nowMs)
  }
  const middle = changed.map((line, index) => {
    const kept = keptTimes[index]
    return { ...line, t: kept === undefined ? timeOfNewText(line, index) : kept }
  })
  return [...prev.slice(0, start), ...middle, ...prev.slice(prev.length - end)]
}

function canHaveTime({ text, heading }: NoteLineInput): boolean {
  return !heading && text.trim() !== ''
}

function isSameLine(a: NoteLineInput | undefined, b: NoteLineInput | undefined): boolean {
  return a !== undefined && b !== undefined && a.text === b.text && !a.heading === !b.heading
}
