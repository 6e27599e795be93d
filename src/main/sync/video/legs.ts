/** Sends the screen videos and screenshots that follow their recordings, one recording at a time. */
import { assertPassGoesOn, assertReachable, CloudPass, type Sender } from '@main/cloud/cloud-pass'
import { pauseBefore } from '@main/database/retry-time'
import type { Db } from '@main/database/statements'
import {
  cancelVideoLeg,
  getVideoLeg,
  listDueVideoLegs,
  listFailedVideoLegs,
  listVideoLegsToWithdraw,
  releaseRestoredVideoLegs,
  resetVideoLeg,
  setPendingVideoMedia,
  updatePendingVideoLeg,
  type VideoLegRow,
} from '@main/database/sync/video-legs'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { StagingId, UserId } from '@shared/ids'
import { type IpcFailure, refusal } from '@shared/results'
import { HOUR, MINUTE, type Milliseconds } from '@shared/time/durations'
import { classifyFailure, failureText } from '../recordings/failures'
import { MayNotLeave, type OwnedRow } from '../recordings/requests'
import { withdrawMedia } from '../recordings/upload-media'
import { transferEvents } from '../transfer-events'
import { discardPrecompressed } from './copies'
import { runVideoLeg, VideoLegRequests } from './leg'
import { LegCoded, LegGone, LegTerminal, LegWait } from './leg-failures'
import type { SyncVideoPrecompressor } from './precompressor'
import { cancelVideoLegs } from './queue-leg'

/**
 * One logger for the whole module, shared by the class and by the withdraw function below it.
 */
const log = createLogger('local-sync-video')

/**
 * Only failures of kind 'retry' count towards this. A row with retry_count 7 that fails once more
 * reaches 8 and becomes 'failed'.
 */
const MAX_RETRY_ATTEMPTS = 8
/**
 * Handed to pauseBefore together with the count from before the current failure, so the first
 * failure asks with 0.
 */
const BACKOFF_MS: readonly Milliseconds[] = [MINUTE, 5 * MINUTE, 15 * MINUTE, HOUR]
const WAIT_MS = MINUTE

type VideoLegAction = 'cancel' | 'retry' | 'upload-original'

type ControlRefusal = IpcFailure<'NOT_FOUND' | 'ALREADY_SENDING' | 'ALREADY_SENT'>

interface Options {
  precompressor: SyncVideoPrecompressor
  /** Between the attempts. */
  backoffMs?: readonly Milliseconds[]
  waitMs?: Milliseconds
}

export class SyncVideoLegs {
  readonly #options: Options
  readonly #pass = new CloudPass('[local-sync-video] the queue', (sender) => this.#sendDue(sender))
  /**
   * Kept in memory only, so failures are told again after a restart. It holds one person: going
   * from one account to another and back also tells them again.
   */
  #toldFor: UserId | null = null

  constructor(options: Options) {
    this.#options = options
  }

  start(): void {
    this.#pass.start()
  }

  /** What is being sent goes on after the next start. */
  stop(): Promise<void> {
    return this.#pass.stop()
  }

  /** Works on the videos that are due. */
  flushOnce(): Promise<void> {
    return this.#pass.runOnce()
  }

  /** The person's buttons. Returns why the action is of no use now. */
  control(db: Db, userId: UserId, stagingId: StagingId, action: VideoLegAction): ControlRefusal | undefined {
    // A missing row and another person's row get the same answer, because undefined never equals
    // userId.
    if (getVideoLeg(db, stagingId)?.user_id !== userId) {
      return refusal('NOT_FOUND', 'No video of this recording is on its way to the cloud')
    }
    if (action === 'cancel') {
      if (!cancelVideoLeg(db, userId, stagingId)) {
        return refusal('ALREADY_SENDING', 'The video is already being sent')
      }
      // A cancel travels as a 'failed' outcome with its own code. The two ids are all the event
      // needs, so no row is read for it.
      reportFailure({ client_staging_id: stagingId, user_id: userId }, 'cancelled')
      emitLocalRecordingsChanged()
      return
    }
    // 'retry' and 'upload-original' both land here and differ only in this flag, which 'retry'
    // passes as false.
    if (!resetVideoLeg(db, userId, stagingId, { uploadOriginal: action === 'upload-original' })) {
      return refusal('ALREADY_SENT', 'The video is in the cloud')
    }
    this.#pass.wake()
    return
  }

