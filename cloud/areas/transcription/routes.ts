import { userRouter } from '@cloud/areas/account/user-router'
import {
  findMedia,
  findMediaOfSession,
  makeOwnRecording,
  requireMedia,
  type StoredMedia,
} from '@cloud/areas/media/media'
import type { Speech } from '@cloud/areas/speech/recognizer'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { readBody, text } from '@cloud/http/input'
import { Refusal } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import {
  ALREADY_TRANSCRIBING,
  DUAL_TRACK_VIDEO_LEG,
  FILE_PROCESSING_FAILED,
  LINKED_MEDIA_NOT_ELIGIBLE,
  type LinkedMediaReason,
  type StartedTranscription,
} from '@shared/cloud/transcription'
import { hasJob, transcriptionOptions } from './jobs'
import type { TranscriptionQueue } from './queue'

export function transcriptionRoutes(storage: ObjectStorage, speech: Speech, queue: TranscriptionQueue) {
  return userRouter()
    .post('/transcribe', async (c) => {
      const { store, user } = c.var
      const { mediaId, linkedMediaId, language, ...options } = await readBody(c, {
        ...transcriptionOptions,
        mediaId: text(200, 1),
        linkedMediaId: text(200, 1).nullish(),
        language: text(50).nullish(),
      })
      const { file } = requireMedia(store, user.id, mediaId)
      const isStored = file && (await storage.sizeOf(file.key)) !== null
      const media = requireMedia(store, user.id, mediaId)
      if (media.status === 'completed' || hasJob(store, mediaId)) {
        throw new Refusal(409, ALREADY_TRANSCRIBING, 'This recording has a transcript, or is getting one')
      }
      if (linkedMediaId) assertLinkable(store, media, linkedMediaId)
      else assertNoSoundOfItsOwn(store, media)
      if (!isStored) throw new Refusal(400, FILE_PROCESSING_FAILED, 'The cloud has no sound of this recording')
      speech.nameFor(language ?? null)
      queue.add({ mediaId, language: language ?? null, options })
      return c.json<StartedTranscription>({ jobId: mediaId, mediaId, status: 'queued' })
    })

    .post('/media/:mediaId/retry-transcription', async (c) => {
      const { store, user } = c.var
      const mediaId = c.req.param('mediaId')
      const { file, status } = requireMedia(store, user.id, mediaId)
      // Only what failed, or lacks the words from its computer: nothing else is at work on that.
      if (!['failed', 'queued'].includes(status) || hasJob(store, mediaId)) {
        throw new Refusal(409, ALREADY_TRANSCRIBING, 'This recording has a transcript, or is getting one')
      }
      if (!file || (await storage.sizeOf(file.key)) === null) {
        throw new Refusal(400, FILE_PROCESSING_FAILED, 'The cloud has no sound of this recording')
      }
      makeOwnRecording(store, mediaId)
      queue.add({ mediaId, language: null })
      return c.json<StartedTranscription>({ jobId: mediaId, mediaId, status: 'queued' })
    })

    .get('/transcribe/:mediaId/status', (c) => {
      const { status, transcriptId } = requireMedia(c.var.store, c.var.user.id, c.req.param('mediaId'))
      return c.json({ status, transcriptId })
    })
}

function assertLinkable(store: Store, { userId, sessionId }: StoredMedia, linkedMediaId: string): void {
  const refuse = (reason: LinkedMediaReason, sentence: string) =>
    new Refusal(409, LINKED_MEDIA_NOT_ELIGIBLE, sentence, { reason })
  const linked = findMedia(store, userId, linkedMediaId)
  if (linked?.kind !== 'video' || linked.sessionId !== sessionId) {
    throw refuse('not_video', 'linkedMediaId must be the video of this screen recording')
  }
  if (linked.transcriptId || hasJob(store, linkedMediaId)) {
    throw refuse('already_completed', 'The video of this recording has a transcript, or is getting one')
  }
}

/** A recording with a sound file has one transcript, which belongs to that file. */
function assertNoSoundOfItsOwn(store: Store, { userId, sessionId, kind }: StoredMedia): void {
  const audio = kind === 'video' ? findMediaOfSession(store, userId, sessionId, 'audio') : undefined
  if (!audio || audio.status === 'failed' || audio.status === 'uploading') return
  const details = { audioMediaId: audio.id, audioStatus: audio.status }
  throw new Refusal(409, DUAL_TRACK_VIDEO_LEG, 'This recording is transcribed from its sound file', details)
}
