import { statSync } from 'node:fs'
import { extname } from 'node:path'
import { getLocalAudioPath, SCREEN_VIDEO_NAME_SUFFIX } from '@main/database/local/audio-paths'
import type { Db } from '@main/database/statements'
import { parseOwnPath } from '@main/files/own-folders'
import type { UserId } from '@shared/ids'

const MEDIA_TYPES: Record<string, string> = {
  '.flac': 'audio/flac',
  '.m4a': 'audio/mp4',
  '.mkv': 'video/x-matroska',
  '.mov': 'video/quicktime',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.ogg': 'audio/ogg',
  '.opus': 'audio/ogg',
  '.wav': 'audio/wav',
  '.webm': 'audio/webm',
}

/** Whether the sound of a cloud transcript can be played from this computer. */
export function probeLocalAudioForTranscript(
  db: Db,
  userId: UserId,
  serverTranscriptId: string,
): { hasLocal: boolean; mimeType?: string; sizeBytes?: number } {
  const path = parseOwnPath(getLocalAudioPath(db, userId, serverTranscriptId), ['offline-staging'])
  const file = path && statSync(path, { throwIfNoEntry: false })
  return path && file?.isFile()
    ? { hasLocal: true, mimeType: mediaTypeOf(path), sizeBytes: file.size }
    : { hasLocal: false }
}

function mediaTypeOf(path: string): string {
  if (path.endsWith(`${SCREEN_VIDEO_NAME_SUFFIX}.webm`)) return 'video/webm'
  return MEDIA_TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream'
}
