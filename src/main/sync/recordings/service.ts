/**
 * Takes recordings to the cloud, one at a time and at the level that the person chose. The rows are the only state: after
 * a crash the next run goes on from them, and the cloud knows a recording again by its staging id.
 */
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { isCloudReachable, pingHealth } from '@main/cloud/reachability'
import { getDatabase, isDatabaseClosed, isDatabaseUnavailable } from '@main/database/connection'
import { hasOpenWork } from '@main/database/local/open-work'
import type { Db } from '@main/database/statements'
import {
  deleteSyncRow,
  getSyncRow,
  getSyncRowByStagingId,
  isCloudBound,
  isTrashedSyncRow,
  listArrived,
  listKeptWithTraces,
  listMediaUploadPending,
  listPending,
  listTrashedWithTraces,
} from '@main/database/sync/pending-sync'
import { adoptSyncScope } from '@main/database/sync/pending-sync-levels'
import * as states from '@main/database/sync/pending-sync-states'
import type { Service } from '@main/lifecycle'
import type { BusyRecordings } from '@main/offline/recordings/busy'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { getCurrentAccessToken, getCurrentUserId, requireUserId } from '@main/session'
import { createLogger } from '@node/log'
import { errorCode, errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import type { StagingId, UserId } from '@shared/ids'
import { normalizeSyncLevel } from '@shared/recordings/levels'
import { delay } from '@shared/time/delay'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { onSyncDue } from '../schedule'
import { classifyFailure, failureText, statusOf } from './failures'
import { finishRecording, storeArrival } from './finish-recording'
import { findCloudCopy, trashCloudCopy, withdrawSound } from './leftovers'
import { followLevel } from './level-in-cloud'
import {
  reconcileNewDatabase,
  redriveValidationErrorsOnce,
  sweepNetworkFailedSyncRows,
  sweepStuckUploadingRows,
} from './reconciler'
import { MayNotLeave, RecordingRequests } from './requests'
import { type SentRecording, sendRecording, sendSound } from './send-recording'
import { type SyncNowOptions, syncNow } from './sync-now'

const log = createLogger('OfflineSyncService')

const MAX_RETRY_ATTEMPTS = 5
const BACKOFF_MS: readonly Milliseconds[] = [2 * SECOND, 5 * SECOND, 15 * SECOND, 30 * SECOND]

interface About {
  id: string
  clientStagingId: StagingId
}

interface Failure extends About {
  error: string
  code: string | undefined
  /** Of the answer, if there was one. */
  status: number | undefined
}

export interface RequestedSync {
  clientStagingId: StagingId
  userId: UserId
  /** As the person knows it. */
  name: string | null
  /** One of many that were asked for together, and are followed together. */
  isOfRun?: boolean
}

export interface SyncEvents {
  /** The person has asked for it, and follows it from now on. */
  requested: [recording: RequestedSync]
  /** By the person, before anything was sent. */
  'sync-stopped': [recording: { clientStagingId: StagingId; userId: UserId }]
  progress: [step: About & { phase: 'uploading' | 'retrying' | 'media-pending'; attempt?: number }]
  'media-progress': [progress: { clientStagingId: StagingId; userId: UserId; sentBytes: number; totalBytes: number }]
  /** `terminal` when the recording is not tried again by itself. */
  error: [failure: Failure & { terminal: boolean }]
  complete: [sent: About & { serverTranscriptId: string; serverMediaId: string | null; mediaPending: boolean }]
}

interface Needs {
  recordings: { busy: BusyRecordings }
  backoffMs?: readonly Milliseconds[]
  /** Over each whole answer. */
  timeoutMs?: Milliseconds
}

/** Whether the other recordings have their turn too. */
type Next = 'next' | 'stop'

type Mode = 'upload' | 'redrive'

export class OfflineSyncService extends Emitter<SyncEvents> implements Service {
  readonly #busy: BusyRecordings
  readonly #backoffMs: readonly Milliseconds[]
  readonly #timeoutMs: Milliseconds | undefined
  readonly #stopping = new AbortController()
  #drain: Promise<void> | null = null
  /** A token that the service has refused. Nothing is sent until there is another one. */
  #refusedToken: string | null = null
  /** How often what belongs to a recording in the cloud could not be sent. */
  readonly #unfinished = new Map<string, number>()
  /** They go before the others that wait. */
  readonly #requested = new Set<StagingId>()
  readonly #startedAt = Date.now()
  #sweptFor: UserId | null = null

  constructor({ recordings, backoffMs = BACKOFF_MS, timeoutMs }: Needs) {
    super()
    this.#timeoutMs = timeoutMs
    this.#busy = recordings.busy
    this.#backoffMs = backoffMs
  }

  afterStartUp(): void {
    const unsubscribe = onSyncDue('[OfflineSyncService] the drain', () => this.flushOnce())
    this.#stopping.signal.addEventListener('abort', unsubscribe)
  }

  /** The recording that is being sent goes back among the waiting ones. */
  async stop(): Promise<void> {
    this.#stopping.abort(new Error('The application is quitting'))
    await this.#drain
  }

  /** Sends what waits. While a drain runs, its end is awaited. Never rejects for a recording's failure. */
  flushOnce(): Promise<void> {
    this.#drain ??= this.#runDrain()
    return this.#drain
  }

  /** Sends a recording that is bound for the cloud before the others that wait, also while a drain runs. */
  sendFirst(recording: RequestedSync): Promise<void> {
    this.#requested.add(recording.clientStagingId)
    this.emit('requested', recording)
    emitLocalRecordingsChanged()
    return this.flushOnce()
  }

  /** Sends the signed-in user's recording now. Returns when it has arrived, has failed, or takes long. */
  syncNow(stagingId: StagingId, options?: SyncNowOptions): ReturnType<typeof syncNow> {
    return syncNow(this, getDatabase(), requireUserId(), stagingId, options)
  }

  async #runDrain(): Promise<void> {
    try {
      while ((await this.#flush()) === 'next' && this.#requested.size > 0);
    } finally {
      // In the same step as the last look at the requests, so that none comes too late for both.
      this.#drain = null
    }
  }

  async #flush(): Promise<Next> {
    if (this.#stopping.signal.aborted || isDatabaseClosed() || isDatabaseUnavailable()) return 'stop'
    const userId = getCurrentUserId()
    const token = getCurrentAccessToken()
    if (!userId || !token || token === this.#refusedToken) return 'stop'
    const db = getDatabase()
    sweepStuckUploadingRows(db, userId, { processStartedAt: this.#startedAt })
    if (this.#sweptFor !== userId) {
      sweepNetworkFailedSyncRows(db, userId)
      redriveValidationErrorsOnce(db, userId)
      await reconcileNewDatabase(db, userId)
      this.#sweptFor = userId
    }

    const work: [rows: OfflineSyncRow[], run: (db: Db, id: string) => Promise<Next>][] = [
      [listPending(db, userId).filter(isCloudBound), (db, id) => this.#upload(db, id)],
      [listMediaUploadPending(db, userId), (db, id) => this.#redrive(db, id)],
      [listKeptWithTraces(db, userId), (db, id) => this.#lookForCopy(db, id)],
      [listArrived(db, userId), (db, id) => this.#finish(db, id)],
      [listTrashedWithTraces(db, userId), (db, id) => this.#trashCopy(db, id)],
    ]
    if (this.#requested.size === 0 && work.every(([rows]) => rows.length === 0)) return 'next'
    if (!isCloudReachable() && !(await pingHealth())) return 'stop'
    for (const [rows, run] of work) {
      for (const { id } of rows) {
        if ((await this.#sendRequested(db, userId)) === 'stop' || (await run(db, id)) === 'stop') return 'stop'
      }
    }
    return this.#sendRequested(db, userId)
  }

  /** One at a time: a long run of them lets the others through. */
  async #sendRequested(db: Db, userId: UserId): Promise<Next> {
    const [stagingId] = this.#requested
    if (!stagingId) return 'next'
    this.#requested.delete(stagingId)
    const row = getSyncRowByStagingId(db, userId, stagingId)
    if (!row) return 'next'
    return row.state === 'synced' ? this.#redrive(db, row.id) : this.#upload(db, row.id)
  }

  /** The row is read again before each attempt: the one that was listed may be an hour old. */
  async #upload(db: Db, id: string): Promise<Next> {
    for (;;) {
      const row = getSyncRow(db, id)
      if (row?.state !== 'pending' || isTrashedSyncRow(row) || !isCloudBound(row)) return 'next'
      if (hasOpenWork(db, row.user_id, row.client_staging_id)) return 'next'
      const outcome = await this.#whileClaimed(db, row, (requests) => this.#attemptUpload(db, row, requests))
      if (outcome !== 'retry') return outcome
      const retries = row.retry_count
      await delay(this.#backoffMs[retries] ?? this.#backoffMs.at(-1) ?? 0, this.#stopping.signal)
      if (this.#stopping.signal.aborted) return 'stop'
    }
  }

  async #attemptUpload(db: Db, row: OfflineSyncRow, requests: RecordingRequests): Promise<Next | 'retry'> {
    if (!states.markUploading(db, row.id)) return 'next'
    emitLocalRecordingsChanged()
    this.emit('progress', { ...aboutOf(row), phase: 'uploading' })
    try {
      const { sent, soundProblem } = await sendRecording(db, row, requests, this.#onMediaProgress(row))
      if (soundProblem) this.#reportOwedSound(row, soundProblem)
      return await this.#arrive(db, row, requests, sent, Boolean(soundProblem))
    } catch (error) {
      return this.#afterFailure(db, row, 'upload', error)
    }
  }

  /** Sends the sound of a recording whose words are in the cloud already. */
  async #redrive(db: Db, id: string): Promise<Next> {
    const listed = getSyncRow(db, id)
    if (listed?.state !== 'synced' || !listed.media_upload_pending) return 'next'
    const outcome = await this.#whileClaimed(db, listed, async (requests) => {
      let row = listed
      const followCloud = async () => {
        await followLevel(db, row, requests)
        row = getSyncRow(db, id) ?? row
      }
      try {
        await followCloud()
        const { mediaId, problem } = await sendSound(db, row, requests, this.#onMediaProgress(row))
        if (problem) throw problem
        if (!mediaId) {
          states.clearMediaUploadPending(db, id)
          const serverTranscriptId = row.server_transcript_id ?? ''
          this.emit('complete', { ...aboutOf(row), serverTranscriptId, serverMediaId: null, mediaPending: false })
          return 'next'
        }
        // The upload may have taken an hour.
        await followCloud()
        const { sent } = await sendRecording(db, row, requests, () => {})
        return await this.#arrive(db, row, requests, sent, false)
      } catch (error) {
        return this.#afterFailure(db, row, 'redrive', error)
      }
    })
    return outcome === 'stop' ? 'stop' : 'next'
  }

  async #arrive(
    db: Db,
    row: OfflineSyncRow,
    requests: RecordingRequests,
    sent: SentRecording,
    isSoundOwed: boolean,
  ): Promise<Next> {
    storeArrival(db, row, sent, isSoundOwed)
    log.info(`${row.client_staging_id} is in the cloud as ${sent.transcriptId}`)
    const next = await this.#finishClaimed(db, row, requests)
    this.emit('complete', {
      ...aboutOf(row),
      serverTranscriptId: sent.transcriptId,
      serverMediaId: sent.mediaId || null,
      mediaPending: isSoundOwed,
    })
    return next
  }

  /** Goes on with a recording that is in the cloud, but not all of what belongs to it. */
  async #finish(db: Db, id: string): Promise<Next> {
    const row = getSyncRow(db, id)
    if (row?.state !== 'synced') return 'next'
    const outcome = await this.#whileClaimed(db, row, async (requests) => {
      try {
        await followLevel(db, row, requests)
      } catch (error) {
        return this.#nextAfter(error)
      }
      return this.#finishClaimed(db, row, requests)
    })
    return outcome === 'stop' ? 'stop' : 'next'
  }

  async #trashCopy(db: Db, id: string): Promise<Next> {
    const row = getSyncRow(db, id)
    if (!row || !isTrashedSyncRow(row)) return 'next'
    return this.#whileClaimed(db, row, async (requests): Promise<Next> => {
      try {
        await trashCloudCopy(db, row, requests)
        return 'next'
      } catch (error) {
        return this.#nextAfter(error)
      }
    })
  }

  /** The answer to an upload may have been lost before the person made the recording private. */
  async #lookForCopy(db: Db, id: string): Promise<Next> {
    const row = getSyncRow(db, id)
    if (!row || isCloudBound(row)) return 'next'
    return this.#whileClaimed(db, row, async (requests): Promise<Next> => {
      const isFromLostDatabase = row.error_text === states.RESTORED
      try {
        await withdrawSound(db, row, requests)
        const copy = await findCloudCopy(row, requests)
        // The person may have brought it back from the Trash here, and then it is nowhere else.
        if (!copy || (copy.deletedAt && !isFromLostDatabase)) {
          states.clearTraces(db, id)
          return 'next'
        }
        if (isFromLostDatabase) {
          adoptSyncScope(db, row.user_id, row.client_staging_id, normalizeSyncLevel(copy.syncScope))
        }
        storeArrival(db, row, copy, false)
        if (!isFromLostDatabase) return await this.#finishClaimed(db, row, requests)
        // The cloud has had all of it.
        deleteSyncRow(db, id)
        emitLocalRecordingsChanged()
        return 'next'
      } catch (error) {
        return this.#nextAfter(error)
      }
    })
  }

  async #finishClaimed(db: Db, row: OfflineSyncRow, requests: RecordingRequests): Promise<Next> {
    const tries = (this.#unfinished.get(row.id) ?? 0) + 1
    try {
      const isLastTry = tries >= MAX_RETRY_ATTEMPTS
      const isFinished = await finishRecording(db, row.id, requests, { isLastTry })
      if (isFinished) this.#unfinished.delete(row.id)
      else this.#unfinished.set(row.id, tries)
      return 'next'
    } catch (error) {
      log.warn(`${row.client_staging_id} is in the cloud, but not all that belongs to it:`, errorMessage(error))
      return this.#nextAfter(error)
    } finally {
      emitLocalRecordingsChanged()
    }
  }

  /** Work that changes the recording has it to itself, and so has its upload. */
  async #whileClaimed<Outcome>(
    db: Db,
    row: OfflineSyncRow,
    work: (requests: RecordingRequests) => Promise<Outcome>,
  ): Promise<Outcome | Next> {
    const deleting = new AbortController()
    const giveWay = () => deleting.abort(new MayNotLeave('deleted'))
    const release = this.#busy.claim(row.client_staging_id, 'sync', giveWay)
    if (!release) return 'next'
    try {
      const stopping = AbortSignal.any([this.#stopping.signal, deleting.signal])
      return await work(new RecordingRequests(db, row, stopping, this.#timeoutMs))
    } finally {
      release()
    }
  }

  /** Puts the row where the failure leaves it. Only a failure that says something about the recording is counted. */
  async #afterFailure(db: Db, row: OfflineSyncRow, mode: Mode, error: unknown): Promise<Next | 'retry'> {
    // The next start finds the row as it is.
    if (isDatabaseClosed()) return 'stop'
    const kind = this.#stopping.signal.aborted ? 'withheld' : classifyFailure(error)
    const text = failureText(error)
    const about = { ...aboutOf(row), error: text, code: errorCode(error), status: statusOf(error) }
    try {
      switch (kind) {
        case 'withheld':
        case 'signed-out':
          states.releaseUploadingRow(db, row.id, kind === 'withheld' ? 'INTERRUPTED' : null)
          return this.#nextAfter(error)
        case 'unreachable':
          if (mode === 'upload') states.markNetworkUnreachableRetry(db, row.id, errorMessage(error))
          else states.markNetworkUnreachableRedrive(db, row.id, errorMessage(error))
          this.emit('error', { ...about, code: 'NETWORK_UNREACHABLE', terminal: false })
          return this.#nextAfter(error)
        case 'final':
          states.markFailed(db, row.id, text)
          this.emit('error', { ...about, terminal: true })
          return 'next'
        case 'transient':
          return this.#handleTransientFailure(db, row, mode, about)
      }
    } finally {
      log.warn(`${row.client_staging_id} was not sent (${kind}): ${text}`)
      emitLocalRecordingsChanged()
    }
  }

  #handleTransientFailure(db: Db, row: OfflineSyncRow, mode: Mode, failure: Failure) {
    const attempt = row.retry_count + 1
    if (attempt >= MAX_RETRY_ATTEMPTS) {
      const error = `RETRY_BUDGET_EXHAUSTED after ${MAX_RETRY_ATTEMPTS} attempts: ${failure.error}`
      states.markFailed(db, row.id, error)
      this.emit('error', { ...failure, error, code: 'RETRY_BUDGET_EXHAUSTED', terminal: true })
      return 'next' as const
    }
    if (mode === 'upload') states.markPendingRetry(db, row.id, failure.error)
    else states.markRedriveRetry(db, row.id, failure.error)
    this.emit('progress', { ...aboutOf(row), phase: mode === 'upload' ? 'retrying' : 'media-pending', attempt })
    return mode === 'upload' ? ('retry' as const) : ('next' as const)
  }

  async #nextAfter(error: unknown): Promise<Next> {
    if (this.#stopping.signal.aborted) return 'stop'
    if (error instanceof MayNotLeave) return error.reason === 'owner_signed_out' ? 'stop' : 'next'
    const kind = classifyFailure(error)
    if (kind === 'signed-out') this.#refusedToken = getCurrentAccessToken()
    if (kind === 'unreachable') return (await pingHealth()) ? 'next' : 'stop'
    return kind === 'signed-out' ? 'stop' : 'next'
  }

  #reportOwedSound(row: OfflineSyncRow, problem: unknown): void {
    const error = `media upload failed (transcript will still sync): ${errorMessage(problem)}`
    log.warn(`${row.client_staging_id}: ${error}`)
    this.emit('error', {
      ...aboutOf(row),
      error,
      code: errorCode(problem),
      status: statusOf(problem),
      terminal: false,
    })
  }

  #onMediaProgress({ client_staging_id: clientStagingId, user_id: userId }: OfflineSyncRow) {
    return (sentBytes: number, totalBytes: number) =>
      this.emit('media-progress', { clientStagingId, userId, sentBytes, totalBytes })
  }
}

function aboutOf({ id, client_staging_id: clientStagingId }: OfflineSyncRow): About {
  return { id, clientStagingId }
}
