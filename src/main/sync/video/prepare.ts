/*
 * Decides which file of a screen video is uploaded. It first waits for a copy that the
 * precompressor is making of the same recording, then looks for a valid finished copy, and makes
 * one itself if there is none. The original is sent when the leg asks for it or when the copy
 * saves nothing. Expected failures come back as a result with a reason, while an abort by the
 * caller's signal is thrown.
 */
import { stat } from 'node:fs/promises'
import type { Db } from '@main/database/statements'
import { enqueuePrecompress, getPrecompress } from '@main/database/sync/video-copies'
import type { VideoLegRow } from '@main/database/sync/video-legs'
import { errorMessage } from '@shared/errors'
import { findValidPrecompressed, makeCopy, RecordingBegan } from './copies'
import { getSyncVideoQuality, type SyncVideoPrecompressor, type WaitOptions } from './precompressor'

type PreparedVideo =
  | { ok: true; filePath: string; compressed: boolean }
  | {
      /**
       * Comes back as a value, so the caller can choose by `reason` what happens to the upload.
       */
      ok: false
      /** `paused` passes by itself, `aborted` is the person's wish. */
      reason: 'paused' | 'aborted' | 'failed'
      error: string
    }

/** Finds the file to send of a screen video: its smaller copy, which is made now unless it is ready. */
export async function prepareVideo(
  db: Db,
  leg: VideoLegRow,
  videoPath: string,
  { precompressor, ...options }: WaitOptions & { precompressor: SyncVideoPrecompressor },
): Promise<PreparedVideo> {
  const original: PreparedVideo = { ok: true, filePath: videoPath, compressed: false }
  if (leg.upload_original) return original
  const { client_staging_id: stagingId, user_id: userId } = leg
  const hasWaited = await precompressor.waitFor(stagingId, options)
  // Counts only after a wait. An older cancelled row does not stop this upload, which then makes
  // its own copy.
  if (hasWaited && getPrecompress(db, stagingId)?.state === 'cancelled') {
    return { ok: false, reason: 'aborted', error: 'cancelled on this computer' }
  }
  const quality = getSyncVideoQuality(db)
  try {
    // `claimCopy` runs only if no valid copy was found.
    const copy =
      (await findValidPrecompressed(db, stagingId, { quality, videoPath })) ??
      (await makeCopy(db, claimCopy(), quality, options))
    // A copy of equal size is not worth sending: 80 MB against 80 MB gives the original.
    const isSmaller = copy.bytes < (await stat(videoPath)).size
    return isSmaller ? { ok: true, filePath: copy.path, compressed: true } : original
  } catch (error) {
    // An abort often surfaces as some other error of the copying, so the signal is asked before
    // the error is sorted.
    options.signal.throwIfAborted()
    const reason = error instanceof RecordingBegan ? 'paused' : 'failed'
    return { ok: false, reason, error: errorMessage(error) }
  }

  function claimCopy() {
    enqueuePrecompress(db, { clientStagingId: stagingId, userId, videoPath, state: 'running' })
    const job = getPrecompress(db, stagingId)
    // Thrown inside the `try` above, so it ends as the reason 'failed'.
    if (!job) throw new Error('The recording was deleted')
    return job
  }
}
