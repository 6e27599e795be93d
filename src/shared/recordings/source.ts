import { type Milliseconds, type Seconds, toMilliseconds } from '../time/durations'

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

export function startOfRecording(savedAt: Date, duration: Seconds, group: SourceGroup): Date {
  return duration > 0 && isDatedByItsEnd(group) ? new Date(savedAt.getTime() - toMilliseconds(duration)) : savedAt
}

/** The date to store a recording with: its end, less its pauses, or `startOfRecording` would find too late a start. */
export function dateOfRecording(startedAt: Milliseconds, endedAt: Milliseconds, duration: Seconds): Milliseconds {
  return Math.min(endedAt, startedAt + toMilliseconds(duration))
}

/** What is recorded is saved when it ends. Anything else is dated by its arrival, and nobody knows when it was said. */
export function isDatedByItsEnd(group: SourceGroup): boolean {
  return group === 'live' || group === 'meeting'
}
