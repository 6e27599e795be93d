/** Has a finished recording transcribed again, and switches between its two texts. */
import { type UserEnv, userRouter } from '@cloud/areas/account/user-router'
import { findMedia, requireMedia } from '@cloud/areas/media/media'
import { forgetNameSuggestions } from '@cloud/areas/speakers/name-suggestions'
import type { Speech } from '@cloud/areas/speech/recognizer'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { isPrivate, requireOwnTranscript } from '@cloud/areas/transcripts/access'
import { showVersion } from '@cloud/areas/transcripts/versions'
import { readBody, text } from '@cloud/http/input'
import { notFound, Refusal } from '@cloud/http/refusal'
import type { ImproveAccuracyQuote, TranscriptDetail, TranscriptVersionReply } from '@shared/cloud/transcripts'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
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
      throw new Refusal(409, 'NOT_COMPLETED', FAILURE_SENTENCES.recordingUnfinished)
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

  /** For the computer that made the recording, which shows its own reason for each code. */
  async function requireImprovable(c: Context<UserEnv>, mediaId: string) {
    const media = findMedia(c.var.store, c.var.user.id, mediaId)
    if (!media) throw new Refusal(404, 'MEDIA_NOT_FOUND', 'The cloud does not have this recording.')
    if (!media.transcriptId) throw new Refusal(409, 'NO_TRANSCRIPT', 'This recording has no transcript.')
    if (isPrivate(requireOwnTranscript(c, media.transcriptId))) {
      throw new Refusal(403, 'PRIVATE', FAILURE_SENTENCES.recordingPrivate)
    }
    if (media.status === 'completed' && !media.file) {
      throw new Refusal(409, 'TRANSCRIPT_ONLY', 'The cloud has only the words of this recording.')
    }
    return requireRepeatable(c, mediaId)
  }

  return userRouter()
    .get('/media/:id/retranscribe-full/quote', async (c) => {
      const { duration } = await requireImprovable(c, c.req.param('id'))
      speech.nameFor(null)
      return c.json<ImproveAccuracyQuote>({ minutes: pace.minutesFor(duration) })
    })

    .post('/media/:id/retranscribe-full', async (c) => {
      const mediaId = c.req.param('id')
      const { id } = await requireImprovable(c, mediaId)
      speech.nameFor(null)
      transcriptions.add({ mediaId, language: null, isRepeat: true, options: { diarize: true } })
      return c.json({ success: true, mediaId, transcriptId: id })
    })

    .get('/media/:id/improve-accuracy', async (c) => {
      const { duration } = await requireRepeatable(c, c.req.param('id'))
      const language = c.req.query('language')
      if (language) speech.nameFor(language)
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
      const moved = showVersion(c.var.store, transcript, to)
      if (!moved) throw notFound('Version')
      forgetNameSuggestions(c.var.store, transcript.id, moved)
      return c.json<TranscriptVersionReply>({ success: true, mediaId, transcriptId: transcript.id, showing: to })
    })
}

/** Another text would bring back what was cut off. */
function requireWhole(c: Context<UserEnv>, transcriptId: string): TranscriptDetail {
  const transcript = requireOwnTranscript(c, transcriptId)
  if (transcript.trim) throw new Refusal(409, 'TRIMMED', FAILURE_SENTENCES.recordingTrimmed)
  return transcript
}
