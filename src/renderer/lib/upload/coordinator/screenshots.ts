import { desktop } from '@renderer/lib/desktop'
import { statusOf } from '@renderer/lib/errors/friendly'
import { type CloudScreenshot, screenshotKeyOf } from '@shared/cloud/transcripts'
import { errorCode } from '@shared/errors'
import { isNonEmptyText, isRecord, parseJson } from '@shared/json'
import { SECOND, type Seconds } from '@shared/time/durations'
import { type Caller, deleteScreenshot, listScreenshotsOfMedia, uploadScreenshotForMedia } from '../requests'

/** Each is held whole in memory. */
const SCREENSHOT_UPLOAD_CONCURRENCY = 3

/** One on this computer, as the cloud is to show it. */
type OwnScreenshot = Pick<CloudScreenshot, 'id' | 'timestamp' | 'width' | 'height'>

interface ScreenshotsToPost {
  sessionId: string
  mediaId: string
  ids: readonly string[]
  /** Of the video within its meeting. */
  startsAtSec?: Seconds
  /** Called for each that needs no further attempt. */
  onPosted(id: string): Promise<void>
}

/** Rejects when one could not be posted, after all the others had their turn. */
export async function postScreenshots(
  { sessionId, mediaId, ids, startsAtSec = 0, onPosted }: ScreenshotsToPost,
  caller: Caller,
) {
  const results = await settleWithConcurrency(ids, SCREENSHOT_UPLOAD_CONCURRENCY, async (id) => {
    caller.signal?.throwIfAborted()
    const picture = await readPicture(sessionId, id)
    if (picture) {
      const { dataUrl: imageData, timestamp, width, height } = picture
      const shot = { imageData, timestamp: startsAtSec + timestamp / SECOND, width, height, idempotencyKey: id }
      await uploadScreenshotForMedia(mediaId, shot, caller)
    }
    await onPosted(id)
  })
  const failed = results.find((result) => result.status === 'rejected')
  if (failed) throw failed.reason
}

/** Null without a list, or once the files were let go. `startsAtSec`: of the video within its meeting. */
export async function listOwnScreenshots(sessionId: string, startsAtSec: Seconds = 0): Promise<OwnScreenshot[] | null> {
  const session = await desktop.recorder.getSession(sessionId)
  const stored = parseJson(session?.screenshots)
  if (!Array.isArray(stored) || session?.files_released_at) return null
  return stored
    .filter((shot) => isRecord(shot) && isNonEmptyText(shot.id))
    .map(({ id, timestamp, width, height }) => ({ id, timestamp: startsAtSec + timestamp / SECOND, width, height }))
}

/**
 * Deletes what the cloud still shows of screenshots that were cropped, deleted or cut off here since they were posted.
 * All others of the recording stay. `forget` gets the id of each first, so that a cropped one is posted again.
 */
export async function withdrawOutdatedScreenshots(
  { mediaId, own, posted }: { mediaId: string; own: readonly OwnScreenshot[]; posted: readonly string[] },
  forget: (id: string) => Promise<void>,
  caller: Caller,
): Promise<void> {
  for (const { id, idempotencyKey, ...shown } of await listScreenshotsOfMedia(mediaId, caller)) {
    const present = own.find((shot) => shot.id === idempotencyKey)
    const isOutdated = present
      ? screenshotKeyOf(present) !== screenshotKeyOf(shown)
      : posted.includes(idempotencyKey ?? '')
    if (!isOutdated) continue
    if (present) await forget(present.id)
    await deleteScreenshot(id, caller).catch((error: unknown) => {
      if (statusOf(error) !== 404) throw error
    })
  }
}

/** Runs `work` over all items, at most `limit` at once. The results have the order of the items. */
async function settleWithConcurrency<Item, Result>(
  items: readonly Item[],
  limit: number,
  work: (item: Item) => Promise<Result>,
): Promise<PromiseSettledResult<Result>[]> {
  const results: PromiseSettledResult<Result>[] = []
  const waiting = [...items.entries()].values()
  async function workThrough() {
    for (const [index, item] of waiting) {
      const [settled] = await Promise.allSettled([(async () => work(item))()])
      results[index] = settled
    }
  }
  await Promise.all(Array.from({ length: Math.max(1, Math.min(limit, items.length)) }, workThrough))
  return results
}

/** Null when its file is gone: waiting would not bring it back, and the recording must not wait with it. */
async function readPicture(sessionId: string, id: string) {
  try {
    return await desktop.recorder.readScreenshotForUpload(sessionId, id)
  } catch (error) {
    if (errorCode(error) !== 'NOT_FOUND') throw error
    console.warn(`[UploadCoordinator] Screenshot ${id} is gone and is left out:`, error)
    return null
  }
}
