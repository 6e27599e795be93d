/** Of a large video the sound is uploaded first, so that its words come soon. The video follows and joins it. */

import { randomUUID } from 'node:crypto'
import { userRouter } from '@cloud/areas/account/user-router'
import {
  deleteMedia,
  findMediaOfSession,
  replaceMedia,
  requireMedia,
  type StoredMedia,
  setMediaFile,
  setMediaStatus,
} from '@cloud/areas/media/media'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { readBody, text } from '@cloud/http/input'
import { Refusal } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import {
  type AttachedOriginal,
  BYTES_MISSING,
  ORIGINAL_NOT_ATTACHED,
  type OriginalNotAttachedReason,
  type StartedOriginal,
  type UploadCapabilities,
} from '@shared/cloud/uploads'
import * as z from 'zod'
import { assembleFile, PART_SIZE_BYTES, sentParts, targetOf, uploadedFile } from './target'

const id = text(200, 1)

/**
 * The client calls start, sends the bytes to the target it gets, and then calls complete, or abort
 * to give up. The `mediaId` in these requests is that of a recording already in the session, and
 * the video is looked up through that session. The `key` from start ties the later calls to one
 * attempt.
 */
export function originalVideoRoutes(storage: ObjectStorage) {
  return userRouter()
    .get('/upload/capabilities', (c) => c.json<UploadCapabilities>({ attachOriginal: true }))

    .post('/upload/original/start', async (c) => {
      const { store, user } = c.var
      const { mediaId, filename, ...facts } = await readBody(c, { mediaId: id, ...uploadedFile })
      // A file of exactly `PART_SIZE_BYTES` still goes up in one piece. One byte more gives it an
      // upload id and sends it in parts.
      const file = {
        ...facts,
        key: storage.newKey(filename),
        uploadId: facts.sizeBytes > PART_SIZE_BYTES ? randomUUID() : null,
      }
      const { sessionId } = requireLiving(store, user.id, mediaId)
      // Only an attached video blocks a new start. One that is unfinished or failed is replaced,
      // and its old key no longer matches.
      if (isAttached(findVideo(store, user.id, mediaId))) throw notAttached('already_attached')
      store.transaction(() => setMediaFile(store, replaceMedia(store, sessionId, 'video'), file))
      return c.json<StartedOriginal>({ key: file.key, ...(await targetOf(c, storage, file)) })
    })

    .post('/upload/original/complete', async (c) => {
      const { store, user } = c.var
      const request = { mediaId: id, key: id, multipartUpload: z.object({ parts: sentParts }).optional() }
      const { mediaId, key, multipartUpload } = await readBody(c, request)
      requireLiving(store, user.id, mediaId)
      const video = findVideo(store, user.id, mediaId)
      const file = video?.file
      // With two starts, only the second key fits. Completing with the first gives
      // 'bytes_missing', or 'already_attached' once the second has been completed.
      if (file?.key !== key) throw notAttached(isAttached(video) ? 'already_attached' : 'bytes_missing')
      // A client that missed the first reply can repeat the call. It gets success, and nothing is
      // assembled again.
      if (isAttached(video)) return c.json<AttachedOriginal>({ originalStoragePath: key, alreadyAttached: true })
      // Missing bytes become the reason this route's clients expect. Other errors pass through as
      // they are.
      await assembleFile(storage, file, multipartUpload?.parts).catch((error: unknown) => {
        throw error instanceof Refusal && error.code === BYTES_MISSING ? notAttached('bytes_missing') : error
      })
      // Read again: the upload may have been given up while its parts were joined.
      const joined = findVideo(store, user.id, mediaId)
      if (joined?.file?.key !== key) {
        // No record uses this key any more, so the assembled file would otherwise stay in storage.
        await storage.remove(key)
        throw notAttached('bytes_missing')
      }
      // Leaving 'uploading' is what makes the video count as attached. No transcription is added
      // here.
      setMediaStatus(store, joined.id, 'queued')
      return c.json<AttachedOriginal>({ originalStoragePath: key, alreadyAttached: false })
    })

    .post('/upload/original/abort', async (c) => {
      const { store, user } = c.var
      const { mediaId, key } = await readBody(c, { mediaId: id, key: id })
      const video = findVideo(store, user.id, mediaId)
      // An abort that comes late, or with the key of an earlier attempt, deletes nothing and still
      // gets success.
      if (video?.file?.key === key && !isAttached(video)) deleteMedia(store, video.id)
      return c.json({ success: true })
    })
}

/**
 * `requireMedia` also returns deleted recordings, so the deletion is checked here and answered
 * with 410.
 */
function requireLiving(store: Store, userId: string, mediaId: string): StoredMedia {
  const media = requireMedia(store, userId, mediaId)
  if (media.deletedAt) throw notAttached('deleted')
  return media
}

function findVideo(store: Store, userId: string, mediaId: string): StoredMedia | undefined {
  return findMediaOfSession(store, userId, requireMedia(store, userId, mediaId).sessionId, 'video')
}

/**
 * Each status other than 'uploading' and 'failed' counts as attached. No video at all does not.
 */
function isAttached(video: StoredMedia | undefined): boolean {
  return video !== undefined && video.status !== 'uploading' && video.status !== 'failed'
}

function notAttached(reason: OriginalNotAttachedReason): Refusal {
  const sentences = {
    already_attached: 'This recording already has its video',
    bytes_missing: 'Not all of the video has arrived',
    deleted: 'This recording was deleted',
  }
  return new Refusal(reason === 'deleted' ? 410 : 409, ORIGINAL_NOT_ATTACHED, sentences[reason], { reason })
}
