/** Has a finished recording transcribed again, and switches between its two texts. */
import { type UserEnv, userRouter } from '@cloud/areas/account/user-router'
import { requireMedia } from '@cloud/areas/media/media'
import type { Speech } from '@cloud/areas/speech/recognizer'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { requireOwnTranscript } from '@cloud/areas/transcripts/access'
import { showVersion } from '@cloud/areas/transcripts/versions'
import { readBody, text } from '@cloud/http/input'
import { notFound, Refusal } from '@cloud/http/refusal'
import type { ImproveAccuracyQuote, TranscriptDetail, TranscriptVersionReply } from '@shared/cloud/transcripts'
import type { Context } from 'hono'
import * as z from 'zod'
import { hasJob } from './jobs'
import type { TranscriptionPace } from './pace'
import type { TranscriptionQueue } from './queue'

interface Needs {
  storage: ObjectStorage
  speech: Speech
  transcriptions: TranscriptionQueue
  pace: TranscriptionPace
  canFindSpeakers(): boolean
}

export function repeatRoutes({ storage, speech, transcriptions, pace, canFindSpeakers }: Needs) {
  async function requireRepeatable(c: Context<UserEnv>, mediaId: string) {
    const { store, user } = c.var
    const { file } = requireMedia(store, user.id, mediaId)
    const isStored = file && (await storage.sizeOf(file.key)) !== null
    const { status, transcriptId } = requireMedia(store, user.id, mediaId)
    if (hasJob(store, mediaId)) throw new Refusal(409, 'ALREADY_RETRANSCRIBED', 'This recording is being transcribed.')
    if (status !== 'completed' || !transcriptId) {
      throw new Refusal(409, 'NOT_COMPLETED', 'This recording is not finished yet.')
    }
    if (!isStored) throw new Refusal(409, 'AUDIO_UNAVAILABLE', 'The cloud has no sound of this recording.')
    return requireWhole(c, transcriptId)
  }

  async function repeat(c: Context<UserEnv>, mediaId: string, language: string | null) {
    const { id } = await requireRepeatable(c, mediaId)
    speech.nameFor(language)
    transcriptions.add({ mediaId, language, isRepeat: true })
    return c.json({ success: true, mediaId, transcriptId: id })
  }

  return userRouter()
    .get('/media/:id/improve-accuracy', async (c) => {
      const { duration } = await requireRepeatable(c, c.req.param('id'))
      return c.json<ImproveAccuracyQuote>({ minutes: pace.minutesFor(duration) })
    })

    .post('/media/:id/improve-accuracy', (c) => repeat(c, c.req.param('id'), null))

    .post('/media/:id/retranscribe', async (c) => {
      const { language } = await readBody(c, { language: text(50, 1) })
      return repeat(c, c.req.param('id'), language)
    })

    .post('/media/:id/find-speakers', async (c) => {
      const mediaId = c.req.param('id')
      const { id } = await requireRepeatable(c, mediaId)
      if (!canFindSpeakers()) {
        const sentence = 'The service has no speaker models. Download them in Settings, Local Mode.'
        throw new Refusal(409, 'NO_SPEAKER_MODELS', sentence)
      }
      transcriptions.add({ mediaId, language: null, isRepeat: true, onlySpeakers: true })
      return c.json({ success: true, mediaId, transcriptId: id })
    })

    .post('/media/:id/transcript-version', async (c) => {
      const { to } = await readBody(c, { to: z.enum(['original', 'latest']) })
      const { id: mediaId, transcriptId } = requireMedia(c.var.store, c.var.user.id, c.req.param('id'))
      const transcript = requireWhole(c, transcriptId ?? '')
      if (!showVersion(c.var.store, transcript, to)) throw notFound('Version')
      return c.json<TranscriptVersionReply>({ success: true, mediaId, transcriptId: transcript.id, showing: to })
    })
}

/** Another text would bring back what was cut off. */
function requireWhole(c: Context<UserEnv>, transcriptId: string): TranscriptDetail {
  const transcript = requireOwnTranscript(c, transcriptId)
  if (transcript.trim) throw new Refusal(409, 'TRIMMED', 'This recording is trimmed. Undo that first.')
  return transcript
}
