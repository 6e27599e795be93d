import type { Citation } from '../cloud/ai-chat'
import { momentStamp } from '../time/clock'
import { SECOND, type Seconds, toMilliseconds } from '../time/durations'

/** "[12:41]", "[~1:02:03]", as a model copies them from the transcript. */
const MOMENT = /\[~?(?:(\d{1,2}):)?(\d{1,2}):(\d{2})\]/g

const CITED_MS = 30 * SECOND

/** Numbers the moments that an answer names: "[12:41]" becomes "[1]". A moment that is named twice keeps its number. */
export function citeMoments(
  answer: string,
  { id, title }: { id: string; title: string },
): { content: string; citations: Citation[] } {
  const citations: Citation[] = []
  const content = answer.replace(MOMENT, (_moment, ...parts: string[]) => {
    const startMs = timeOf(parts) * SECOND
    const earlier = citations.find((citation) => citation.startMs === startMs)
    const refNumber = earlier?.refNumber ?? citations.length + 1
    if (!earlier) {
      citations.push({ transcriptId: id, transcriptTitle: title, startMs, endMs: startMs + CITED_MS, refNumber })
    }
    return `[${refNumber}]`
  })
  return { content, citations }
}

/** As they stand in the answer. */
export function listMoments(answer: string): Seconds[] {
  return Array.from(answer.matchAll(MOMENT), ([, ...parts]) => timeOf(parts))
}

/** Puts others in the places of the moments that `listMoments` finds. */
export function replaceMoments(answer: string, moments: readonly Seconds[]): string {
  const left = [...moments]
  return answer.replace(MOMENT, (moment) => {
    const time = left.shift()
    return time === undefined ? moment : momentStamp(toMilliseconds(time))
  })
}

function timeOf([hours = '0', minutes, seconds]: string[]): Seconds {
  return (Number(hours) * 60 + Number(minutes)) * 60 + Number(seconds)
}

/** An answer that was stopped, so that nobody takes it for the whole. On the last line it would vanish in a table. */
export function cutShort(answer: string): string {
  return `${answer.trimEnd()}\n\n…`
}
