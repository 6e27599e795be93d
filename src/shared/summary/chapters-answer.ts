/** Reads chapters out of a model's answer. */
import type { Chapter } from '../recordings/transcript'
import type { Seconds } from '../time/durations'
import { collapseSpaces, unquote, withoutThoughts } from './answer-text'

/**
 * `start` is null when no time could be read, or when a second headline came without a start of
 * its own. Such a block is dropped later, but until then it catches its own summary, which would
 * otherwise overwrite that of the chapter before.
 */
interface Block {
  start: Seconds | null
  headline: string
  summary: string
}

/**
 * Takes list numbers, bold signs and a full-width colon in its stride: `1. **Start:** 02:15` gives
 * the name `Start` and the value `02:15`.
 */
const FIELD_RE =
  /^[\s>*#-]*(?:\d+[.)]\s*)?\**\s*(start(?: time)?|end(?: time)?|headline|title|summary|description)\s*\**\s*[:：]\**\s*(.*)$/i
const LATE_START_TOLERANCE_SECONDS = 5

/** The chapters follow each other from 0 to the end, and each begins with a line of the transcript. */
export function parseLocalChapters(answer: string, lineStarts: Seconds[] = [], durationSec: Seconds = 0): Chapter[] {
  // Without a known duration no start is too late.
  const latestStart = durationSec > 0 ? durationSec + LATE_START_TOLERANCE_SECONDS : Number.POSITIVE_INFINITY
  // Starts are moved to real lines before duplicates go. With lines at 0, 40 and 95, the starts 38
  // and 41 both become 40, and the one that came first in the answer stays, because the sort is
  // stable.
  const blocks = readBlocks(answer)
    .flatMap(({ start, headline, summary }) =>
      start !== null && start <= latestStart && headline
        ? { start: nearest(start, lineStarts), headline, summary }
        : [],
    )
    .sort((a, b) => a.start - b.start)
    .filter((block, index, all) => block.start !== all[index - 1]?.start)
  return blocks.map((block, index) => {
    const start = index === 0 ? 0 : block.start
    // A chapter ends where the next begins. The last one ends with the recording, or a second
    // after its start when the duration is unknown or not later.
    return { ...block, start, end: blocks[index + 1]?.start ?? (durationSec > start ? durationSec : start + 1) }
  })
}

/** The first clock time in the text, else its first number. */
function parseChapterTime(raw: string): Seconds | null {
  const time = /\d{1,3}(?::\d{1,2}){1,2}/.exec(raw) ?? /\d+(?:\.\d+)?/.exec(raw)
  // Each part multiplies the total by 60: `02:15` gives 2, then 2 * 60 + 15 = 135. A bare `75` is
  // 75 seconds.
  return time ? time[0].split(':').reduce((total, part) => total * 60 + Number(part), 0) : null
}

export function cleanHeadline(text: string): string {
  return cleanField(text).replace(/[\s.。,;:]+$/, '')
}

function cleanField(text: string): string {
  const cleaned = unquote(collapseSpaces(text.replaceAll('**', '')))
  // A model may copy a placeholder such as `<three to eight words>`. It counts as empty, so a
  // chapter with such a headline is dropped.
  return /^<.*>$/.test(cleaned) ? '' : cleaned
}

function readBlocks(answer: string): Block[] {
  const blocks: Block[] = []
  let continued: Block | undefined
  for (const line of withoutThoughts(answer).split(/\r?\n/)) {
    const [, name, value = ''] = FIELD_RE.exec(line) ?? []
    if (name) continued = readField(blocks, name.toLowerCase(), value)
    else if (!line.trim() || /^\s*(?:\d+[.)]|#)/.test(line)) continued = undefined
    else if (continued) continued.summary = cleanField(`${continued.summary} ${line}`)
  }
  return blocks
}

/** Returns the block whose summary may go on in the next line. */
function readField(blocks: Block[], name: string, value: string): Block | undefined {
  const current = blocks.at(-1)
  if (name.startsWith('start')) {
    blocks.push({ start: parseChapterTime(value), headline: '', summary: '' })
  } else if (name === 'headline' || name === 'title') {
    if (current && !current.headline) current.headline = cleanHeadline(value)
    else blocks.push({ start: null, headline: cleanHeadline(value), summary: '' })
  } else if (current && !name.startsWith('end')) {
    current.summary = cleanField(value)
    return current
  }
  return undefined
}

function nearest(time: Seconds, candidates: Seconds[]): Seconds {
  // On a tie the earlier candidate wins, and without candidates the time stays as it is.
  return candidates.reduce(
    (best, next) => (Math.abs(next - time) < Math.abs(best - time) ? next : best),
    candidates[0] ?? time,
  )
}