  /**
   * Telling old failures and releasing restored rows come before the network check, so both happen
   * offline too. Withdrawals go ahead of new sends, and each video is awaited before the next one
   * starts.
   */
  async #sendDue(sender: Sender): Promise<void> {
    const { db, userId } = sender
    this.#tellFailures(db, userId)
    releaseRestoredVideoLegs(db, userId)
    // These lists only answer whether there is work. Both are read again below, because time
    // passes while the connection is checked and media are withdrawn.
    if ([...listDueVideoLegs(db, userId), ...listVideoLegsToWithdraw(db, userId)].length === 0) return
    await assertReachable()
    for (const leg of listVideoLegsToWithdraw(db, userId)) await withdraw(db, leg)
    for (const { client_staging_id: stagingId } of listDueVideoLegs(db, userId)) {
      // Read again: the one that was listed may be an hour old.
      const leg = getVideoLeg(db, stagingId)
      // A row that has vanished or left 'pending' since it was listed is skipped without a report.
      if (leg?.state === 'pending') await this.#send(sender, leg)
    }
  }

  /** The list of transfers forgets them at a quit, and only there can the person try again. */
  #tellFailures(db: Db, userId: UserId): void {
    if (this.#toldFor === userId) return
    this.#toldFor = userId
    for (const leg of listFailedVideoLegs(db, userId)) {
      // Only this prefix is turned back into a code. A text such as "RETRY_BUDGET_EXHAUSTED after
      // 8 attempts: ..." or a missing text is reported with null.
      reportFailure(leg, leg.error_text?.startsWith('compress_failed: ') ? 'compress_failed' : null)
    }
  }

  async #send({ db, signal }: Sender, leg: VideoLegRow): Promise<void> {
    const { precompressor } = this.#options
    try {
      const requests = new VideoLegRequests(db, leg, signal)
      await runVideoLeg(db, leg, { requests, precompressor })
      // When the row could not be updated, success is neither logged nor announced.
      if (!updatePendingVideoLeg(db, leg, { state: 'done', error_text: null })) return
      log.info(`${leg.client_staging_id}: the cloud has the screen video and the screenshots`)
      transferEvents.emit('video-leg-result', { ...aboutOf(leg), outcome: 'done' })
    } catch (error) {
      // The next start finds the row as it is.
      signal.throwIfAborted()
      log.warn(`${leg.client_staging_id}: the screen video was not sent:`, errorMessage(error))
      // Being forbidden to leave this computer costs no attempt and skips #settle. With the owner
      // signed out the row stays untouched; any other reason withholds the video.
      if (!(error instanceof MayNotLeave)) this.#settle(db, leg, error)
      else if (error.reason !== 'owner_signed_out') await this.#withhold(db, leg)
      if (error instanceof LegGone) await discardPrecompressed(db, leg.client_staging_id)
      // This comes last because a throw here ends #sendDue and skips the remaining videos. By then
      // the outcome of this one is stored.
      await assertPassGoesOn(error, signal)
    }
  }

  async #withhold(db: Db, leg: VideoLegRow): Promise<void> {
    const present = getVideoLeg(db, leg.client_staging_id)
    // Without a row there is nothing to cancel, so the event is all that tells of it. A row in
    // another state than 'pending' keeps that state.
    if (!present) reportFailure(leg, 'withheld')
    else if (present.state === 'pending') cancelVideoLegs(db, leg.user_id, leg.client_staging_id)
    await discardPrecompressed(db, leg.client_staging_id)
    // The freshly read row is passed on, not leg, since the media id may have been stored while
    // the video was being sent.
    if (present?.video_pending_media_id) await withdraw(db, present)
  }

  #settle(db: Db, leg: VideoLegRow, error: unknown): void {
    const kind = kindOf(error)
    const errorText = failureText(error)
    // A wait or a final failure leaves the count as it was.
    const retries = leg.retry_count + (kind === 'retry' ? 1 : 0)
    if (kind === 'final' || retries >= MAX_RETRY_ATTEMPTS) {
      const isSettled = updatePendingVideoLeg(db, leg, {
        state: 'failed',
        retry_count: retries,
        error_text: kind === 'final' ? errorText : `RETRY_BUDGET_EXHAUSTED after ${retries} attempts: ${errorText}`,
      })
      if (isSettled) reportFailure(leg, codeOf(error))
      return
    }
    const { backoffMs = BACKOFF_MS, waitMs = WAIT_MS } = this.#options
    // A wait pauses for a fixed time, one minute by default, however often it happens. Only
    // retries go through the growing list.
    const pauseMs = kind === 'wait' ? waitMs : pauseBefore(leg.retry_count, backoffMs)
    // The state is not among the changes, so the row stays pending and only its next attempt
    // moves.
    const changes = { retry_count: retries, next_attempt_at: Date.now() + pauseMs, error_text: errorText }
    if (!updatePendingVideoLeg(db, leg, changes)) return
    transferEvents.emit('video-leg-result', { ...aboutOf(leg), outcome: 'retry', waiting: kind === 'wait' })
  }
}

/**
 * Failures, cancels and withheld videos share this one event, and code tells them apart. It is
 * null when no named cause is known.
 */
function reportFailure(leg: OwnedRow, code: LegCoded['code'] | 'withheld' | null): void {
  transferEvents.emit('video-leg-result', { ...aboutOf(leg), outcome: 'failed', code })
}

function codeOf(error: unknown) {
  if (error instanceof LegGone) return 'withheld'
  return error instanceof LegCoded ? error.code : null
}

/**
 * The module's own error classes decide before classifyFailure is asked. What is neither final nor
 * transient counts as a wait, so an unclear error does not use up the attempts.
 */
function kindOf(error: unknown): 'final' | 'retry' | 'wait' {
  if (error instanceof LegTerminal || error instanceof LegCoded) return 'final'
  if (error instanceof LegWait) return 'wait'
  const kind = classifyFailure(error)
  if (kind === 'final') return 'final'
  return kind === 'transient' ? 'retry' : 'wait'
}

/** Takes back what has arrived of a video that was cancelled. When that fails, the next run tries again. */
async function withdraw(db: Db, leg: VideoLegRow): Promise<void> {
  try {
    // The id is cleared only after the withdrawal succeeded. A throw skips that step, so the row
    // still names what has to be taken back, and the caught error does not stop the caller's loop.
    await withdrawMedia(leg, leg.video_pending_media_id ?? '')
    setPendingVideoMedia(db, leg, null)
  } catch (error) {
    log.warn(`${leg.client_staging_id}: a part of the cancelled video is still in the cloud:`, errorMessage(error))
  }
}

function aboutOf({ client_staging_id, user_id }: OwnedRow) {
  return { clientStagingId: client_staging_id, userId: user_id }
}
