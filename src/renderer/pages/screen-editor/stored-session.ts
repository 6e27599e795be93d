/** A finished recording as the editor takes it, read back from its row. */
import type { ScreenshotItem } from '@renderer/lib/recording/screen-recording-store'
import { isNonEmptyText, isRecord, parseJson } from '@shared/json'
import type { SessionData } from '@shared/recordings/screen-session'
import type { RecordingSessionRow } from '@shared/recordings/session-row'

/** Null while the recording has no finished file. */
export function sessionOfRow(row: RecordingSessionRow): SessionData | null {
  if (!row.mp4_path) return null
  return {
    sessionId: row.session_id,
    tempWebmPath: row.temp_dir ?? '',
    mp4Path: row.mp4_path,
    duration: row.duration_sec ?? 0,
    screenshots: screenshotsOfRow(row),
    mimeType: null,
  }
}

function screenshotsOfRow({ screenshots }: RecordingSessionRow): ScreenshotItem[] {
  const stored = parseJson(screenshots)
  const isShot = (shot: unknown) => isRecord(shot) && isNonEmptyText(shot.id) && isNonEmptyText(shot.filePath)
  return (Array.isArray(stored) ? (stored as ScreenshotItem[]) : []).filter(isShot).map((shot) => ({
    ...shot,
    timestamp: shot.timestamp || 0,
    width: shot.width || 0,
    height: shot.height || 0,
    isCropped: Boolean(shot.isCropped ?? shot.originalFilePath),
    auto: shot.auto === true,
  }))
}
