/**
 * Sends one file so that a crash at any moment costs at most the parts in flight. The id of its media is stored before
 * its first byte is sent, so that the next attempt resumes that media in place of starting another.
 */
import {
  BYTES_MISSING,
  type CompletedUpload,
  type Media,
  NOT_RESUMABLE,
  type NotResumableReason,
  type ResumedUpload,
  START_UPLOAD_RACE,
  type StartedUpload,
  type UploadCompleteRequest,
  type UploadResumeRequest,
  type UploadStartRequest,
  type UploadTarget,
} from '../cloud/uploads'
import { errorCode, errorMessage } from '../errors'
import { type FileTransfer, sendFile } from './send-file'

/** The requests of one caller. Errors have `status`, `code` and `body`, as the service answered. */
export interface UploadApi {
  start(request: UploadStartRequest): Promise<StartedUpload>
  complete(request: UploadCompleteRequest): Promise<CompletedUpload>
  resume(request: UploadResumeRequest): Promise<ResumedUpload>
  getMedia(mediaId: string): Promise<Media>
  markFailed(mediaId: string, reason: string): Promise<void>
}

/** How far a file has come. Whoever sends it stores this. */
export interface UploadState {
  /** Set once the service has confirmed the bytes. */
  mediaId: string | null
  pendingMediaId: string | null
  /** Part of the idempotency key, so a new attempt gets a new media. */
  attempt: number
}

export interface DurableUpload<Bytes> extends FileTransfer<Bytes> {
  api: UploadApi
  request: Omit<UploadStartRequest, 'sizeBytes' | 'idempotencyKey' | 'contentType'>
  keyOf(attempt: number): string
  state: UploadState
  /** Resolves when the changes would survive a crash. `started` is the answer that brought a pending id. */
  save(changes: Partial<UploadState>, started?: StartedUpload): Promise<void>
}

/** The media id, or null when the pending media is of no use. */
type Resumed = Promise<string | null>

const ABANDON_REASONS: unknown[] = ['deleted', 'other_file'] satisfies NotResumableReason[]
const HAS_ITS_BYTES = ['queued', 'processing', 'completed', 'uploaded']

/** Resolves with the media id once the service has confirmed the bytes. After a rejection the next call goes on. */
export async function ensureUploaded<Bytes>(upload: DurableUpload<Bytes>): Promise<string> {
  const { state, save } = upload
  if (state.mediaId) return state.mediaId

  let mediaId: string | null = null
  let attempt = state.attempt
  if (state.pendingMediaId) {
    mediaId = await resumePendingMedia(upload, state.pendingMediaId)
    if (!mediaId) await save({ pendingMediaId: null, attempt: ++attempt })
  }
  if (!mediaId) {
    const started = await startMedia(upload, attempt).catch((error: unknown) => {
      const rival = errorCode(error) === START_UPLOAD_RACE ? refusalOf(error).body?.mediaId : null
      // It may be named again although it has just turned out to be of no use.
      if (typeof rival !== 'string' || rival === state.pendingMediaId) throw error
      return rival
    })
    if (typeof started === 'string') {
      await save({ pendingMediaId: started })
      return ensureUploaded({ ...upload, state: { mediaId, attempt, pendingMediaId: started } })
    }
    mediaId = await sendToItsEnd(upload, started.mediaId, started)
  }
  await save({ mediaId, pendingMediaId: null })
  return mediaId
}

/** A failed completion is not reported: the service would then refuse for good the bytes that it already holds. */
async function putAndComplete<Bytes>(
  upload: FileTransfer<Bytes> & Pick<DurableUpload<Bytes>, 'api'>,
  mediaId: string,
  target: UploadTarget,
): Promise<string> {
  const parts = await sendFile(upload, target).catch(async (error: unknown) => {
    // Whoever cancels reports that.
    if (!upload.signal?.aborted) await reportFailed(upload, mediaId, errorMessage(error) || 'Upload failed')
    throw error
  })
  const uploadId = target.multipartUpload?.uploadId
  return complete(upload, mediaId, uploadId && parts ? { uploadId, parts } : undefined)
}

