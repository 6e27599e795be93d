/*
 * Turns the error code of a failed save into the key of its message, `cancelled` excepted, and
 * makes ids that tell one save's progress from another's, by time plus a random tail.
 */
import type { SaveMediaErrorCode } from '@bridge/namespaces/clip'
import type { MessageKey } from '@renderer/lib/i18n'
import type { mediaWords } from './words'

export const SAVE_MEDIA_ERRORS: Record<Exclude<SaveMediaErrorCode, 'cancelled'>, MessageKey<typeof mediaWords>> = {
  bad_input: 'v2ClipErrorRange',
  no_source: 'v2ClipErrorNoSource',
  no_audio: 'v2ClipErrorNoAudio',
  download_failed: 'v2ClipErrorDownload',
  disk_full: 'v2ClipErrorDiskFull',
  failed: 'v2ClipErrorFailed',
}

/** Names a job to the main process. */
export function newSaveJobId(): string {
  return `clip-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`
}
