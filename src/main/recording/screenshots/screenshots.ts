/** The pictures that are taken while the screen is recorded. They lie in the folder of the recording. */
import { randomUUID } from 'node:crypto'
import { createReadStream, existsSync } from 'node:fs'
import { copyFile, mkdir, readFile, rm } from 'node:fs/promises'
import { dirname, join, parse } from 'node:path'
import { exportStamp } from '@main/files/export-stamp'
import { OWNER_ONLY_FILE, OWNER_ONLY_FOLDER, writeWholeFile } from '@main/files/whole-file'
import { AppError } from '@shared/errors'
import type {
  NewScreenshot,
  RestoredScreenshot,
  ScreenshotMeta,
  ScreenshotPicture,
} from '@shared/recordings/screen-session'
import { MINUTE, SECOND } from '@shared/time/durations'
import { pngDataUrl } from '../capture/png'
import type { ScreenRecordingManager } from '../screen/manager'
import { parseScreenshots, persistScreenshots } from '../screen/screenshot-list'

/**
 * Keeps no list of its own: each call reads the list from the session's row, and `#change` writes
 * it back. Files and list are changed one after the other, so the order within each method decides
 * what a failure in between leaves behind.
 */
export class Screenshots {
  constructor(private readonly recordings: ScreenRecordingManager) {}

  /**
   * The file is complete before the list names it. If the picture is refused or the write fails,
   * the list stays as it was.
   */
  async save(sessionId: string, picture: NewScreenshot): Promise<ScreenshotMeta> {
    const { folder } = this.recordings.requireSession(sessionId, 'save-screenshot')
    const bytes = requirePng(picture.dataUrl)
    const id = randomUUID()
    const filePath = join(folder, 'screenshots', `${id}.png`)
    // The first picture of a recording creates the folder. With `recursive`, later ones find it
    // there without an error.
    await mkdir(dirname(filePath), { recursive: true, mode: OWNER_ONLY_FOLDER })
    await writeWholeFile(filePath, bytes, { mode: OWNER_ONLY_FILE })
    const { timestamp, width, height, auto } = picture
    // `auto` is left out when it is not set, so a picture taken by hand has no such key in the
    // stored JSON.
    const shot: ScreenshotMeta = { id, filePath, timestamp, width, height, ...(auto && { auto }) }
    // Pictures can arrive out of order: 5000 and then 2000 are stored as 2000, 5000. Those with
    // equal timestamps keep the order in which they were saved.
    this.#change(sessionId, 'save-screenshot', (list) => [...list, shot].sort((a, b) => a.timestamp - b.timestamp))
    return shot
  }

  /**
   * An unknown id is passed over without an error, so deleting twice does no harm. The list is
   * changed first: if a file cannot be removed, at least no entry points to a picture that is half
   * gone.
   */
  async delete(sessionId: string, screenshotId: string): Promise<void> {
    const shot = this.list(sessionId, 'delete-screenshot').find(({ id }) => id === screenshotId)
    if (!shot) return
    this.#change(sessionId, 'delete-screenshot', (list) => list.filter(({ id }) => id !== screenshotId))
    // A cropped picture has two files. `force` accepts one that is already missing.
    for (const path of [shot.filePath, shot.originalFilePath]) if (path) await rm(path, { force: true })
  }

  /** `filePath` is one that the person chose. */
  async saveTo(sessionId: string, screenshotId: string, filePath: string): Promise<void> {
    await copyOut(this.#require(sessionId, screenshotId, 'save-screenshot-to').filePath, filePath)
  }

  /**
   * The cropped picture takes the place of the old one under the same path and id. Only its size
   * and the fields about the original change in the list.
   */
  async crop(sessionId: string, screenshotId: string, picture: { dataUrl: string; width: number; height: number }) {
    const operation = 'update-screenshot-crop'
    const shot = this.#require(sessionId, screenshotId, operation)
    const bytes = requirePng(picture.dataUrl)
    // Must come before the write below, which overwrites the only full picture. On a second crop
    // this is empty, and the spread of `shot` carries the first original on; copying again would
    // keep the half picture as the original.
    const original = shot.originalFilePath ? {} : await keepOriginal(shot)
    await writeWholeFile(shot.filePath, bytes, { mode: OWNER_ONLY_FILE })
    const { width, height } = picture
    this.#replace(sessionId, operation, { ...shot, ...original, width, height })
  }

  async resetCrop(sessionId: string, screenshotId: string): Promise<RestoredScreenshot> {
    const operation = 'reset-screenshot-crop'
    // Taking the three original fields out here leaves `shot` without them, so the entry written
    // below counts as not cropped.
    const { originalFilePath, originalWidth, originalHeight, ...shot } = this.#require(
      sessionId,
      screenshotId,
      operation,
    )
    if (!originalFilePath || !existsSync(originalFilePath)) {
      return { success: false, message: 'No original to restore' }
    }
    // The bytes serve twice: they overwrite the crop, and they go back to the page as a data
    // address.
    const bytes = await readFile(originalFilePath)
    await writeWholeFile(shot.filePath, bytes, { mode: OWNER_ONLY_FILE })
    const size = { width: originalWidth ?? shot.width, height: originalHeight ?? shot.height }
    this.#replace(sessionId, operation, { ...shot, ...size })
    // The original goes last. If a step before it fails, the full picture is still on disk.
    await rm(originalFilePath, { force: true })
    return { success: true, dataUrl: pngDataUrl(bytes), ...size }
  }

