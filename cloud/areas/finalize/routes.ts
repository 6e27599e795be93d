import { type UserEnv, userRouter } from '@cloud/areas/account/user-router'
import type { LiveRelay } from '@cloud/areas/live/relay/relay'
import { requireStreamingSession } from '@cloud/areas/live/streaming-sessions'
import { partWriteUrl } from '@cloud/areas/storage/addresses'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { jsonText, readBody, readMultipartForm, text } from '@cloud/http/input'
import { Refusal } from '@cloud/http/refusal'
import { type LiveMultipartStart, SESSION_RUNNING } from '@shared/cloud/finalize'
import type { Context } from 'hono'
import * as z from 'zod'
import type { Finalizer } from './finalizer'
import { assembleLiveUpload, assembleWhatArrived, insertLiveUpload, requireLiveUpload } from './live-uploads'
import { recordedAt, segments, unsentRanges } from './schemas'

const PART_SIZE_BYTES = 5 * 1024 * 1024
const MAX_PARTS = 10_000

const uploadId = text(200, 1)
const partNumber = z.int().min(1).max(MAX_PARTS)
const recordingName = text(10_000, 1)
const duration = z.number().min(0)

const uploads = z.tuple([
  z.object({
    uploadId,
    parts: z.array(z.object({ partNumber, ETag: text(200) })).max(MAX_PARTS),
    expectedParts: partNumber.optional(),
  }),
])

export function finalizeRoutes(storage: ObjectStorage, finalizer: Finalizer, relay: Pick<LiveRelay, 'isStale'>) {
  return userRouter()
    .basePath('/streaming/session/:id')

    .post('/multipart/start', async (c) => {
      const request = await readBody(c, { contentType: text(200, 1), recordingName })
      const key = storage.newKey(request.recordingName)
      const { id } = insertLiveUpload(c.var.store, sessionIdOf(c), key, request.contentType)
      await storage.startUpload(id)
      return c.json<LiveMultipartStart>({ uploadId: id, storagePath: key, partSize: PART_SIZE_BYTES })
    })

    .post('/multipart/presign', async (c) => {
      const request = await readBody(c, { uploadId, partNumber })
      return c.json({ url: partWriteUrl(c, uploadOf(c, request).id, request.partNumber) })
    })

    .post('/multipart/list', async (c) => {
      const upload = uploadOf(c, await readBody(c, { uploadId }))
      return c.json({ parts: await storage.listParts(upload.id) })
    })

    .post('/multipart/complete', async (c) => {
      const [completion] = (await readBody(c, { uploads })).uploads
      const storeSound = async () => {
        const upload = uploadOf(c, completion)
        await assembleLiveUpload(storage, upload, completion)
        return upload
      }
      if (c.req.query('skipFinalize') === 'true') return c.json({ storagePath: (await storeSound()).key })
      const facts = await readBody(c, {
        segments,
        duration,
        recordingName,
        recordedAt: recordedAt.optional(),
        liveUnsentRanges: unsentRanges.optional(),
      })
      return c.json({ success: true, ...(await finalizer.finalize({ ...facts, ...liveRecordingOf(c), storeSound })) })
    })

    .post('/finalize', async (c) => {
      const { audio, ...facts } = await readMultipartForm(c, {
        audio: z.instanceof(File),
        segments: jsonText(segments),
        duration: jsonText(duration),
        recordingName,
        recordedAt: recordedAt.optional(),
        liveUnsentRanges: jsonText(unsentRanges).optional(),
      })
      const storeSound = async () => {
        const upload = insertLiveUpload(c.var.store, sessionIdOf(c), storage.newKey(audio.name), audio.type)
        await storage.put(upload.key, audio.stream())
        return upload
      }
      return c.json({ success: true, ...(await finalizer.finalize({ ...facts, ...liveRecordingOf(c), storeSound })) })
    })

    .post('/recover', async (c) => {
      const request = await readBody(c, { recordingName })
      const id = sessionIdOf(c)
      // Its own save would come too late, and lose everything from here on.
      if (!relay.isStale(id)) throw new Refusal(409, SESSION_RUNNING, 'This recording is still running')
      const storeSound = () => assembleWhatArrived(storage, c.var.store, id)
      const recording = { ...request, ...liveRecordingOf(c), segments: [], storeSound, isPartial: true }
      return c.json({ success: true, ...(await finalizer.finalize(recording)) })
    })
}

/** Refuses another user's session and a discarded one. */
function sessionIdOf(c: Context<UserEnv>): string {
  return requireStreamingSession(c.var.store, c.var.user.id, c.req.param('id') ?? '').id
}

function uploadOf(c: Context<UserEnv>, { uploadId }: { uploadId: string }) {
  return requireLiveUpload(c.var.store, sessionIdOf(c), uploadId)
}

function liveRecordingOf(c: Context<UserEnv>) {
  return { userId: c.var.user.id, streamingSessionId: sessionIdOf(c), sourceType: 'live' }
}
