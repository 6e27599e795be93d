import { endFileUpload, findMedia, setMediaStatus } from '@cloud/areas/media/media'
import { getTranscript, setStatusIfUnfinished } from '@cloud/areas/transcripts/transcripts'
import { beginRetranscription, endRetranscription } from '@cloud/areas/transcripts/versions'
import { SerialWork } from '@cloud/store/serial-work'
import type { Store } from '@cloud/store/store'
import { errorMessage, isDiskFull } from '@shared/errors'
import { Emitter } from '@shared/events'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { MINUTE } from '@shared/time/durations'
import {
  deleteJob,
  getOldestJob,
  hasJob,
  hasUnheardWords,
  insertJob,
  type NewJob,
  postponeJob,
  type TranscriptionJob,
} from './jobs'
import { markUntranscribed } from './store-text'

/** Other recordings may come first. */
const LONGEST_WAIT_MS = 10 * MINUTE
/** For the words that a live transcript lacks. Whoever has that text would hardly notice, and nobody asks for them again. */
const MAX_TRIES = 3

/** Resolves with the function that stores its result, which runs in one transaction with the end of the job. */
export type RunJob = (job: TranscriptionJob, signal: AbortSignal) => Promise<() => void>

/** Runs one job at a time, oldest first. */
export class TranscriptionQueue {
  readonly #events = new Emitter<{ ended: [mediaId: string] }>()
  #current: { mediaId: string; cancelled: AbortController } | null = null
  readonly #work = new SerialWork('transcriptions', async (stopped) => {
    const job = getOldestJob(this.store)
    if (job) await this.#run(job, stopped)
    return job !== undefined
  })

  constructor(
    private readonly store: Store,
    private readonly runJob: RunJob,
  ) {}

  /** May be called inside a transaction: the job starts after it. */
  add(job: NewJob): void {
    this.store.transaction(() => {
      insertJob(this.store, job)
      if (job.isRepeat) beginRetranscription(this.store, job.mediaId, job.onlySpeakers ? 'speakers' : null)
      setMediaStatus(this.store, job.mediaId, 'queued')
      setStatusIfUnfinished(this.store, job.mediaId, 'transcribing')
    })
    this.resume()
  }

  resume(): void {
    this.#work.resume()
  }

  /** Resolves when a live transcript has the words that did not come live, or when nobody should wait any longer. */
  async waitForUnheardWords(mediaId: string, signal: AbortSignal): Promise<void> {
    if (signal.aborted || !hasUnheardWords(this.store, mediaId)) return
    const givenUp = AbortSignal.any([signal, AbortSignal.timeout(LONGEST_WAIT_MS)])
    await new Promise<void>((resolve) => {
      const unsubscribe = this.#events.on('ended', (endedId) => endedId === mediaId && end())
      const end = () => {
        unsubscribe()
        resolve()
      }
      givenUp.addEventListener('abort', end, { once: true })
    })
  }

  /** Ends the running job if its recording was deleted. */
  cancelIfDeleted(): void {
    if (this.#current && !hasJob(this.store, this.#current.mediaId)) this.#current.cancelled.abort()
  }

  /** The running job starts over at the next start. */
  stop(): Promise<void> {
    return this.#work.stop()
  }

  async #run(job: TranscriptionJob, stopped: AbortSignal): Promise<void> {
    const { store } = this
    const { mediaId } = job
    const cancelled = new AbortController()
    const signal = AbortSignal.any([cancelled.signal, stopped])
    this.#current = { mediaId, cancelled }
    setMediaStatus(store, mediaId, 'processing')
    try {
      const storeResult = await this.runJob(job, signal)
      store.transaction(() => {
        storeResult()
        endRetranscription(store, mediaId, 'completed')
        setMediaStatus(store, mediaId, 'completed')
        deleteJob(store, mediaId)
      })
    } catch (error) {
      if (!signal.aborted) this.#fail(job, error)
    } finally {
      this.#current = null
    }
    this.#events.emit('ended', mediaId)
  }

  /** The sound is kept, and so is the text of a live recording. Throws when the job waits to be tried again. */
  #fail(job: TranscriptionJob, error: unknown): void {
    const { store } = this
    const { mediaId, userId, unheard, isRepeat } = job
    const isFull = isDiskFull(error)
    console.warn(`[Cloud] the transcription of ${mediaId} failed: ${errorMessage(error)}`)
    const media = findMedia(store, userId, mediaId)
    const hasText = media?.transcriptId && getTranscript(store, userId, media.transcriptId)?.status === 'completed'
    const failures = job.failures + (isFull ? 0 : 1)
    // Of an uploaded file the person sees that it failed. The notes of a live recording wait for its words.
    const isTriedAgain = isFull ? media?.transcriptId : unheard.length > 0 && failures < MAX_TRIES
    if (!isRepeat && isTriedAgain) {
      setMediaStatus(store, mediaId, 'queued')
      postponeJob(store, mediaId, failures)
      throw error
    }
    store.transaction(() => {
      endRetranscription(store, mediaId, 'failed')
      setStatusIfUnfinished(store, mediaId, 'failed')
      if (hasText) markUntranscribed(store, media, unheard)
      else endFileUpload(store, mediaId)
      const reason = isFull ? FAILURE_SENTENCES.cloudStorageFull : errorMessage(error)
      setMediaStatus(store, mediaId, hasText ? 'completed' : 'failed', reason)
      deleteJob(store, mediaId)
    })
  }
}
