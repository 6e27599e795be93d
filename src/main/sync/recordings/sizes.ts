/** How much a recording would send at each level, for the person to choose by. */
import { stat } from 'node:fs/promises'
import type { CloudSyncSize, OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import type { Db } from '@main/database/statements'
import { ProbeCache } from '@main/media/probe'
import { findStagingMedia } from '@main/offline/recordings/audio/find-media'
import { isVideoRecording } from '@main/offline/recordings/audio/media-type'
import type { Seconds } from '@shared/time/durations'
import { attachedScreenVideoOf } from './legs'
import { separateAudioFor } from './separate-audio'

/** When the film does not tell its own. */
const USUAL_BITS_PER_SECOND = 96_000

const probes = new ProbeCache()

/**
 * The sound's size comes in one of three ways: a recording that is no video counts whole, a film
 * with a sound file of its own counts that file, and any other film gets an estimate marked with
 * audioExact false.
 */
export async function measureCloudSyncSize(db: Db, row: OfflineSyncRow): Promise<CloudSyncSize> {
  const staged = findStagingMedia(db, row)
  const recordingBytes = await sizeOf(staged)
  // A transcript that is missing or empty still counts as 1 byte, so transcriptBytes is never 0.
  const size = {
    clientStagingId: row.client_staging_id,
    transcriptBytes: Math.max(1, await sizeOf(row.staging_json_path)),
    recordingBytes,
  }
  if (!staged || !(await isVideoRecording(staged))) {
    return { ...size, audioBytes: recordingBytes, audioExact: true, hasVideo: false }
  }
  // The sound file beside an attached screen video goes first. separateAudioFor is asked only when
  // there is none.
  const ownAudio = (await attachedScreenVideoOf(row))?.audioPath ?? (await separateAudioFor(db, row, staged))
  if (ownAudio) return { ...size, audioBytes: await sizeOf(ownAudio), audioExact: true, hasVideo: true }
  const estimate = await estimateSoundBytes(staged, row.duration_seconds ?? 0)
  // The sound is part of the film, so the estimate may not exceed the film's own size.
  return { ...size, audioBytes: Math.min(recordingBytes, estimate), audioExact: false, hasVideo: true }
}

async function estimateSoundBytes(filmPath: string, duration: Seconds): Promise<number> {
  const bitRate = (await probes.probe(filmPath))?.audioBitRate ?? USUAL_BITS_PER_SECOND
  // Bits become bytes here: 600 seconds at 96,000 bits per second give 7,200,000 bytes.
  return Math.round((duration * bitRate) / 8)
}

async function sizeOf(path: string | null): Promise<number> {
  // No path, or a file that cannot be read, counts as 0 bytes instead of failing the whole
  // measurement.
  return path ? ((await stat(path).catch(() => null))?.size ?? 0) : 0
}
