import type { StagingId } from '@shared/ids'

/** One table for the process, like the folder that it guards. It holds only the recordings that are being written. */
const lastWork = new Map<StagingId, Promise<unknown>>()

/** Runs `work` once all earlier work on this recording's files has ended. It must not take the lock again. */
export async function withStagingLock<Result>(stagingId: StagingId, work: () => Promise<Result>): Promise<Result> {
  const result = (lastWork.get(stagingId) ?? Promise.resolve()).then(work, work)
  lastWork.set(stagingId, result)
  try {
    return await result
  } finally {
    if (lastWork.get(stagingId) === result) lastWork.delete(stagingId)
  }
}
