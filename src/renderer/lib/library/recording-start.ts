import { parseDate } from '@renderer/lib/dates'
import { isLocalOnlyTranscriptId } from '@shared/recordings/ids'
import { SECOND, type Seconds } from '@shared/time/durations'
import { localSourceTypeForSurface, type Transcript } from './entries'

export type SourceGroup = 'live' | 'meeting' | 'link' | 'upload'

const GROUP_BY_SOURCE: Record<string, SourceGroup> = {
  live: 'live',
  meeting: 'meeting',
  extension: 'meeting',
  chrome_extension_recovery: 'meeting',
  'desktop-screen-recording': 'meeting',
  mobile_recording: 'meeting',
  'offline-local': 'meeting',
  social_media: 'link',
  'social-media': 'link',
  cloud: 'link',
}

export function sourceGroupOf(sourceType: string | null | undefined): SourceGroup {
  return GROUP_BY_SOURCE[sourceType ?? ''] ?? 'upload'
}

/** What is recorded is saved when it ends. Anything else is dated by its arrival. */
export function recordingStart(savedAt: unknown, duration: Seconds, group: SourceGroup): Date | null {
  const saved = parseDate(savedAt)
  const wasRecorded = (group === 'live' || group === 'meeting') && Number.isFinite(duration) && duration > 0
  return saved && wasRecorded ? new Date(saved.getTime() - duration * SECOND) : saved
}

/** A row carries the date of its save. */
export function startOfRow({ id, surface, sourceType, createdAt, duration }: Transcript): Date | null {
  const source = isLocalOnlyTranscriptId(id) ? localSourceTypeForSurface(surface) : sourceType
  return recordingStart(createdAt, duration, sourceGroupOf(source))
}
