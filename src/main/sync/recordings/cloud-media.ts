/** Which one file of a recording goes up as its media. */
import { basename, extname, join } from 'node:path'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import type { Db } from '@main/database/statements'
import { createTemporaryFolder, removeTemporaryFolder } from '@main/files/temporary'
import { runFfmpegToFile } from '@main/media/ffmpeg-to-file'
import { probes } from '@main/media/probe'
import { findStagingMedia } from '@main/offline/recordings/audio/find-media'
import { isVideoRecording } from '@main/offline/recordings/audio/media-type'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import { normalizeSyncLevel } from '@shared/recordings/levels'
import { attachedScreenVideoOf, planLocalSyncLegs } from './legs'
import { separateAudioFor } from './separate-audio'

const log = createLogger('cloud-audio-copy')

export interface CloudMedia {
  filePath: string
  filename: string
  videoKeptOnDevice: boolean
  /** Deletes the file if it was made for the upload. Never rejects. */
  cleanup(): Promise<void>
}

/** Null when the level sends no media, or the recording has no sound. Rejects when its sound can't be taken out. */
export async function planCloudMedia(db: Db, row: OfflineSyncRow, signal?: AbortSignal): Promise<CloudMedia | null> {
  const level = normalizeSyncLevel(row.sync_scope, 'local')
  const attached = await attachedScreenVideoOf(row)
  const legs = planLocalSyncLegs(level, attached !== null)
  if (legs.recording === 'none') return null
  if (attached) return planFor(row, attached.audioPath, legs.videoKeptOnDevice)

  const staged = findStagingMedia(db, row)
  if (!staged) return null
  if (level !== 'audio' || !(await isVideoRecording(staged))) {
    return { ...planFor(row, staged, false), filename: row.source_filename ?? basename(staged) }
  }
  const separate = await separateAudioFor(db, row, staged).catch((error: unknown) => {
    log.warn('separate audio check failed, extracting instead:', errorMessage(error))
    return null
  })
  if (separate) return planFor(row, separate, true)
  if ((await probes.probe(staged, signal))?.hasAudio === false) return null

  const folder = await createTemporaryFolder()
  const cleanup = () => removeTemporaryFolder(folder)
  try {
    return { ...planFor(row, await extractSound(staged, folder, signal), true), cleanup }
  } catch (error) {
    await cleanup()
    throw error
  }
}

/** "Weekly sync.mp4" becomes "Weekly sync.m4a" when an .m4a is sent for it. */
function audioFilename(recordingName: string | null, filePath: string): string {
  if (!recordingName) return basename(filePath)
  return basename(recordingName, extname(recordingName)) + extname(filePath)
}

function planFor(row: OfflineSyncRow, filePath: string, videoKeptOnDevice: boolean): CloudMedia {
  const filename = audioFilename(row.source_filename, filePath)
  return { filePath, filename, videoKeptOnDevice, cleanup: async () => {} }
}

/** As it is where the container can hold it, else encoded. */
async function extractSound(videoPath: string, folder: string, signal?: AbortSignal): Promise<string> {
  const isWebm = ['.webm', '.mkv'].includes(extname(videoPath).toLowerCase())
  const write = async (fileName: string, ...codec: string[]) => {
    const outputPath = join(folder, fileName)
    await runFfmpegToFile({
      buildArgs: (partPath) => ['-y', '-i', videoPath, '-vn', '-map', '0:a:0', ...codec, partPath],
      outputPath,
      durationSec: null,
      signal,
      emptyMessage: 'The recording has no sound.',
    })
    return outputPath
  }
  const copied = isWebm
    ? write('sound.webm', '-c:a', 'copy', '-f', 'webm')
    : write('sound.m4a', '-c:a', 'copy', '-f', 'ipod')
  return copied.catch((error: unknown) => {
    signal?.throwIfAborted()
    log.info('the sound is encoded for the cloud, as it could not be copied:', errorMessage(error))
    return write('encoded.m4a', '-c:a', 'aac', '-b:a', '128k', '-f', 'ipod')
  })
}
