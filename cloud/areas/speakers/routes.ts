import { userRouter } from '@cloud/areas/account/user-router'
import { requireOwnTranscript, requireTranscript } from '@cloud/areas/transcripts/access'
import { setSegments } from '@cloud/areas/transcripts/transcripts'
import { readBody, text } from '@cloud/http/input'
import { Refusal } from '@cloud/http/refusal'
import type { EnsuredSpeakers, LineAsRead, SpeakersReply } from '@shared/cloud/speakers'
import type { CloudTranscriptSegment } from '@shared/cloud/transcripts'
import { SPEAKER_NAME_MAX_LENGTH } from '@shared/speakers/names'
import { applySegmentSpeakerChangeToNestedWords } from '@shared/speakers/speaker-change'
import { toMilliseconds } from '@shared/time/durations'
import * as z from 'zod'
import { ensureSpeakers, renameSpeakers } from './speakers'

const rename = z.object({ id: text(200, 1), displayName: text(1000) })

const name = text(SPEAKER_NAME_MAX_LENGTH, 1)
const labelled = z.object({ label: text(200, 1), name })
const place = z.int().min(0)
const line = z.object({ start: z.number(), text: z.string() })
const lineChange = {
  from: place,
  through: place,
  change: z.discriminatedUnion('kind', [
    z.object({ kind: z.literal('speaker'), label: text(200, 1), name }),
    z.object({ kind: z.literal('name'), name }),
    z.object({ kind: z.literal('revert') }),
  ]),
  laterSameSpeaker: z.boolean().optional(),
  check: z.object({ first: line, last: line }),
}

export const speakerRoutes = userRouter()
  .get('/transcripts/:id/speakers', (c) =>
    c.json<SpeakersReply>({ speakers: requireTranscript(c, c.req.param('id')).speakers }),
  )

  .post('/transcripts/:id/speakers/ensure', async (c) => {
    const { speakers } = await readBody(c, { speakers: z.array(labelled).max(200) })
    const transcriptId = c.req.param('id')
    const result = ensureSpeakers(c.var.store, c.var.user.id, transcriptId, speakers)
    return c.json<EnsuredSpeakers>({ success: true, transcriptId, ...result })
  })

  .patch('/transcripts/:id/speakers', async (c) => {
    const { speakers } = await readBody(c, { speakers: z.array(rename).min(1).max(200) })
    return c.json({ success: true, speakers: renameSpeakers(c.var.store, c.var.user.id, c.req.param('id'), speakers) })
  })

  .post('/transcripts/:id/segments/speaker', async (c) => {
    const { from, through, change, laterSameSpeaker, check } = await readBody(c, lineChange)
    const { id, segments } = requireOwnTranscript(c, c.req.param('id'))
    if (from > through || !readsAs(segments[from], check.first) || !readsAs(segments[through], check.last)) {
      throw new Refusal(409, 'LINES_CHANGED', 'The transcript has changed meanwhile.')
    }
    const changed = applySegmentSpeakerChangeToNestedWords(segments, from, through, change, { laterSameSpeaker })
    setSegments(c.var.store, id, changed.segments)
    return c.json({ success: true })
  })

/** Another transcription may have put other lines in these places. */
function readsAs(segment: CloudTranscriptSegment | undefined, { start, text }: LineAsRead): boolean {
  return segment?.text.trim() === text.trim() && Math.round(segment.start) === toMilliseconds(start)
}
