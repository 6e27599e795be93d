/** One upload of the queue, and its row in the table `upload_queue`. */
import type { NewUploadQueueRow, UploadQueueRow } from '@bridge/namespaces/upload-queue'
import { isNonEmptyText, parseJson, textsOf } from '@shared/json'
import { HOUR, type Seconds } from '@shared/time/durations'

export type UploadPhase = NonNullable<UploadQueueRow['phase']>
type UploadKind = UploadQueueRow['kind']

export interface UploadQueueItem {
  id: string
  /** The capture session of a screen recording. For a file, what tells it from others. */
  sessionId: string
  friendlyName: string
  status: UploadQueueRow['status']
  phase: UploadPhase | null
  /** Percent of the current phase. */
  progress: number
  /** Set only once the service has confirmed the bytes. */
  videoMediaId: string | null
  audioMediaId: string | null
  /** The cloud's work session, which both legs join. */
  serverSessionId: string | null
  duration: Seconds
  error: string | null
  retryCount: number
  isNativeRecording: boolean
  createdAt: number
  updatedAt: number
  kind?: UploadKind
  nextAttemptAt?: number
  /** A media that was started and whose bytes are not confirmed yet. */
  audioPendingMediaId?: string | null
  videoPendingMediaId?: string | null
  audioAttempt?: number
  videoAttempt?: number
  screenshotsPosted?: string[]
}

/** Files are sent by the panel that holds them. */
export function isCoordinatorUpload({ kind }: Pick<UploadQueueItem, 'kind'>): boolean {
  return kind !== 'file'
}

/** A time that lies further ahead was chosen before the clock was set back. */
export function isDue({ nextAttemptAt = 0 }: Pick<UploadQueueItem, 'nextAttemptAt'>): boolean {
  const waitMs = nextAttemptAt - Date.now()
  return waitMs <= 0 || waitMs > HOUR
}

/** As the recording is called in the library. A picked file keeps its whole name. */
export function recordingNameOf({ friendlyName, kind }: Pick<UploadQueueItem, 'friendlyName' | 'kind'>): string {
  return kind === 'file' ? friendlyName : friendlyName.replace(/\.(mp4|webm)$/i, '')
}

/** What the cloud has of it, whole or in part. A meeting's own sound is not one of its files. */
export function mediaSentFor(item: UploadQueueItem): string[] {
  const sound = item.kind === 'meeting-video' ? [] : [item.audioMediaId, item.audioPendingMediaId]
  return [...sound, item.videoMediaId, item.videoPendingMediaId].filter(isNonEmptyText)
}

export function parseUploadKind(stored: string | null | undefined): UploadKind {
  return stored === 'file' || stored === 'meeting-video' ? stored : 'screen'
}

function parsePostedScreenshots(stored: string | null | undefined): string[] {
  return textsOf(parseJson(stored))
}

export function rowToItem({ id, status, phase, progress, error, ...row }: UploadQueueRow): UploadQueueItem {
  return {
    id,
    status,
    phase,
    progress,
    error,
    sessionId: row.session_id,
    friendlyName: row.friendly_name,
    videoMediaId: row.video_media_id,
    audioMediaId: row.audio_media_id,
    serverSessionId: row.server_session_id,
    duration: row.duration ?? 0,
    retryCount: row.retry_count,
    isNativeRecording: row.is_native_recording === 1,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    kind: parseUploadKind(row.kind),
    nextAttemptAt: row.next_attempt_at ?? 0,
    audioPendingMediaId: row.audio_pending_media_id ?? null,
    videoPendingMediaId: row.video_pending_media_id ?? null,
    audioAttempt: row.audio_attempt ?? 0,
    videoAttempt: row.video_attempt ?? 0,
    screenshotsPosted: parsePostedScreenshots(row.screenshots_posted),
  }
}

export function itemToRow(item: UploadQueueItem): NewUploadQueueRow {
  const { id, sessionId, friendlyName, kind } = item
  return { ...changesToRow(item), id, session_id: sessionId, friendly_name: friendlyName, kind: parseUploadKind(kind) }
}

/** A column has its field's name in snake case. */
export function changesToRow({ isNativeRecording, screenshotsPosted, ...fields }: Partial<UploadQueueItem>) {
  const columns = Object.entries(fields)
    .filter(([, value]) => value !== undefined)
    .map(([field, value]) => [field.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`), value])
  const row: Partial<UploadQueueRow> = Object.fromEntries(columns)
  if (isNativeRecording !== undefined) row.is_native_recording = isNativeRecording ? 1 : 0
  if (screenshotsPosted) row.screenshots_posted = JSON.stringify(screenshotsPosted)
  return row
}
