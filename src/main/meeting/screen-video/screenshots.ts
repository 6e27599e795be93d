/** The screenshots that lie beside a recording on this computer, with its screen video. */
import { createReadStream } from 'node:fs'
import { rm } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import type { LocalScreenshot } from '@bridge/namespaces/offline/queue'
import { existingFile, getOwnFolder, isSafeId, type OwnPath, parseOwnPath } from '@main/files/own-folders'
import { writeWholeFile } from '@main/files/whole-file'
import type { RecordingHere } from '@main/offline/recordings/here'
import {
  changeStagingFile,
  getStagingPath,
  parseStagingPath,
  readStagingFile,
} from '@main/offline/recordings/staging-file'
import { createLogger } from '@node/log'
import { AppError, errorMessage } from '@shared/errors'
import type { StagingId } from '@shared/ids'
import { isRecord } from '@shared/json'
import { mediaAddress } from '@shared/recordings/media-address'
import type { ScreenshotMeta } from '@shared/recordings/screen-session'
import type { StagingScreenshot, StagingTranscript } from '@shared/recordings/transcript'
import { SECOND, type Seconds } from '@shared/time/durations'

const log = createLogger('meeting-video')

/** Without the entries that make no sense. */
export function readStagingScreenshots(file: StagingTranscript): StagingScreenshot[] {
  // The file is parsed JSON, so its declared type is no proof: anything but an array counts as no
  // screenshots.
  const entries: unknown[] = Array.isArray(file.screenshots) ? file.screenshots : []
  // Two sieves: the shape of the entry first, then whether its file name leads to a path for this
  // very recording. An empty array makes flatMap drop the entry.
  return entries.filter(isScreenshot).flatMap((shot) => {
    const { width = 0, height = 0 } = shot
    return pathOf(shot, file.clientStagingId) ? { ...shot, width, height } : []
  })
}

/**
 * An entry whose picture is gone is left out of the answer but stays in the JSON. The address
 * carries ids and no path; resolveStagingShotPath turns them back into a file.
 */
export async function listLocalScreenshots(row: RecordingHere): Promise<LocalScreenshot[]> {
  const { client_staging_id: stagingId } = row
  const shots = await readScreenshots(row)
  return shots
    .filter((shot) => existingFile(pathOf(shot, stagingId)))
    .map(({ id, atSec, width, height }) => ({
      id,
      timestamp: atSec,
      width,
      height,
      url: mediaAddress({ kind: 'staging-shot', stagingId, shotId: id }),
    }))
}

/**
 * The requested id is only compared with entries and never becomes part of a path. An unknown id
 * and a missing picture both give null.
 */
export async function resolveStagingShotPath(row: RecordingHere, shotId: string): Promise<OwnPath | null> {
  const shot = (await readScreenshots(row)).find(({ id }) => id === shotId)
  return shot ? existingFile(pathOf(shot, row.client_staging_id)) : null
}

/** The screen recording that it was copied from keeps its own. */
export async function deleteLocalScreenshot(row: RecordingHere, shotId: string): Promise<void> {
  const { client_staging_id: stagingId } = row
  // Reading, removing the picture and leaving out the entry happen within one change. A picture
  // already gone is no error, so a try that broke off halfway can be repeated.
  await changeStagingFile(row.staging_json_path, stagingId, async (file) => {
    const shots = readStagingScreenshots(file)
    const shot = shots.find(({ id }) => id === shotId)
    const path = shot && pathOf(shot, stagingId)
    // An unknown id ends here, before anything is removed.
    if (!path) return null
    // The entry goes last: should something fail, the next try finds what is left.
    await rm(path, { force: true })
    // Built from the sieved list, so entries that made no sense disappear from the file as well.
    return { ...file, screenshots: shots.filter((other) => other !== shot) }
  })
}

/** One that is missing is left out. `written` are the files that were not there before. */
export async function copyScreenshots(stagingId: StagingId, screenshots: ScreenshotMeta[], offset: Seconds) {
  const kept: StagingScreenshot[] = []
  const written: OwnPath[] = []
  for (const { id, filePath, timestamp, width, height } of screenshots) {
    // The id becomes part of a file name below.
    if (!isSafeId(id)) continue
    // `a.PNG` gives `.png`, and a name without an extension is taken as `.png` too.
    const extension =
      extname(filePath)
        .toLowerCase()
        .replace(/[^.a-z\d]/g, '') || '.png'
    // The name depends only on the recording, the shot and the extension, so a repeated run
    // arrives at the same target and leaves the earlier copy alone.
    const target = getStagingPath(stagingId, `.shot-${id}${extension}`)
    // A copy from before is kept in the result but not in `written`, so undoing this call by that
    // list spares it.
    if (!existingFile(target)) {
      if (!(await copyPicture(filePath, target))) continue
      written.push(target)
    }
    // `timestamp` is in milliseconds and the offset in seconds: 1000 ms with an offset of 2.0004 s
    // gives 3000.4, rounded to 3000, so 3 s.
    const atSec = Math.round(timestamp + offset * SECOND) / SECOND
    kept.push({ id, file: basename(target), atSec, width: width || 0, height: height || 0 })
  }
  return { kept, written }
}

/**
 * Answers false where it could throw, so one bad picture does not stop the copying of the others.
 */
async function copyPicture(filePath: string, target: OwnPath): Promise<boolean> {
  try {
    const source = existingFile(parseOwnPath(filePath, ['recordings']))
    // Thrown inside the try, so a missing source is logged and answered in the same way as a
    // failed copy.
    if (!source) throw new AppError('NOT_FOUND', 'it is not on this computer')
    // Whole or not at all: after a crash, what lies there is taken as it is.
    await writeWholeFile(target, createReadStream(source))
    return true
  } catch (error) {
    log.warn(`the screenshot ${basename(target)} is left out: ${errorMessage(error)}`)
    return false
  }
}

/**
 * An unreadable file counts as no screenshots, so a list is empty and a lookup finds nothing. The
 * deletion does not read through here, or it could take such a file for an empty one.
 */
async function readScreenshots({ staging_json_path, client_staging_id: stagingId }: RecordingHere) {
  try {
    return readStagingScreenshots(await readStagingFile(staging_json_path, stagingId))
  } catch (error) {
    log.warn(`screenshots of ${stagingId} unreadable: ${errorMessage(error)}`)
    return []
  }
}

function isScreenshot(
  entry: unknown,
): entry is Pick<StagingScreenshot, 'id' | 'file' | 'atSec'> & Partial<StagingScreenshot> {
  // Number.isFinite converts nothing, so a time stored as text is refused along with NaN.
  return (
    isRecord(entry) && typeof entry.id === 'string' && typeof entry.file === 'string' && Number.isFinite(entry.atSec)
  )
}

function pathOf({ file }: { file: string }, stagingId: StagingId): OwnPath | null {
  // The slash is looked for before the join, which would resolve a `..` and hide that the name led
  // elsewhere.
  return file.includes('/') ? null : parseStagingPath(join(getOwnFolder('offline-staging'), file), stagingId)
}
