import { setTimeout as sleep } from 'node:timers/promises'
import type { ChaptersOutcome } from '@bridge/namespaces/offline/chapters'
import { readLocalChaptersForReader } from '@main/database/local/chapters'
import type { Db } from '@main/database/statements'
import { createLogger } from '@main/log'
import { stagingFileTooShort } from '@main/offline/activity/too-short'
import type { OfflineLLMQueue } from '@main/offline/llm/queue/queue'
import type { StagingId } from '@shared/ids'
import { type ChaptersRequest, writeLocalChapters } from './write'

const log = createLogger('local-chapters')

const FINISHED_POLL_MS = 500

type Run = Promise<ChaptersOutcome>

/** At most one run writes a recording's chapters, and at most one waits behind it. */
export class LocalChapters {
  readonly #running = new Map<StagingId, Run>()
  readonly #queuedAfter = new Map<StagingId, Run>()

  constructor(
    private readonly db: Db,
    private readonly queue: OfflineLLMQueue,
  ) {}

  /** Joins a run that is under way. With `fresh`, that run has read an older state, so another one follows it. */
  requestLocalChapters(request: ChaptersRequest, { fresh = false } = {}): Run {
    const id = request.clientStagingId
    const running = this.#running.get(id)
    const queued = this.#queuedAfter.get(id)
    if (queued) return queued
    if (!running) return this.#start(request)
    if (!fresh) return running

    const next = running.then(() => {
      this.#queuedAfter.delete(id)
      return this.#start(request)
    })
    this.#queuedAfter.set(id, next)
    return next
  }

  /** After the summary step. Without a new summary a recording gets its chapters only once. Null: nothing was started. */
  async requestAutomaticLocalChapters(
    request: ChaptersRequest,
    { summaryWritten = false } = {},
  ): Promise<ChaptersOutcome | null> {
    const id = request.clientStagingId
    if (await stagingFileTooShort(request.stagingJsonPath)) {
      log.info(`${id} is too short to summarize; no automatic chapters`)
      return null
    }
    const hasChapters = this.#running.has(id) || this.#storedCount(id) > 0
    return summaryWritten || !hasChapters ? this.requestLocalChapters(request, { fresh: summaryWritten }) : null
  }

  /** The summary step asks for chapters itself when it ends, so this shares that run, or its result. */
  async requestLocalChaptersAfterSummary(
    request: ChaptersRequest,
    stillFinishing: () => boolean,
    pollMs = FINISHED_POLL_MS,
  ): Run {
    const id = request.clientStagingId
    const hadChapters = this.#storedCount(id) > 0
    while (!this.#running.has(id) && stillFinishing()) await sleep(pollMs, undefined, { ref: false })
    const count = this.#storedCount(id)
    return !hadChapters && count > 0 ? { ok: true, count } : this.requestLocalChapters(request)
  }

  #start(request: ChaptersRequest): Run {
    const id = request.clientStagingId
    const run = writeLocalChapters(this.db, this.queue, request).finally(() => this.#running.delete(id))
    this.#running.set(id, run)
    return run
  }

  #storedCount(id: StagingId): number {
    return readLocalChaptersForReader(this.db, id).length
  }
}
