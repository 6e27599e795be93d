import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import type { StagingId } from '@shared/ids'
import { type IpcFailure, refusal } from '@shared/results'

type BusyReason = 'transcribe' | 'trim' | 'redo' | 'undo' | 'attach' | 'spelling' | 'sync' | 'delete'

export const RECORDING_BUSY = refusal('BUSY', FAILURE_SENTENCES.recordingBusy)

interface Claim {
  reason: BusyReason
  /** Ends the work early. */
  giveWay: (() => void) | undefined
  ended: Promise<void>
}

/** The recordings whose lines or media are being rewritten. Two such jobs at once would undo each other's work. */
export class BusyRecordings {
  readonly #claims = new Map<StagingId, Claim>()
  /** Whether the person has asked for it to be sent to the cloud, and it has not arrived yet. */
  isSyncAwaited: (stagingId: StagingId) => boolean = () => false

  reasonFor(stagingId: StagingId): BusyReason | null {
    return this.#claims.get(stagingId)?.reason ?? null
  }

  /**
   * Returns the function that ends the claim, or null when the recording is busy. Long work that is of no use without the
   * recording can `giveWay` to its deletion.
   */
  claim(stagingId: StagingId, reason: BusyReason, giveWay?: () => void): (() => void) | null {
    if (this.#claims.has(stagingId)) return null
    let end = () => {}
    const ended = new Promise<void>((resolve) => {
      end = resolve
    })
    const claim = { reason, giveWay, ended }
    this.#claims.set(stagingId, claim)
    return () => {
      if (this.#claims.get(stagingId) === claim) this.#claims.delete(stagingId)
      end()
    }
  }

  /** Runs `work` under a claim, or returns the refusal `BUSY`. */
  async whileClaimed<Result>(
    stagingId: StagingId,
    reason: BusyReason,
    work: () => Promise<Result>,
  ): Promise<Result | IpcFailure<'BUSY'>> {
    const present = this.#claims.get(stagingId)
    if (reason === 'delete' && present?.giveWay) {
      present.giveWay()
      await present.ended
    }
    // Whoever corrects one word after another need not wait for the last one.
    while (reason === 'spelling' && this.reasonFor(stagingId) === reason) await this.#claims.get(stagingId)?.ended
    const release = this.claim(stagingId, reason)
    if (!release) return RECORDING_BUSY
    try {
      return await work()
    } finally {
      release()
    }
  }
}
