/** The screenshots of a screen recording, as its row lists them. */
import { getDatabase } from '@main/database/connection'
import { updateSession } from '@main/database/uploads/recording-sessions'
import { isRecord, parseJson } from '@shared/json'
import type { ScreenshotMeta } from '@shared/recordings/screen-session'
import type { RecordingSessionRow } from '@shared/recordings/session-row'

export function parseScreenshots({ screenshots }: Pick<RecordingSessionRow, 'screenshots'>): ScreenshotMeta[] {
  const list = screenshots ? parseJson(screenshots) : null
  return Array.isArray(list) ? list.filter(isScreenshot) : []
}

export function persistScreenshots(row: RecordingSessionRow, list: ScreenshotMeta[]): void {
  updateSession(getDatabase(), row.user_id, row.session_id, screenshotColumns(list))
}

export function screenshotColumns(list: ScreenshotMeta[]): Partial<RecordingSessionRow> {
  return { screenshots: JSON.stringify(list), screenshot_count: list.length }
}

function isScreenshot(entry: unknown): entry is ScreenshotMeta {
  return isRecord(entry) && typeof entry.id === 'string' && typeof entry.filePath === 'string'
}
