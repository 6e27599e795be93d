/** What goes up of a recording at each sync level. A meeting's screen video follows the recording on its own. */
import { dirname, join } from 'node:path'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { existingFile } from '@main/files/own-folders'
import { readStagingScreenVideo } from '@main/meeting/screen-video/attach'
import { readStagingScreenshots } from '@main/meeting/screen-video/screenshots'
import { parseStagingPath, readStagingFile } from '@main/offline/recordings/staging-file'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { SyncLevel } from '@shared/recordings/levels'
import type { StagingScreenshot, StagingTranscript } from '@shared/recordings/transcript'

const log = createLogger('local-sync-video')

interface SyncLegs {
  /** The recording's own media: its file as it is, or only the sound that was kept beside a screen video. */
  recording: 'none' | 'staged' | 'audio-only'
  videoLeg: boolean
  screenshots: boolean
  videoKeptOnDevice: boolean
}

export interface AttachedScreenVideo {
  videoPath: string
  audioPath: string
  screenshots: StagingScreenshot[]
  dir: string
  title: string | null
}

type Staged = Pick<OfflineSyncRow, 'staging_json_path' | 'staging_audio_path' | 'client_staging_id'>

export function planLocalSyncLegs(level: SyncLevel, hasScreenVideo: boolean): SyncLegs {
  const sendsMedia = level === 'audio' || level === 'everything'
  const sendsVideo = level === 'everything' && hasScreenVideo
  const media = hasScreenVideo ? 'audio-only' : 'staged'
  return {
    recording: sendsMedia ? media : 'none',
    videoLeg: sendsVideo,
    screenshots: sendsVideo,
    videoKeptOnDevice: sendsMedia && hasScreenVideo && !sendsVideo,
  }
}

/** Null also when the recording plays another file by now. Never rejects. */
export async function attachedScreenVideoOf(row: Staged): Promise<AttachedScreenVideo | null> {
  try {
    const file = await readStagingFile(row.staging_json_path, row.client_staging_id)
    return attachedScreenVideoFromStaging(file, row)
  } catch (error) {
    log.warn(`${row.client_staging_id}: staging JSON unreadable:`, errorMessage(error))
    return null
  }
}

export function attachedScreenVideoFromStaging(file: StagingTranscript, row: Staged): AttachedScreenVideo | null {
  const { staging_json_path, staging_audio_path, client_staging_id: stagingId } = row
  const video = readStagingScreenVideo(file)
  if (!video?.audioFile) return null
  const dir = dirname(staging_json_path)
  const videoPath = existingFile(parseStagingPath(join(dir, video.file), stagingId))
  const audioPath = existingFile(parseStagingPath(join(dir, video.audioFile), stagingId))
  if (!videoPath || !audioPath) return null
  if (staging_audio_path && parseStagingPath(staging_audio_path, stagingId) !== videoPath) return null
  return { videoPath, audioPath, screenshots: readStagingScreenshots(file), dir, title: file.title?.trim() || null }
}