  async readForUpload(sessionId: string, screenshotId: string): Promise<ScreenshotPicture> {
    const { filePath, timestamp, width, height } = this.#require(sessionId, screenshotId, 'read-screenshot-for-upload')
    if (!existsSync(filePath)) throw new AppError('NOT_FOUND', `Screenshot file not found: ${filePath}`)
    return { dataUrl: pngDataUrl(await readFile(filePath)), timestamp, width, height }
  }

  list(sessionId: string, operation: string): ScreenshotMeta[] {
    return parseScreenshots(this.recordings.resolveSession(sessionId, operation))
  }

  /**
   * Turns an unknown id into an error, for the calls that cannot go on without the picture.
   */
  #require(sessionId: string, screenshotId: string, operation: string): ScreenshotMeta {
    const shot = this.list(sessionId, operation).find(({ id }) => id === screenshotId)
    if (!shot) throw new AppError('NOT_FOUND', 'Screenshot not found')
    return shot
  }

  /**
   * Replaces in place and never adds: a picture deleted while its crop was being written does not
   * come back into the list.
   */
  #replace(sessionId: string, operation: string, shot: ScreenshotMeta): void {
    this.#change(sessionId, operation, (list) => list.map((each) => (each.id === shot.id ? shot : each)))
  }

  /** The list is read again: another picture may have been saved while a file was written. */
  #change(sessionId: string, operation: string, change: (list: ScreenshotMeta[]) => ScreenshotMeta[]): void {
    // There is no await between reading and writing the row, so no other call can slip in and have
    // its change overwritten.
    const row = this.recordings.resolveSession(sessionId, operation)
    persistScreenshots(row, change(parseScreenshots(row)))
  }
}

/** Returns how many there were. */
export async function exportScreenshots(list: ScreenshotMeta[], folder: string): Promise<number> {
  // Taken once, so the files of one export share the same date and time even if copying takes
  // long.
  const stamp = exportStamp(new Date())
  let count = 0
  for (const { filePath, timestamp } of list) {
    if (!existsSync(filePath)) continue
    // 61,500 ms leaves 1,500 after the whole minute, which gives 01, and the name ends in 1m01s.
    // Minutes are not turned into hours: 3,600,000 ms becomes 60m00s.
    const seconds = String(Math.floor((timestamp % MINUTE) / SECOND)).padStart(2, '0')
    const name = `Quorvel Screenshot - ${stamp.date} - ${stamp.time} - ${Math.floor(timestamp / MINUTE)}m${seconds}s`
    // One after the other on purpose: `freePath` sees a name as taken only once the file before it
    // exists.
    await copyOut(filePath, freePath(folder, name, '.png'))
    count++
  }
  return count
}

/** Two pictures can be of the same second. */
function freePath(folder: string, name: string, extension: string): string {
  // Tries the plain name first and then counts from (2), so files from an earlier export are not
  // overwritten either.
  let path = join(folder, name + extension)
  for (let number = 2; existsSync(path); number++) path = join(folder, `${name} (${number})${extension}`)
  return path
}

/**
 * Streams the picture instead of holding it in memory. The copy is not given the owner-only mode
 * that the files in the recording's folder get.
 */
function copyOut(source: string, target: string): Promise<void> {
  return writeWholeFile(target, createReadStream(source))
}

/**
 * Puts the copy beside the picture as `<id>-original.png` and returns the fields for the caller to
 * merge; the list is not touched here. The width and height are those before the crop.
 */
async function keepOriginal({ filePath, width, height }: ScreenshotMeta): Promise<Partial<ScreenshotMeta>> {
  const { dir, name, ext } = parse(filePath)
  const originalFilePath = join(dir, `${name}-original${ext}`)
  await copyFile(filePath, originalFilePath)
  return { originalFilePath, originalWidth: width, originalHeight: height }
}

/**
 * The type in the address is not relied on: whatever image it claims to be, the bytes must carry
 * the PNG mark. An address of another form is decoded as empty text and fails the same check.
 */
function requirePng(dataUrl: string): Buffer {
  const base64 = /^data:image\/\w+;base64,/.exec(dataUrl)?.[0]
  const bytes = Buffer.from(base64 ? dataUrl.slice(base64.length) : '', 'base64')
  // A failed capture gives an address without a picture.
  if (bytes.toString('latin1', 1, 4) !== 'PNG') throw new AppError('BAD_INPUT', 'The screenshot holds no picture')
  return bytes
}
