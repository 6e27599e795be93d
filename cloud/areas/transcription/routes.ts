import { userRouter } from '@cloud/areas/account/user-router'
import { requireMedia } from '@cloud/areas/media/media'
import type { Speech } from '@cloud/areas/speech/recognizer'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { readBody, text } from '@cloud/http/input'
import { Refusal } from '@cloud/http/refusal'
import { hasJob } from './jobs'
import type { TranscriptionQueue } from './queue'

export function transcriptionRoutes(storage: ObjectStorage, speech: Speech, queue: TranscriptionQueue) {
  return userRouter()
    .post('/transcribe', async (c) => {
      const { store, user } = c.var
      const { mediaId, language } = await readBody(c, { mediaId: text(200, 1), language: text(50).nullish() })
      const { file } = requireMedia(store, user.id, mediaId)
      const isStored = file && (await storage.sizeOf(file.key)) !== null
      const { status } = requireMedia(store, user.id, mediaId)
      if (status === 'completed' || hasJob(store, mediaId)) {
        throw new Refusal(409, 'ALREADY_TRANSCRIBING', 'This recording has a transcript, or is getting one')
      }
      if (!isStored) throw new Refusal(400, 'FILE_PROCESSING_FAILED', 'The cloud has no sound of this recording')
      speech.nameFor(language ?? null)
      queue.add({ mediaId, language: language ?? null })
      return c.json({ jobId: mediaId, mediaId, status: 'queued' })
    })

    .get('/transcribe/:mediaId/status', (c) => {
      const { status, transcriptId } = requireMedia(c.var.store, c.var.user.id, c.req.param('mediaId'))
      return c.json({ status, transcriptId })
    })
}
