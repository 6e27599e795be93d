/** The requests about one recording. Much can change while they run, so each asks first whether it may still go out. */
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { type CloudRequest, requestCloud } from '@main/cloud/client'
import type { Db } from '@main/database/statements'
import { combineStops } from '@main/lifecycle'
import { onLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { isSignedOut, onUserChanged } from '@main/session'
import { AppError } from '@shared/errors'
import type { SyncLevel } from '@shared/recordings/levels'
import type { Milliseconds } from '@shared/time/durations'
import { type LeaveRefusal, whyMayNotLeave } from '../may-leave'

/** The recording was deleted, trashed or made private, or its owner signed out. */
export class MayNotLeave extends AppError {
  constructor(readonly reason: LeaveRefusal) {
    super(
      reason === 'owner_signed_out' ? 'NO_USER' : 'MAY_NOT_LEAVE',
      `The recording may not leave this computer: ${reason}`,
    )
  }
}

export type OwnedRow = Pick<OfflineSyncRow, 'user_id' | 'client_staging_id'>

export class RecordingRequests {
  readonly #db: Db
  readonly #row: OwnedRow
  readonly #stopping: AbortSignal
  readonly #timeoutMs: Milliseconds | undefined

  constructor(db: Db, row: OwnedRow, stopping: AbortSignal, timeoutMs?: Milliseconds) {
    this.#db = db
    this.#row = row
    this.#stopping = stopping
    this.#timeoutMs = timeoutMs
  }

  /** `needs` is the lowest level at which this request may go out. */
  async send(path: `/api/${string}`, request: CloudRequest, needs: SyncLevel = 'text'): Promise<unknown> {
    this.assertMayLeave(needs)
    return this.ask(path, request)
  }

  /** For a request that carries the recording's id alone, and so may go out whatever its level. */
  async ask(path: `/api/${string}`, request: CloudRequest = {}): Promise<unknown> {
    try {
      const signal = request.signal ? AbortSignal.any([request.signal, this.#stopping]) : this.#stopping
      return await requestCloud(path, {
        ...request,
        timeoutMs: this.#timeoutMs ?? request.timeoutMs,
        signal,
        owner: this.#row.user_id,
      })
    } catch (error) {
      throw isSignedOut(error) ? new MayNotLeave('owner_signed_out') : error
    }
  }

  assertMayLeave(needs: SyncLevel): void {
    this.#stopping.throwIfAborted()
    const reason = this.whyNot(this.#db, this.#row, needs)
    if (reason) throw new MayNotLeave(reason)
  }

  protected whyNot(db: Db, row: OwnedRow, needs: SyncLevel): LeaveRefusal | null {
    return whyMayNotLeave(db, { userId: row.user_id, clientStagingId: row.client_staging_id }, needs)
  }

  /** Runs long work, whose signal fires as soon as the recording may not leave at that level any more. */
  async whileMayLeave<Result>(needs: SyncLevel, work: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
    const refused = new AbortController()
    const check = () => {
      try {
        this.assertMayLeave(needs)
      } catch (error) {
        refused.abort(error)
      }
    }
    const unsubscribe = combineStops(onLocalRecordingsChanged(check), onUserChanged(check))
    check()
    const signal = AbortSignal.any([refused.signal, this.#stopping])
    try {
      signal.throwIfAborted()
      return await work(signal)
    } catch (error) {
      // Whatever the interrupted work says, this is why it ended.
      signal.throwIfAborted()
      throw error
    } finally {
      unsubscribe()
    }
  }
}
