/*
 * Works through the queue of screenshots whose text is not known yet, one image at a time, and
 * gives way as soon as a recording starts. Passes are asked for by a timer, by a registration from
 * the cloud, by the end of a recording or by leftover work, and they run through one job loop. A
 * pass scans the local sessions, takes a batch of pending shots, loads each image, hands it to the
 * engine and stores the text or the failure. The queue lives in the database, so a pass that is
 * cut short loses no more than the image in hand.
 */
import type { ScreenshotRegistration } from '@bridge/namespaces/screenshot-text'
import { MAX_SHOTS_PER_RECORDING } from '@bridge/schemas/screenshot-text'
import { getDatabase } from '@main/database/connection'
import {
  adoptSessionText,
  dropShotLink,
  markShotDone,
  markShotFailed,
  markShotGone,
  nextPendingShots,
  type PendingShot,
  upsertCloudShots,
} from '@main/database/local/screenshot-text'
import { recordSystemEvent } from '@main/database/system-events'
import { JobLoop } from '@main/job-loop'
import { getCurrentUserId } from '@main/session'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { HOUR, MINUTE, type Milliseconds, SECOND, toMilliseconds } from '@shared/time/durations'
import { type OcrEngine, OcrUnavailableError } from './engine/engine'
import { type FetchImage, ImageLinkExpiredError, isAllowedImageUrl, loadImage } from './image'
import { scanSessions } from './scan'

interface Needs {
  /** Null where the system has none. */
  engine: OcrEngine | null
  /** True while a recording is live. */
  isBusy(): boolean
  isEnabled(): boolean
  fetchImage: FetchImage
}

const log = createLogger('ScreenshotText')

const EVENT_SOURCE = 'screenshot-text'
const STARTUP_DELAY_MS = 2 * MINUTE
const RESCAN_MS = 10 * MINUTE
/**
 * Waited before a follow-up pass when work is left. The images within one pass follow each other
 * without this wait.
 */
const GAP_BETWEEN_IMAGES_MS = SECOND
/**
 * After this many images the pass ends, and the next one scans the sessions again.
 */
const IMAGES_PER_PASS = 20
/** A pass follows the registration at once, so a link need not last. */
const LINK_LIFETIME_MS = HOUR
const MAX_MESSAGE_LENGTH = 300

/** Reads the text in screenshots, one after the other, while nothing is recorded. */
export class ScreenshotTextService {
  readonly #loop = new JobLoop('[ScreenshotText] reading screenshots', (signal) => this.#readPending(signal))
  #sweep: NodeJS.Timeout | undefined
  /**
   * The answer of the previous poll, kept to notice the moment a recording ends.
   */
  #wasBusy = false
  /**
   * Set when the engine reports that it cannot work here, and not reset, so this service reads
   * nothing more.
   */
  #isUnavailable = false

  constructor(private readonly needs: Needs) {}

  start(): void {
    if (!this.needs.engine) {
      log.info('No OCR in this OS; screenshot text stays off')
      return
    }
    this.kick(STARTUP_DELAY_MS)
    // unref() keeps the timer from holding the process open. The rescan finds sessions that were
    // added or changed without a call to kick().
    this.#sweep = setInterval(() => this.kick(0), RESCAN_MS).unref()
  }

