/** Has the cloud fill the person's page of notes in from what was said. Nothing is stored. */
import { postForEvents } from '@renderer/lib/cloud/event-stream'
import { apiPath } from '@renderer/lib/cloud/path'
import type { StreamEvent } from '@shared/cloud/event-stream'
import { isNonEmptyText, isRecord, parseJson } from '@shared/json'

type FillInOutcome = { enhancedContent: string } | { code: string; message: string }

export async function fillInNotesFromMeeting(transcriptId: string, signal?: AbortSignal): Promise<string> {
  const events: StreamEvent[] = []
  const endpoint = apiPath`/transcripts/${transcriptId}/notes/fill-in`
  for await (const event of postForEvents(endpoint, {}, { signal })) events.push(event)
  const outcome = parseFillInStream(events)
  if ('enhancedContent' in outcome) return outcome.enhancedContent
  throw new Error(`${outcome.code}: ${outcome.message}`)
}

/** The last `done` or `error` decides. */
export function parseFillInStream(events: StreamEvent[]): FillInOutcome {
  const last = events.findLast(({ event }) => event === 'done' || event === 'error')
  if (!last) return { code: 'no_answer', message: 'The fill-in stream ended without an answer' }
  const payload = parseJson(last.data)
  if (payload === undefined) return { code: 'bad_frame', message: `The fill-in sent an unreadable ${last.event} frame` }
  const { notes, code, message } = isRecord(payload) ? payload : {}
  if (last.event === 'error') {
    return {
      code: typeof code === 'string' ? code : 'model_failed',
      message: typeof message === 'string' ? message : 'The fill-in failed',
    }
  }
  const enhancedContent = isRecord(notes) ? notes.enhancedContent : undefined
  if (isNonEmptyText(enhancedContent) && enhancedContent.trim()) return { enhancedContent }
  return { code: 'empty_answer', message: 'The fill-in returned no notes' }
}
