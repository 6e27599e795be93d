import { constants } from 'node:fs'
import { chmod, copyFile, link, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Db } from '@main/database/statements'
import { backfillStagingAudioPath, getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { flushFile, OWNER_ONLY_FILE } from '@main/files/whole-file'
import type { EnrichedRecording } from '@main/offline/enrich/recording'
import { findStagingMedia } from '@main/offline/recordings/audio/find-media'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { getStagingPath } from '@main/offline/recordings/staging-file'
import { ownedTempDir } from '@main/recording/screen/session-files'
import { isWavBackup } from '@main/recording/wav/files'
import { createLogger } from '@node/log'
import { renameWithRetry } from '@node/rename-with-retry'
import { errorMessage } from '@shared/errors'
import type { StagingId } from '@shared/ids'
import { DEFAULT_EXTENSION, extensionOf, isJobFile } from '../queue/job-files'

const log = createLogger('hub-transcribe')

/** The staging folder gives these their own meaning. */
const RESERVED_EXTENSIONS = ['.json', '.undo']

interface Media {
  sourcePath: string
  workingAudioPath: string | null
  /** A temporary folder on the disk of the staging folder. */
  folder: string
}

/**
 * Gives a recording its media, unless it has some. When the source is gone or does not fit, the working copy of its sound
 * is taken; when that fails too, the recording stays without media. Never rejects.
 */
export async function storeMedia(db: Db, recording: EnrichedRecording, media: Media): Promise<void> {
  const { userId, clientStagingId } = recording
  const row = getSyncRowByStagingId(db, userId, clientStagingId)
  if (!row || findStagingMedia(db, row)) return
  for (const source of [media.sourcePath, media.workingAudioPath].filter((path) => path !== null)) {
    try {
      backfillStagingAudioPath(db, userId, clientStagingId, await keepMedia(clientStagingId, source, media.folder))
      return emitLocalRecordingsChanged()
    } catch (error) {
      log.warn(`could not keep the media of ${clientStagingId}: ${errorMessage(error)}`)
    }
  }
}

/** Puts a file beside the recording's transcript, and returns its new path. */
export async function keepMedia(stagingId: StagingId, source: string, temporaryFolder: string): Promise<string> {
  const target = getMediaPath(stagingId, source)
  const copy = () => copyWhole(source, join(temporaryFolder, 'media'), target)
  if (isJobFile(source)) await renameWithRetry(source, target)
  // Nobody edits what was recorded here, so that a second name will do, for which a full disk still has room.
  else await (wasRecordedHere(source) ? link(source, target).catch(copy) : copy())
  return target
}

/** A screen recording is changed, too, but each time by a new file that takes its place. */
function wasRecordedHere(path: string): boolean {
  return isWavBackup(path) || ownedTempDir(dirname(path)) !== null
}

export function getMediaPath(stagingId: StagingId, sourcePath: string): string {
  const extension = extensionOf(sourcePath)
  return getStagingPath(stagingId, RESERVED_EXTENSIONS.includes(extension) ? DEFAULT_EXTENSION : extension)
}

export interface SourceFacts {
  /** Null for a file that is empty or cannot be read. */
  bytes: number | null
  /** Differs once the file is edited or another one has taken its name. */
  version: string
}

export async function statSource(path: string): Promise<SourceFacts> {
  const stats = await stat(path).catch(() => null)
  if (!stats?.isFile()) return { bytes: null, version: '' }
  return { bytes: stats.size || null, version: `${stats.size}:${stats.mtimeMs}` }
}

/** A copy, never a link: the person may edit their file in place. */
async function copyWhole(source: string, draft: string, target: string): Promise<void> {
  try {
    await copyFile(source, draft, constants.COPYFILE_FICLONE)
    await chmod(draft, OWNER_ONLY_FILE)
    await flushFile(draft)
    await renameWithRetry(draft, target)
  } finally {
    await rm(draft, { force: true })
  }
}
