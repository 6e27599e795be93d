/** What earlier recordings say about a meeting that is to come. */

import type { LanguageModel } from '@cloud/areas/ai/language-model'
import { listFacts, peopleOf, type RecordingFacts } from '@cloud/areas/suggestions/facts'
import { withNamedSpeakers } from '@cloud/areas/transcripts/replies'
import { getOwnTranscript } from '@cloud/areas/transcripts/transcripts'
import type { Store } from '@cloud/store/store'
import type { CalendarPrepReply, CloudCalendarEvent } from '@shared/cloud/calendar'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { attendeeName, peopleAttendees } from '@shared/speakers/attendees'
import { askPrompt } from '@shared/summary/ask-prompt'
import { polishLocalSummaryOutput } from '@shared/summary/polish'
import { foldWords } from '@shared/text/fold'
import { HOUR } from '@shared/time/durations'

const KEPT_MS = 6 * HOUR
const MOST_SOURCES = 3

const SYSTEM = `You prepare somebody for a meeting. You get the summaries of earlier meetings, the newest first.
Write at most 120 words of plain Markdown, without a heading: what was decided, what is still open, and what they should have ready.
Use only what the summaries say.`

/** Kept in memory, by all that it was written from: a recording that is changed or deleted takes its brief along. */
export class MeetingBriefs {
  readonly #kept = new Map<string, { reply: CalendarPrepReply; until: number }>()

  constructor(private readonly model: LanguageModel) {}

  async write(store: Store, userId: string, myName: string | null, event: CloudCalendarEvent, signal: AbortSignal) {
    const found = findEarlierMeetings(store, userId, myName, event)
    const sources = found.map(({ id, fileName, createdAt }) => ({ transcriptId: id, title: fileName, createdAt }))
    const openItems = found.flatMap(({ id, actionItems }) =>
      actionItems
        .filter(({ done }) => !done)
        .map(({ key, action, owner, due }) => ({ transcriptId: id, key, action, owner, due })),
    )
    const reply = { eventId: event.id, brief: null, sources, openItems, generatedAt: store.timeIn(0), cached: false }
    const transcript = found.map(textOf).filter(Boolean).join('\n\n')
    if (!transcript) return reply

    for (const [key, { until }] of this.#kept) if (until <= store.now()) this.#kept.delete(key)
    const key = JSON.stringify([userId, event.id, transcript])
    const kept = this.#kept.get(key)
    // What is still open is always as of now.
    if (kept) return { ...kept.reply, openItems, cached: true }

    const question = `Prepare me for the meeting “${event.title}”.`
    const answer = await this.model
      .of(userId)
      .write({ system: SYSTEM, transcript, prompt: askPrompt(transcript, question) }, signal)
    const written: CalendarPrepReply = { ...reply, brief: polishLocalSummaryOutput(answer) || null }
    if (written.brief) this.#kept.set(key, { reply: written, until: store.now() + KEPT_MS })
    return written
  }
}

/**
 * Of the same series or name; else with the same people. "1:1" is the name of many meetings: what was said in those with
 * others belongs in no brief.
 */
function findEarlierMeetings(
  store: Store,
  userId: string,
  myName: string | null,
  event: CloudCalendarEvent,
): TranscriptDetail[] {
  const title = foldWords(event.title)
  const me = foldWords(myName ?? '')
  const invited = new Set(
    peopleAttendees(event.attendees)
      .map((attendee) => foldWords(attendeeName(attendee) ?? ''))
      .filter((name) => name !== '' && name !== me),
  )
  const earlier = listFacts(store, userId).filter(({ createdAt }) => Date.parse(createdAt) < event.startTime)
  const isOfSeries = ({ seriesId }: RecordingFacts) => seriesId !== null && seriesId === event.seriesId
  const isWithThem = (facts: RecordingFacts) => peopleOf(facts).some((name) => invited.has(foldWords(name)))
  const named = earlier.filter((facts) => isOfSeries(facts) || (title !== '' && foldWords(facts.name) === title))
  const isWithOthers = ({ guests }: RecordingFacts) => invited.size > 0 && guests.some((name) => foldWords(name) !== me)
  const choices = [
    named.filter((facts) => isOfSeries(facts) || isWithThem(facts)),
    named.filter((facts) => !isWithOthers(facts)),
    earlier.filter(isWithThem),
  ]
  return (choices.find(({ length }) => length > 0) ?? [])
    .slice(0, MOST_SOURCES)
    .flatMap(({ id }) => getOwnTranscript(store, userId, id) ?? [])
    .map(withNamedSpeakers)
}

function textOf({ fileName, createdAt, oneLinerSummary, summaryMarkdown }: TranscriptDetail): string {
  const summary = summaryMarkdown?.trim() || oneLinerSummary?.trim()
  return summary ? `# ${fileName}, ${createdAt.slice(0, 'yyyy-mm-dd'.length)}\n${summary}` : ''
}
