import { readFile } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import type { ChaptersOutcome } from '@bridge/namespaces/offline/chapters'
import { readLocalChaptersForReader } from '@main/database/local/chapters'
import type { Db } from '@main/database/statements'
import type { OfflineLLMQueue } from '@main/offline/llm/queue/queue'
import { createLogger } from '@node/log'
import { Emitter } from '@shared/events'
import type { StagingId } from '@shared/ids'
import { isRecord, parseJson } from '@shared/json'
import { stagingTooShortToSummarize } from '@shared/recordings/too-short'
import type { EnrichedRecording } from '../recording'
import { type ChaptersRequest, writeLocalChapters } from './write'

const log = createLogger('local-chapters')

const FINISHED_POLL_MS = 500

type Run = Promise<ChaptersOutcome>

/** At most one run writes a recording's chapters, and at most one waits behind it. `stored`: there are new ones. */
export class LocalChapters extends Emitter<{ stored: [EnrichedRecording] }> {
  readonly #running = new Map<StagingId, Run>()
  readonly #queuedAfter = new Map<StagingId, Run>()
  readonly #events = new Emitter<{ started: [id: StagingId, run: Run] }>()

  constructor(
    private readonly db: Db,
    private readonly queue: OfflineLLMQueue,
  ) {
    super()
  }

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
    const hasChapters = this.#running.has(id) || readLocalChaptersForReader(this.db, id).length > 0
    return summaryWritten || !hasChapters ? this.requestLocalChapters(request, { fresh: summaryWritten }) : null
  }

  /** Waits for the summary step, and shares the run that it starts. Starts one only when that step does not. */
  async requestLocalChaptersAfterSummary(request: ChaptersRequest, stillFinishing: () => boolean): Run {
    const id = request.clientStagingId
    let shared = this.#running.get(id)
    const unsubscribe = this.#events.on('started', (startedId, run) => {
      if (startedId === id) shared = run
    })
    try {
      while (!shared && stillFinishing()) await sleep(FINISHED_POLL_MS, undefined, { ref: false })
    } finally {
      unsubscribe()
    }
    return shared ?? this.requestLocalChapters(request)
  }

  #start(request: ChaptersRequest): Run {
    const id = request.clientStagingId
    const run = writeLocalChapters(this.db, this.queue, request).finally(() => this.#running.delete(id))
    this.#running.set(id, run)
    void run.then(({ ok }) => ok && this.emit('stored', request))
    this.#events.emit('started', id, run)
    return run
  }
}

/** A file that cannot be read is not too short, so that a read error never costs a recording its summary. */
async function stagingFileTooShort(path: string): Promise<boolean> {
  const staging = parseJson(await readFile(path, 'utf8').catch(() => null))
  return isRecord(staging) && stagingTooShortToSummarize(staging)
}
