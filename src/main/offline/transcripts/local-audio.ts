import { stat } from 'node:fs/promises'
import type { Db } from '@main/database/statements'
import { findTranscriptMedia } from '@main/offline/recordings/audio/find-media'
import { mediaTypeOf } from '@main/offline/recordings/audio/media-type'
import type { UserId } from '@shared/ids'

/** Whether the sound of a cloud transcript can be played from this computer. */
export async function probeLocalAudioForTranscript(
  db: Db,
  userId: UserId,
  serverTranscriptId: string,
): Promise<{ hasLocal: boolean; mimeType?: string; sizeBytes?: number }> {
  const path = findTranscriptMedia(db, userId, serverTranscriptId)
  if (!path) return { hasLocal: false }
  const file = await stat(path).catch(() => null)
  return { hasLocal: true, mimeType: await mediaTypeOf(path), sizeBytes: file?.size }
}
