/*
 * Takes a file from announcement to transcription. Start creates the media and hands out a target
 * for the bytes, and complete assembles them and queues the transcription. The status of the media
 * holds this together: complete acts only on 'uploading', a reported failure sets 'failed', and
 * resume turns that back into 'uploading' before handing out a target again. Since other requests
 * can change a media during a wait, the routes read it again before they decide.
 */
import { userRouter } from '@cloud/areas/account/user-router'
import { type MediaFile, requireMedia, type StoredMedia, setMediaStatus } from '@cloud/areas/media/media'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import type { TranscriptionQueue } from '@cloud/areas/transcription/queue'
import { readBody, text } from '@cloud/http/input'
import { Refusal } from '@cloud/http/refusal'
import {
  type CompletedUpload,
  NOT_RESUMABLE,
  type NotResumableReason,
  type PossibleDuplicate,
  type ResumedUpload,
  type StartedUpload,
} from '@shared/cloud/uploads'
import * as z from 'zod'
import type { JoinMeetingSound } from './meeting-picture'
import { findDuplicate, startUpload } from './start-upload'
import { assembleFile, sentParts, targetOf, uploadedFile } from './target'

const MAX_ERROR_LENGTH = 500

const id = text(200, 1)
const { contentType, sizeBytes } = uploadedFile

const startRequest = {
  ...uploadedFile,
  sourceType: text(100, 1).optional(),
  recordingName: text(10_000).optional(),
  durationSec: z.number().min(0).optional(),
  recordedAt: z.iso.datetime().optional(),
  sessionId: id.optional(),
  projectIds: z.array(id).max(100).optional(),
  idempotencyKey: text(500, 1).optional(),
  checkDuplicate: z.boolean().optional(),
}

const completeRequest = {
  mediaId: id,
  skipAutoTranscription: z.boolean().optional(),
  multipartUpload: z.object({ parts: sentParts }).optional(),
  parts: sentParts.optional(),
  pictureStartsAtSec: z.number().min(0).optional(),
}

export function uploadRoutes(
  storage: ObjectStorage,
  transcriptions: TranscriptionQueue,
  joinMeetingSound: JoinMeetingSound,
) {
  return userRouter()
    .post('/upload/start', async (c) => {
      const { store, user } = c.var
      const { checkDuplicate, ...request } = await readBody(c, startRequest)
      // Only done when asked for. A match is returned without starting anything, so a client that
      // wants the upload anyway sends the request again without `checkDuplicate`.
      const duplicate = checkDuplicate && findDuplicate(store, user.id, request)
      if (duplicate) return c.json<PossibleDuplicate>({ possibleDuplicate: true, ...duplicate })
      const media = startUpload(store, storage, user.id, request)
      const file = fileOf(media)
      const ids = { mediaId: media.id, sessionId: media.sessionId, key: file.key }
      return c.json<StartedUpload>({ ...ids, ...(await targetOf(c, storage, file)) })
    })

    .post('/upload/complete', async (c) => {
      const { store, user } = c.var
      const request = await readBody(c, completeRequest)
      const { mediaId, skipAutoTranscription, multipartUpload, parts, pictureStartsAtSec } = request
      // The part list may come in either of two places, and the one in `multipartUpload` wins.
      // This must finish before the joiner below reads the file.
      await assembleFile(storage, fileOf(requireMedia(store, user.id, mediaId)), multipartUpload?.parts ?? parts)
      const media = requireMedia(store, user.id, mediaId)
      // The status check keeps a repeated completion from joining twice. A start of 0 is valid,
      // hence the comparison with undefined.
      if (media.kind === 'video' && media.status === 'uploading' && pictureStartsAtSec !== undefined) {
        await joinMeetingSound(media, pictureStartsAtSec)
      }
      // Read again: the upload may have been cancelled while its parts were joined.
      const { status } = requireMedia(store, user.id, mediaId)
      // Refused even though the bytes are there: resume first sets the status back to 'uploading',
      // and then a completion goes through.
      if (status === 'failed') throw new Refusal(409, 'UPLOAD_FAILED', 'This upload has failed. Resume it first.')
      // Both branches need 'uploading', so a repeated completion adds no second transcription and
      // still gets success. With `skipAutoTranscription` the media is marked 'queued' without
      // being added to the queue.
      if (status === 'uploading' && skipAutoTranscription) setMediaStatus(store, mediaId, 'queued')
      else if (status === 'uploading') transcriptions.add({ mediaId, language: null })
      return c.json<CompletedUpload>({ success: true, mediaId })
    })

    .post('/upload/resume', async (c) => {
      const { store, user } = c.var
      const request = await readBody(c, { mediaId: id, sizeBytes, contentType })
      const file = fileOf(requireMedia(store, user.id, request.mediaId))
      const isStored = (await storage.sizeOf(file.key)) !== null
      // Read after the wait for storage, so that the checks and the status change below see the
      // current state, with no wait between them.
      const media = requireMedia(store, user.id, request.mediaId)
      if (media.deletedAt) throw notResumable('deleted')
      if (media.transcriptId) throw notResumable('has_transcript')
      // Parts of another file must not be mixed with those that have arrived. Size and content
      // type both have to match.
      if (file.sizeBytes !== request.sizeBytes || file.contentType !== request.contentType)
        throw notResumable('other_file')
      // Also when the bytes are there: the completion that follows refuses a failed media.
      if (media.status === 'failed') setMediaStatus(store, media.id, 'uploading')
      if (isStored) throw notResumable('bytes_present')

      const target = await targetOf(c, storage, file)
      // With three parts already there this is 3, and with a target that takes the file in one
      // piece it is 0.
      const resumedParts = target.multipartUpload?.uploadedParts?.length ?? 0
      const facts = { mediaId: media.id, key: file.key, expectedSizeBytes: file.sizeBytes, resumedParts }
      return c.json<ResumedUpload>({ success: true, ...facts, ...target })
    })

    .post('/upload/failed', async (c) => {
      const { store, user } = c.var
      const { mediaId, error } = await readBody(c, { mediaId: id, error: z.string() })
      // A report that comes late must not spoil a media whose bytes were confirmed.
      if (requireMedia(store, user.id, mediaId).status === 'uploading') {
        setMediaStatus(store, mediaId, 'failed', error.slice(0, MAX_ERROR_LENGTH))
      }
      return c.json({ success: true })
    })
}

/**
 * Without a file there is nothing to send or assemble, so start, complete and resume all stop here
 * with a 409.
 */
function fileOf({ file }: StoredMedia): MediaFile {
  if (!file) throw notResumable('has_transcript')
  return file
}

function notResumable(reason: NotResumableReason): Refusal {
  return new Refusal(409, NOT_RESUMABLE, 'This upload cannot be resumed', { reason })
}
