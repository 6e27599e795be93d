import { randomBytes } from 'node:crypto'
import type { ScreenshotRegistration } from '@bridge/namespaces/screenshot-text'
import { MAX_SHOTS_PER_RECORDING } from '@bridge/schemas/screenshot-text'
import { runInBackground } from '@main/background'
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
const GAP_BETWEEN_IMAGES_MS = SECOND
const IMAGES_PER_PASS = 20
/** A pass follows the registration at once, so a link need not last. */
const LINK_LIFETIME_MS = HOUR
const MAX_MESSAGE_LENGTH = 300

/** Reads the text in screenshots, one after the other, while nothing is recorded. */
export class ScreenshotTextService {
  #nextPass: { at: number; timer: NodeJS.Timeout } | null = null
  #sweep: NodeJS.Timeout | undefined
  #lastPass = Promise.resolve()
  /** Of the image that is being read. */
  #reading: AbortController | null = null
  #wasBusy = false
  #isUnavailable = false
  #hasStopped = false

  constructor(private readonly needs: Needs) {}

  start(): void {
    if (!this.needs.engine) {
      log.info('No OCR in this OS; screenshot text stays off')
      return
    }
    this.kick(STARTUP_DELAY_MS)
    this.#sweep = setInterval(() => this.kick(0), RESCAN_MS).unref()
  }

  async stop(): Promise<void> {
    this.#hasStopped = true
    clearInterval(this.#sweep)
    clearTimeout(this.#nextPass?.timer)
    this.#stopReading()
    await this.#lastPass
  }

  engineStatus(): 'ready' | 'unavailable' {
    return this.needs.engine && !this.#isUnavailable && this.needs.isEnabled() ? 'ready' : 'unavailable'
  }

  /** Whether a pass could read something now. */
  hasReadableWork(): boolean {
    const userId = getCurrentUserId()
    return userId !== null && this.#mayRead() && nextPendingShots(getDatabase(), userId, 1).length > 0
  }

  /** Asks for a pass. Of several requests the earliest counts. */
  kick(delay: Milliseconds = SECOND): void {
    const at = Date.now() + delay
    if (this.#hasStopped || !this.needs.engine || (this.#nextPass && this.#nextPass.at <= at)) return
    clearTimeout(this.#nextPass?.timer)
    const timer = setTimeout(() => {
      this.#nextPass = null
      runInBackground('[ScreenshotText] reading screenshots', async () => {
        await this.drain()
        if (this.hasReadableWork()) this.kick(GAP_BETWEEN_IMAGES_MS)
      })
    }, delay)
    this.#nextPass = { at, timer: timer.unref() }
  }

  /** Call it whenever a recording may have started or ended: the machine then belongs to the recording. */
  pollBusy(): void {
    const isBusy = this.needs.isBusy()
    if (isBusy) this.#stopReading()
    else if (this.#wasBusy) this.kick()
    this.#wasBusy = isBusy
  }

  /** One pass, after the one that is running. */
  drain(): Promise<void> {
    const pass = this.#lastPass.then(() => this.#readPending())
    this.#lastPass = pass.catch(() => {})
    return pass
  }

  /** Queues the screenshots of a recording in the cloud. Text that is known on this computer is not read again. */
  registerCloud(
    userId: UserId,
    { transcriptId, mediaIds, shots }: ScreenshotRegistration,
  ): { readable: number; adopted: number } {
    if (!this.needs.engine) return { readable: 0, adopted: 0 }
    const db = getDatabase()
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
    if (readable > adopted) this.kick()
    return { readable, adopted }
  }

  #mayRead(): boolean {
    return !this.#hasStopped && this.engineStatus() === 'ready' && !this.needs.isBusy()
  }

  #stopReading(): void {
    this.#reading?.abort()
    this.needs.engine?.stop()
  }

  async #readPending(): Promise<void> {
    const userId = getCurrentUserId()
    const { engine } = this.needs
    if (!userId || !engine || !this.#mayRead()) return
    await scanSessions(getDatabase(), userId)
    for (const shot of nextPendingShots(getDatabase(), userId, IMAGES_PER_PASS)) {
      if (getCurrentUserId() !== userId || !this.#mayRead()) return
      await this.#read(engine, userId, shot)
    }
  }

  async #read(engine: OcrEngine, userId: UserId, shot: PendingShot): Promise<void> {
    const reading = new AbortController()
    this.#reading = reading
    try {
      const image = await loadImage(shot, (url) => this.needs.fetchImage(url, reading.signal))
      if (reading.signal.aborted) return
      if (!image) return markShotGone(getDatabase(), userId, shot.shot_key)
      const { text, language } = await engine.recognize(image)
      markShotDone(getDatabase(), userId, shot.shot_key, { text: text.trim(), language, engine: engine.kind })
    } catch (error) {
      // Whoever stopped it did so for a recording, which says nothing about the image.
      if (!reading.signal.aborted) this.#reportFailure(engine, userId, shot, error)
    } finally {
      this.#reading = null
    }
  }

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
      writeEvent(userId, 'screenshot_text.read_failed', { ...payload, source: shot.source })
    }
  }
}

function writeEvent(userId: UserId, eventType: string, payload: object): void {
  const id = `ocr-${Date.now().toString(36)}-${randomBytes(4).toString('hex')}`
  try {
    recordSystemEvent(getDatabase(), { id, eventType, source: EVENT_SOURCE, severity: 'warning', payload, userId })
  } catch (error) {
    log.warn('system_events write failed:', errorMessage(error))
  }
}
