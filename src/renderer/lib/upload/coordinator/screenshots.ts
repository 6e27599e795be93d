import { desktop } from '@renderer/lib/desktop'
import { errorCode } from '@shared/errors'
import { isNonEmptyText, isRecord, parseJson } from '@shared/json'
import { SECOND, type Seconds } from '@shared/time/durations'
import { type Caller, uploadScreenshotForMedia } from '../requests'

/** Each is held whole in memory. */
const SCREENSHOT_UPLOAD_CONCURRENCY = 3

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

export async function listScreenshotIds(sessionId: string): Promise<string[]> {
  const session = await desktop.recorder.getSession(sessionId)
  const stored = parseJson(session?.screenshots)
  if (!Array.isArray(stored)) return []
  return stored.flatMap((shot) => (isRecord(shot) && isNonEmptyText(shot.id) ? shot.id : []))
}

/** Runs `work` over all items, at most `limit` at once. The results have the order of the items. */
export async function settleWithConcurrency<Item, Result>(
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
