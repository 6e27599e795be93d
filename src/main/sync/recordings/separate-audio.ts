/** A screen recording keeps its sound in a file of its own, which saves taking it out of the film. */
import { statSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import type { Db } from '@main/database/statements'
import { getRecentSessions } from '@main/database/uploads/recording-sessions'
import { parseOwnPath } from '@main/files/own-folders'
import { probes } from '@main/media/probe'
import type { UserId } from '@shared/ids'
import type { Seconds } from '@shared/time/durations'

const FILE_NAME = 'recording-audio.webm'
const MAX_SESSIONS = 500
const SIDECAR_DURATION_TOLERANCE_SEC: Seconds = 1.5

/** Of the newest of the user's screen recordings whose film is as large as this one, to the byte. */
function findSeparateAudioCandidate(db: Db, userId: UserId, stagedVideoPath: string): string | null {
  const videoBytes = sizeOf(stagedVideoPath)
  if (videoBytes === 0) return null
  for (const session of getRecentSessions(db, userId, MAX_SESSIONS)) {
    const { temp_audio_path, temp_dir, mp4_path, temp_video_path } = session
    const audioPath = parseOwnPath(temp_audio_path ?? (temp_dir && join(temp_dir, FILE_NAME)), ['recordings'])
    const videoPath = mp4_path ?? temp_video_path
    if (!audioPath || basename(audioPath).toLowerCase() !== FILE_NAME) continue
    if (videoPath && videoPath !== audioPath && sizeOf(videoPath) === videoBytes && sizeOf(audioPath) > 0) {
      return audioPath
    }
  }
  return null
}

/** Null unless the sound is known to be as long as the recording. */
export async function separateAudioFor(
  db: Db,
  row: Pick<OfflineSyncRow, 'user_id' | 'duration_seconds'>,
  videoPath: string,
): Promise<string | null> {
  const candidate = findSeparateAudioCandidate(db, row.user_id, videoPath)
  const duration = candidate && (await probes.probe(candidate))?.duration
  if (!duration || !row.duration_seconds) return null
  return Math.abs(duration - row.duration_seconds) <= SIDECAR_DURATION_TOLERANCE_SEC ? candidate : null
}

function sizeOf(path: string): number {
  return statSync(path, { throwIfNoEntry: false })?.size ?? 0
}
