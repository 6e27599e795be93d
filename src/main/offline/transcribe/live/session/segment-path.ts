/*
 * Turns live sound into finished turns, one chunk at a time. Pushed frames gather in the chunker
 * until it cuts a chunk, which joins a queue that a single worker empties from the front. The
 * chunk goes to the transcriber as a WAV file, and its text or a marker reaches the context as one
 * turn. `finish` takes what the chunker still holds and waits for the worker up to a limit, while
 * `cancel` and `unload` drop the queue. A late worker learns from the queue that its chunk was
 * given up.
 */
import type { WhisperTranscriber } from '@node/speech/transcriber'
import { SAMPLING_RATE } from '@node/speech/window-wav'
import { untranscribedMarker } from '@shared/recordings/untranscribed-marker'
import { SECOND, type Seconds } from '@shared/time/durations'
import { type TimeSpan, totalLength } from '@shared/time/spans'
import { settlesWithin } from '@shared/time/time-limit'
import { DECODE_DRAIN_TIMEOUT_MS, type LivePath, MAX_BACKLOG_SEC, type PathContext } from './live-path'
import { withWavFile } from './with-wav-file'

const LIVE_BEAM_SIZE = 1

const CHUNK_MIN_SECONDS: Seconds = 3
const CHUNK_MAX_SECONDS: Seconds = 8
const END_OF_UTTERANCE_SILENCE_MS = 800
/** About 36 dB under full scale: over room noise, under quiet speech. */
const SILENCE_INT16_THRESHOLD = 500

interface ChunkJob extends TimeSpan {
  pcm: Int16Array
  chunkIndex: number
}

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
    // Empty when the worker got through in time. Otherwise it includes the chunk still being
    // transcribed, and emptying the queue makes the worker drop that late result, so no span is
    // reported twice.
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
    // A length of 1 means that the queue was empty, so no worker runs and one is started. The
    // running chunk stays in the queue, hence a second push yields 2 and starts nothing.
    if (job && this.#queue.push(job) === 1) this.#worker = this.#work()
  }

  async #work(): Promise<void> {
    for (let job = this.#queue[0]; job; job = this.#queue[0]) {
      // A failed transcription becomes an outcome here, so it can't end the worker and strand the
      // chunks behind it.
      const [outcome] = await Promise.allSettled([this.#transcribe(job)])
      // The queue was given up meanwhile.
      if (this.#queue.shift() !== job) return
      if (outcome.status === 'rejected') {
        this.context.onDecodeError(outcome.reason)
        this.#emitMarker([job])
      } else if (outcome.value) this.#emit(job, outcome.value)
      // Checked after the chunk's own turn is out, so the marker for the rest follows it.
      if (totalLength(this.#queue) > MAX_BACKLOG_SEC) this.#emitMarker(this.#queue.splice(0))
    }
  }

  async #transcribe({ pcm, chunkIndex: index }: ChunkJob): Promise<string> {
    const { folder, language } = this.context
    const { segments } = await withWavFile({ folder, name: 'chunk', index }, pcm, (path) =>
      this.transcriber.transcribe(path, { language, beam_size: LIVE_BEAM_SIZE, word_timestamps: false }),
    )
    // Blank segments vanish, and an empty result yields no turn, so turn orders may have gaps.
    return segments.flatMap(({ text }) => text.trim() || []).join(' ')
  }

  #emitMarker(jobs: ChunkJob[]): void {
    const [first] = jobs
    if (!first) return
    // Chunks of 16 to 24, 24 to 32 and 32 to 36 s give one marker from 16 to 36, under the first
    // one's index.
    const all = { ...first, end: jobs.at(-1)?.end ?? first.end }
    this.#emit(all, untranscribedMarker(all))
  }

  #emit({ chunkIndex, start, end }: ChunkJob, transcript: string): void {
    this.context.onTurn({ turn_order: chunkIndex, start, end, transcript, end_of_turn: true })
  }
}

/** Cuts a session's sound into chunks, at a pause where there is one. */
class PauseChunker {
  #frames: Int16Array[] = []
  #consumedSamples = 0
  #bufferedSamples = 0
  /** The sample after the last loud one of the buffer. */
  #voiceEndSample: number | null = null
  #count = 0

  /** Returns the chunk that this frame completes, if any. */
  push(frame: Int16Array): ChunkJob | null {
    const lastVoiced = frame.findLastIndex((sample) => Math.abs(sample) >= SILENCE_INT16_THRESHOLD)
    if (lastVoiced >= 0) this.#voiceEndSample = this.#bufferedSamples + lastVoiced + 1
    this.#frames.push(frame)
    this.#bufferedSamples += frame.length

    const bufferedSec = this.#bufferedSamples / SAMPLING_RATE
    // Without a loud sample the silence counts as 0, so a wholly silent buffer is cut only at 8 s.
    // With 2.9 s of speech and then 0.8 s of silence the cut comes at 3.7 s.
    const silentSamples = this.#bufferedSamples - (this.#voiceEndSample ?? this.#bufferedSamples)
    const hasPaused = (silentSamples * SECOND) / SAMPLING_RATE >= END_OF_UTTERANCE_SILENCE_MS
    return bufferedSec >= CHUNK_MAX_SECONDS || (bufferedSec >= CHUNK_MIN_SECONDS && hasPaused) ? this.pop() : null
  }

  /** Whatever is buffered, however short. */
  pop(): ChunkJob | null {
    if (this.#bufferedSamples === 0) return null
    const pcm = new Int16Array(this.#bufferedSamples)
    let offset = 0
    for (const frame of this.#frames) {
      pcm.set(frame, offset)
      offset += frame.length
    }
    // Times come from the running sample count, so a chunk starts exactly where the last one
    // ended.
    const start = this.#consumedSamples / SAMPLING_RATE
    this.#consumedSamples += pcm.length
    this.#frames = []
    this.#bufferedSamples = 0
    this.#voiceEndSample = null
    return { pcm, chunkIndex: this.#count++, start, end: this.#consumedSamples / SAMPLING_RATE }
  }
}
