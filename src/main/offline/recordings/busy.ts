import type { StagingId } from '@shared/ids'
import { type IpcFailure, refusal } from '@shared/results'

export type BusyReason = 'transcribe' | 'trim' | 'redo' | 'undo' | 'attach' | 'spelling' | 'delete'

export const RECORDING_BUSY = refusal('BUSY', 'This recording is being changed. Try again in a moment.')

/** The recordings whose lines or media are being rewritten. Two such jobs at once would undo each other's work. */
export class BusyRecordings {
  readonly #claims = new Map<StagingId, { reason: BusyReason }>()

  reasonFor(stagingId: StagingId): BusyReason | null {
    return this.#claims.get(stagingId)?.reason ?? null
  }

  /** Returns the function that ends the claim, or null when the recording is busy. */
  claim(stagingId: StagingId, reason: BusyReason): (() => void) | null {
    if (this.#claims.has(stagingId)) return null
    const claim = { reason }
    this.#claims.set(stagingId, claim)
    return () => {
      if (this.#claims.get(stagingId) === claim) this.#claims.delete(stagingId)
    }
  }

  /** Runs `work` under a claim, or returns the refusal `BUSY`. */
  async whileClaimed<Result>(
    stagingId: StagingId,
    reason: BusyReason,
    work: () => Promise<Result>,
  ): Promise<Result | IpcFailure<'BUSY'>> {
    const release = this.claim(stagingId, reason)
    if (!release) return RECORDING_BUSY
    try {
      return await work()
    } finally {
      release()
    }
  }
}
