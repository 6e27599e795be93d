import { randomUUID } from 'node:crypto'
import { addToCollections } from '@cloud/areas/collections/filing'
import {
  findMediaByIdempotencyKey,
  findMediaOfSession,
  type MediaKind,
  replaceMedia,
  requireMedia,
  type StoredMedia,
  setMediaFile,
  setMediaStatus,
} from '@cloud/areas/media/media'
import { getSession, insertSession } from '@cloud/areas/sessions/work-sessions'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { hasJob } from '@cloud/areas/transcription/jobs'
import { Refusal } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import type { MediaStatus } from '@shared/cloud/sessions'
import type { PossibleDuplicate, UploadStartRequest } from '@shared/cloud/uploads'
import { MINUTE } from '@shared/time/durations'
import { PART_SIZE_BYTES } from './target'

const SCREEN_VIDEO = 'desktop-screen-recording'

/** Until it is transcribed, a recording that was changed on its computer may be sent again. */
const REPLACEABLE: MediaStatus[] = ['uploading', 'failed', 'queued']

type Found = Omit<PossibleDuplicate, 'possibleDuplicate'>

/** Returns the media of an earlier start with the same idempotency key, else a new one. */
export function startUpload(store: Store, storage: ObjectStorage, userId: string, request: UploadStartRequest) {
  const { filename, contentType, sizeBytes, idempotencyKey } = request
  return store.transaction((): StoredMedia => {
    const earlier = idempotencyKey && findMediaByIdempotencyKey(store, userId, idempotencyKey)
    if (earlier && !earlier.deletedAt && earlier.file?.sizeBytes === sizeBytes) {
      // The completion that follows would refuse a failed media.
      if (earlier.status === 'failed' && !earlier.transcriptId) setMediaStatus(store, earlier.id, 'uploading')
      return earlier
    }
    const kind = request.sourceType === SCREEN_VIDEO ? 'video' : 'audio'
    const { sessionId, mediaId } = joinSession(store, userId, request, kind) ?? newSession(store, userId, request, kind)
    const uploadId = sizeBytes > PART_SIZE_BYTES ? randomUUID() : null
    setMediaFile(store, mediaId, { key: storage.newKey(filename), contentType, sizeBytes, uploadId }, idempotencyKey)
    addToCollections(store, userId, sessionId, request.projectIds ?? [])
    return requireMedia(store, userId, mediaId)
  })
}

/** Null when the session was deleted meanwhile: the file then gets one of its own. */
function joinSession(store: Store, userId: string, { sessionId }: UploadStartRequest, kind: MediaKind) {
  if (!sessionId || getSession(store, userId, sessionId)?.deleted_at !== null) return null
  const taken = findMediaOfSession(store, userId, sessionId, kind)
  const isUsed = taken && (taken.transcriptId || hasJob(store, taken.id) || !REPLACEABLE.includes(taken.status))
  if (isUsed) {
    throw new Refusal(409, 'ALREADY_UPLOADED', `This recording already has its ${kind}`)
  }
  return { sessionId, mediaId: replaceMedia(store, sessionId, kind) }
}

function newSession(store: Store, userId: string, request: UploadStartRequest, mediaKind: MediaKind) {
  return insertSession(store, userId, {
    name: request.recordingName || request.filename,
    sourceType: request.sourceType ?? 'upload',
    durationSec: request.durationSec ?? null,
    mediaKind,
    mediaStatus: 'uploading',
    streamingSessionId: null,
    createdAt: request.recordedAt ?? store.timeIn(0),
  })
}

/** The user's newest upload of that file, or of one with its name and size, unless it was deleted or never arrived. */
export function findDuplicate(store: Store, userId: string, request: UploadStartRequest): Found | undefined {
  const { filename, recordingName, sizeBytes, idempotencyKey = null } = request
  const found = store.get<Omit<Found, 'minutesAgo'>>(
    `SELECT media.id AS mediaId, transcripts.id AS transcriptId, created_at AS uploadedAt, name
     FROM media
     JOIN work_sessions AS session ON session.id = media.session_id
     LEFT JOIN transcripts ON transcripts.media_id = media.id
     WHERE user_id = :userId AND deleted_at IS NULL AND size_bytes = :sizeBytes
       AND (name = :name OR idempotency_key = :idempotencyKey)
       AND media.status NOT IN ('uploading', 'failed')
     ORDER BY created_at DESC LIMIT 1`,
    { userId, sizeBytes, name: recordingName || filename, idempotencyKey },
  )
  return found && { ...found, minutesAgo: Math.floor((store.now() - Date.parse(found.uploadedAt)) / MINUTE) }
}
