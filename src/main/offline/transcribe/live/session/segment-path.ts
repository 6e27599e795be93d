import type { WhisperTranscriber } from '@node/speech/transcriber'
import { untranscribedMarker } from '@shared/recordings/untranscribed-marker'
import { totalLength } from '@shared/time/spans'
import { settlesWithin } from '@shared/time/time-limit'
import { DECODE_DRAIN_TIMEOUT_MS, type LivePath, MAX_BACKLOG_SEC, type PathContext } from './live-path'
import { type ChunkJob, PauseChunker } from './pause-chunker'
import { withWavFile } from './with-wav-file'

const LIVE_BEAM_SIZE = 1

/** For when the word decoder can't be loaded: each chunk is transcribed whole and becomes one turn, without partials. */
export class SegmentPath implements LivePath {
  readonly #chunker = new PauseChunker()
  /** The first one is being transcribed. */
  readonly #queue: ChunkJob[] = []
  #worker: Promise<void> = Promise.resolve()

  constructor(
    private readonly context: PathContext,
    private readonly transcriber: WhisperTranscriber,
  ) {}

  get language(): string | undefined {
    return this.context.language
  }

  push(frame: Int16Array): void {
    this.#enqueue(this.#chunker.push(frame))
  }

  async finish(): Promise<void> {
    this.#enqueue(this.#chunker.pop())
    await settlesWithin(this.#worker, DECODE_DRAIN_TIMEOUT_MS)
    this.#emitMarker(this.#queue.splice(0))
  }

  async cancel(): Promise<void> {
    this.#dropQueue()
    await settlesWithin(this.#worker, DECODE_DRAIN_TIMEOUT_MS)
  }

  unload(): Promise<void> {
    this.#dropQueue()
    return this.transcriber.unload()
  }

  #dropQueue(): void {
    this.#queue.length = 0
    this.transcriber.cancel?.()
  }

  #enqueue(job: ChunkJob | null): void {
    if (job && this.#queue.push(job) === 1) this.#worker = this.#work()
  }

  async #work(): Promise<void> {
    for (let job = this.#queue[0]; job; job = this.#queue[0]) {
      const [outcome] = await Promise.allSettled([this.#transcribe(job)])
      // The queue was given up meanwhile.
      if (this.#queue.shift() !== job) return
      if (outcome.status === 'rejected') {
        this.context.onDecodeError(outcome.reason)
        this.#emitMarker([job])
      } else if (outcome.value) this.#emit(job, outcome.value)
      if (totalLength(this.#queue) > MAX_BACKLOG_SEC) this.#emitMarker(this.#queue.splice(0))
    }
  }

  async #transcribe({ pcm, chunkIndex: index }: ChunkJob): Promise<string> {
    const { folder, language } = this.context
    const { segments } = await withWavFile({ folder, name: 'chunk', index }, pcm, (path) =>
      this.transcriber.transcribe(path, { language, beam_size: LIVE_BEAM_SIZE, word_timestamps: false }),
    )
    return segments.flatMap(({ text }) => text.trim() || []).join(' ')
  }

  #emitMarker(jobs: ChunkJob[]): void {
    const [first] = jobs
    if (!first) return
    const all = { ...first, end: jobs.at(-1)?.end ?? first.end }
    this.#emit(all, untranscribedMarker(all))
  }

  #emit({ chunkIndex, start, end }: ChunkJob, transcript: string): void {
    this.context.onTurn({ turn_order: chunkIndex, start, end, transcript, end_of_turn: true })
  }
}
