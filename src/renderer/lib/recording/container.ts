import type { SessionData } from '@shared/recordings/screen-session'

/** The kind of file that a screen recording is. One from the database has no type, but its name tells. */
export function recordingExtension({
  mimeType,
  mp4Path,
  tempWebmPath,
}: Pick<SessionData, 'mimeType' | 'mp4Path' | 'tempWebmPath'>): 'mp4' | 'webm' {
  const known = mimeType?.match(/^\w+\/(mp4|webm)\b/i) ?? (mp4Path || tempWebmPath).match(/\.(mp4|webm)$/i)
  return known?.[1]?.toLowerCase() === 'mp4' ? 'mp4' : 'webm'
}
