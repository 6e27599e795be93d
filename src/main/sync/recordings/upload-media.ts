import { stat } from 'node:fs/promises'
import { extname } from 'node:path'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { CloudError, type CloudRequest, requestCloud } from '@main/cloud/client'
import { putToStorage } from '@main/cloud/storage'
import { readFileRange } from '@main/files/ranges'
import { mediaTypeOf } from '@main/offline/recordings/audio/media-type'
import { soundKeyOf } from '@shared/cloud/local-recordings'
import type { CompletedUpload, Media, ResumedUpload, StartedUpload } from '@shared/cloud/uploads'
import { AppError } from '@shared/errors'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { type DurableUpload, ensureUploaded, type UploadApi } from '@shared/upload/durable-upload'
import { isFinalRefusal, withRetries } from '@shared/upload/retry'
import type { CloudMedia } from './cloud-media'
import type { OwnedRow, RecordingRequests } from './requests'

const API = '/api/v1/protected'
const CONTROL_PLANE_DELAYS_MS = [SECOND, 3 * SECOND, 8 * SECOND]
const MAX_PART_CONCURRENCY = 4
/** Of parts that are in flight, and so in memory, at once. */
const PART_MEMORY_BUDGET_BYTES = 200 * 1024 * 1024
const MAX_REASON_LENGTH = 500

interface MediaUpload {
  requests: RecordingRequests
  row: OfflineSyncRow
  media: CloudMedia
  onProgress(sentBytes: number, totalBytes: number): void
  /** Rejects when the file is not to be sent any more. */
  beforePart?(): Promise<void>
  retryDelaysMs?: readonly Milliseconds[]
}

/** Sends the file that is the recording's own media, and returns its media id. */
export function uploadStagingMedia({ row, media, ...upload }: MediaUpload): Promise<string> {
  return uploadFile({
    ...upload,
    filePath: media.filePath,
    request: { filename: media.filename, durationSec: row.duration_seconds || undefined },
    // Nothing has to be stored: the service knows the upload again by this key.
    keyOf: () => soundKeyOf(row.client_staging_id, row.id),
    state: { mediaId: null, pendingMediaId: null, attempt: 0 },
    async save() {},
  })
}

interface FileUpload
  extends Pick<MediaUpload, 'requests' | 'onProgress' | 'beforePart' | 'retryDelaysMs'>,
    Pick<DurableUpload<Buffer>, 'request' | 'keyOf' | 'state' | 'save'> {
  filePath: string
}

/**
 * Sends one file of a recording. After a crash, a repeat sends only the parts that storage lacks. Ends at once when the
 * recording may not send media any more.
 */
export function uploadFile(upload: FileUpload): Promise<string> {
  const { requests, filePath, onProgress, beforePart, retryDelaysMs = CONTROL_PLANE_DELAYS_MS, ...durable } = upload
  return requests.whileMayLeave('audio', async (signal) => {
    const { size } = await stat(filePath)
    if (size === 0) throw new AppError('EMPTY_FILE', 'The file of the recording is empty')
    // The first part may take minutes.
    onProgress(0, size)
    return ensureUploaded<Buffer>({
      ...durable,
      api: createApi(requests, signal, retryDelaysMs),
      contentType: extname(filePath).toLowerCase() === '.m4a' ? 'audio/m4a' : await mediaTypeOf(filePath),
      file: {
        size,
        async read(start, end) {
          const isFinal = (error: unknown) => !(error instanceof CloudError) || isFinalRefusal(error)
          if (beforePart) await withRetries(beforePart, { delaysMs: retryDelaysMs, signal, isFinal })
          return readFileRange(filePath, start, end)
        },
      },
      put(url, bytes, options) {
        requests.assertMayLeave('audio')
        return putToStorage(url, bytes, options)
      },
      concurrencyFor: (sizeBytes, partCount) => partConcurrency(sizeBytes / partCount),
      onProgress: (percent) => onProgress(Math.round((percent / 100) * size), size),
      signal,
      retryDelaysMs,
    })
  })
}

/** Deletes an upload that is not to become a recording: the person has lowered the level since. */
export async function withdrawMedia(row: OwnedRow, mediaId: string): Promise<void> {
  try {
    await requestCloud(`${API}/media/${encodeURIComponent(mediaId)}`, { method: 'DELETE', owner: row.user_id })
  } catch (error) {
    if (!(error instanceof CloudError && error.status === 404)) throw error
  }
}

function partConcurrency(partBytes: number): number {
  if (!(partBytes > 0)) return 1
  return Math.max(1, Math.min(MAX_PART_CONCURRENCY, Math.floor(PART_MEMORY_BUDGET_BYTES / partBytes)))
}

function createApi(requests: RecordingRequests, signal: AbortSignal, delaysMs: readonly Milliseconds[]): UploadApi {
  const send = (path: string, request: CloudRequest) =>
    withRetries(() => requests.send(`${API}${path}`, { ...request, signal }, 'audio'), { delaysMs, signal })
  const post = (path: string, body: object) => send(path, { method: 'POST', body })
  return {
    start: async (request) => (await post('/upload/start', request)) as StartedUpload,
    complete: async (request) => (await post('/upload/complete', request)) as CompletedUpload,
    resume: async (request) => (await post('/upload/resume', request)) as ResumedUpload,
    getMedia: async (mediaId) => (await send(`/media/${encodeURIComponent(mediaId)}`, {})) as Media,
    async markFailed(mediaId, reason) {
      await post('/upload/failed', { mediaId, error: reason.slice(0, MAX_REASON_LENGTH) })
    },
  }
}