  async stop(): Promise<void> {
    clearInterval(this.#sweep)
    this.needs.engine?.stop()
    await this.#loop.stop()
  }

  engineStatus(): 'ready' | 'unavailable' {
    return this.needs.engine && !this.#isUnavailable && this.needs.isEnabled() ? 'ready' : 'unavailable'
  }

  /** Whether a pass could read something now. */
  hasReadableWork(): boolean {
    const userId = getCurrentUserId()
    // Asks for a single row, since it matters only whether there is one.
    return userId !== null && this.#mayRead() && nextPendingShots(getDatabase(), userId, 1).length > 0
  }

  /** Asks for a pass. */
  kick(delay: Milliseconds = SECOND): void {
    if (this.needs.engine) this.#loop.wake(delay)
  }

  /** Call it whenever a recording may have started or ended: the machine then belongs to the recording. */
  pollBusy(): void {
    const isBusy = this.needs.isBusy()
    if (isBusy) {
      // Cancelled before the engine stops, so that the engine's error meets an aborted signal and
      // is not counted against the image.
      this.#loop.cancelRunning()
      this.needs.engine?.stop()
    } else if (this.#wasBusy) this.kick()
    this.#wasBusy = isBusy
  }

  /** One pass, after the one that is running. */
  drain(): Promise<void> {
    return this.#loop.runNow()
  }

  /** Queues the screenshots of a recording in the cloud. Text that is known on this computer is not read again. */
  registerCloud(
    userId: UserId,
    { transcriptId, mediaIds, shots }: ScreenshotRegistration,
  ): { readable: number; adopted: number } {
    if (!this.needs.engine) return { readable: 0, adopted: 0 }
    const db = getDatabase()
    // A link that is not allowed becomes null. The shot is still stored and listed, but does not
    // count as readable.
    const cloudShots = shots.map(({ id, timestamp, url }) => ({
      id,
      timestampMs: toMilliseconds(timestamp),
      url: url && isAllowedImageUrl(url) ? url : null,
    }))
    const readable = upsertCloudShots(db, userId, transcriptId, cloudShots, {
      isWhole: shots.length < MAX_SHOTS_PER_RECORDING,
      urlExpiresAt: Date.now() + LINK_LIFETIME_MS,
    })
    const adopted = adoptSessionText(db, userId, transcriptId, mediaIds)
    // With 3 readable and 0 adopted a pass is due; with 2 and 2 the known texts cover the shots
    // and none is needed.
    if (readable > adopted) this.kick()
    return { readable, adopted }
  }

  #mayRead(): boolean {
    return this.engineStatus() === 'ready' && !this.needs.isBusy()
  }

  async #readPending(signal: AbortSignal): Promise<void> {
    const userId = getCurrentUserId()
    const { engine } = this.needs
    if (!userId || !engine || !this.#mayRead()) return
    // Comes before the queue is read, so that new screenshots are read in this same pass.
    await scanSessions(getDatabase(), userId)
    for (const shot of nextPendingShots(getDatabase(), userId, IMAGES_PER_PASS)) {
      // Asked again before each image, because during the previous one the user may have changed,
      // a recording may have begun or the engine may have proved unavailable.
      if (signal.aborted || getCurrentUserId() !== userId || !this.#mayRead()) return
      await this.#read(engine, userId, shot, signal)
    }
    if (this.hasReadableWork()) this.kick(GAP_BETWEEN_IMAGES_MS)
  }

  async #read(engine: OcrEngine, userId: UserId, shot: PendingShot, signal: AbortSignal): Promise<void> {
    try {
      const image = await loadImage(shot, (url) => this.needs.fetchImage(url, signal))
      // Comes before the null check, so a cancelled pass changes no row.
      if (signal.aborted) return
      if (!image) return markShotGone(getDatabase(), userId, shot.shot_key)
      const { text, language } = await engine.recognize(image)
      markShotDone(getDatabase(), userId, shot.shot_key, { text: text.trim(), language, engine: engine.kind })
    } catch (error) {
      // Whoever stopped it did so for a recording, which says nothing about the image.
      if (!signal.aborted) this.#reportFailure(engine, userId, shot, error)
    }
  }

  /**
   * Sorts a failure by what it says about the image. An engine that cannot work and an expired
   * link cost the image no attempt; other errors do.
   */
  #reportFailure(engine: OcrEngine, userId: UserId, shot: PendingShot, error: unknown): void {
    const message = errorMessage(error)
    const payload = { engine: engine.kind, message: message.slice(0, MAX_MESSAGE_LENGTH) }
    if (error instanceof OcrUnavailableError) {
      const { reason } = error
      this.#isUnavailable = true
      log.warn(`OCR unavailable (${reason}): ${message}`)
      writeEvent(userId, 'screenshot_text.engine_unavailable', { ...payload, reason })
    } else if (error instanceof ImageLinkExpiredError) {
      dropShotLink(getDatabase(), userId, shot.shot_key)
    } else if (markShotFailed(getDatabase(), userId, shot.shot_key, message)) {
      // Reached when markShotFailed answers that the image is given up, not after each failed
      // attempt.
      writeEvent(userId, 'screenshot_text.read_failed', { ...payload, source: shot.source })
    }
  }
}

/**
 * Called while a failure is being handled, so its own failure is logged and not thrown; otherwise
 * it would end the pass.
 */
function writeEvent(userId: UserId, eventType: string, payload: object): void {
  try {
    recordSystemEvent(getDatabase(), {
      prefix: 'ocr',
      eventType,
      source: EVENT_SOURCE,
      severity: 'warning',
      payload,
      userId,
    })
  } catch (error) {
    log.warn('system_events write failed:', errorMessage(error))
  }
}
