import { endFileUpload, findMedia, setMediaStatus } from '@cloud/areas/media/media'
import { setStatusIfUnfinished } from '@cloud/areas/transcripts/transcripts'
import { beginRetranscription, endRetranscription } from '@cloud/areas/transcripts/versions'
import { SerialWork } from '@cloud/store/serial-work'
import type { Store } from '@cloud/store/store'
import { errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import { MINUTE } from '@shared/time/durations'
import { deleteJob, getOldestJob, hasJob, hasUnheardWords, insertJob, type NewJob, type TranscriptionJob } from './jobs'

/** Other recordings may come first. */
const LONGEST_WAIT_MS = 10 * MINUTE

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
      if (!signal.aborted) this.#fail(job, errorMessage(error))
    } finally {
      this.#current = null
      this.#events.emit('ended', mediaId)
    }
  }

  /** The sound is kept, and so is the text of a live recording. */
  #fail({ mediaId, userId }: TranscriptionJob, reason: string): void {
    const { store } = this
    console.warn(`[Cloud] the transcription of ${mediaId} failed: ${reason}`)
    store.transaction(() => {
      endRetranscription(store, mediaId, 'failed')
      const hasText =
        findMedia(store, userId, mediaId)?.transcriptId && !setStatusIfUnfinished(store, mediaId, 'failed')
      setMediaStatus(store, mediaId, hasText ? 'completed' : 'failed', reason)
      endFileUpload(store, mediaId)
      deleteJob(store, mediaId)
    })
  }
}