/** As `putAndComplete`, also when the upload outlives the addresses of its parts. */
async function sendToItsEnd<Bytes>(
  upload: DurableUpload<Bytes>,
  mediaId: string,
  target: UploadTarget,
): Promise<string> {
  try {
    return await putAndComplete(upload, mediaId, target)
  } catch (error) {
    const isRefused = refusalOf(error).status === 403 && !upload.signal?.aborted
    const renewed = isRefused && (await renewAddresses(upload, mediaId, target))
    if (!renewed) throw error
    return sendToItsEnd(upload, mediaId, renewed)
  }
}

/** Null when no part has arrived at the old ones: new ones would be refused as well. */
async function renewAddresses<Bytes>(
  { api, file, contentType }: DurableUpload<Bytes>,
  mediaId: string,
  { multipartUpload }: UploadTarget,
): Promise<ResumedUpload | null> {
  if (!multipartUpload) return null
  const renewed = await api.resume({ mediaId, sizeBytes: file.size, contentType }).catch(() => null)
  return renewed && renewed.resumedParts > (multipartUpload.uploadedParts?.length ?? 0) ? renewed : null
}

async function startMedia<Bytes>(upload: DurableUpload<Bytes>, attempt: number): Promise<StartedUpload> {
  const { api, request, contentType, file, keyOf, save } = upload
  const started = await api.start({
    ...request,
    contentType,
    sizeBytes: file.size,
    idempotencyKey: keyOf(attempt),
  })
  await save({ pendingMediaId: started.mediaId }, started)
  return started
}

async function resumePendingMedia<Bytes>(upload: DurableUpload<Bytes>, mediaId: string): Resumed {
  const media = await upload.api.getMedia(mediaId).catch((error: unknown) => {
    if (refusalOf(error).status === 403 || refusalOf(error).status === 404) return null
    throw error
  })
  if (!media || media.deleted_at) return null
  if (HAS_ITS_BYTES.includes(media.status)) return mediaId
  if (media.status === 'uploading') return resumeUploadingMedia(upload, mediaId)
  if (media.status === 'failed') return resumeFailedMedia(upload, mediaId)
  throw new Error(`The media ${mediaId} is in an unexpected state (${media.status})`)
}

async function resumeUploadingMedia<Bytes>(upload: DurableUpload<Bytes>, mediaId: string): Resumed {
  try {
    return await complete(upload, mediaId)
  } catch (error) {
    if (errorCode(error) !== BYTES_MISSING) throw error
  }
  await reportFailed(upload, mediaId, 'RESUME_AFTER_RESTART')
  return resumeFailedMedia(upload, mediaId)
}

async function resumeFailedMedia<Bytes>(upload: DurableUpload<Bytes>, mediaId: string): Resumed {
  const { api, file, contentType } = upload
  let target: ResumedUpload
  try {
    target = await api.resume({ mediaId, sizeBytes: file.size, contentType })
  } catch (error) {
    const reason = errorCode(error) === NOT_RESUMABLE ? refusalOf(error).body?.reason : null
    if (reason === 'has_transcript') return mediaId
    if (reason === 'bytes_present') return complete(upload, mediaId)
    if (ABANDON_REASONS.includes(reason)) return null
    throw error
  }
  // The parts that storage holds are those of another file.
  if (target.expectedSizeBytes !== file.size) return null
  return sendToItsEnd(upload, mediaId, target)
}

/** The service names another media when that one already holds the bytes. */
async function complete(
  { api }: { api: UploadApi },
  mediaId: string,
  multipartUpload?: UploadCompleteRequest['multipartUpload'],
): Promise<string> {
  return (await api.complete({ mediaId, skipAutoTranscription: true, multipartUpload })).mediaId ?? mediaId
}

async function reportFailed({ api }: { api: UploadApi }, mediaId: string, reason: string): Promise<void> {
  await api.markFailed(mediaId, reason).catch((error: unknown) => {
    console.error(`[Upload] the service was not told that ${mediaId} has failed:`, error)
  })
}

function refusalOf(error: unknown) {
  return error as { status?: number; body?: { reason?: unknown; mediaId?: unknown } }
}
