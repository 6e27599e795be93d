/** What the live speaker worker does with its two models: finding speech, and measuring whose it is. */
import { existsSync } from 'node:fs'
import { readPcm, SAMPLE_RATE } from '@node/speech/wav-file'
import { errorMessage } from '@shared/errors'
import { LIVE_SPEAKER_DEFAULTS, LIVE_SPEAKER_WINDOW_MS, SAMPLE_WINDOW_MS } from '@shared/live-speakers/params'
import type { Milliseconds } from '@shared/time/durations'
import type { Vad } from 'sherpa-onnx-node'
import { createEmbedder, type Embedder, joinSamples, loadSherpa } from '../embedder'
import {
  type LiveSpeakerWorkerInbound,
  type LiveSpeakerWorkerOutbound,
  SAMPLES_PER_MS,
  type VoiceSample,
} from './protocol'

type Post = (reply: LiveSpeakerWorkerOutbound) => void
type Load = Extract<LiveSpeakerWorkerInbound, { type: 'load' }>

interface LiveSpeakerEngine {
  /** A sample never touches the state of the live detector. */
  liveVad: Vad
  sampleVad: Vad
  embedder: Embedder
}

const HOP_MS = LIVE_SPEAKER_DEFAULTS.hopMs
const HOP_SAMPLES = HOP_MS * SAMPLES_PER_MS
/** What the detector takes at a time. */
const VAD_FRAME = 512
const VAD_BUFFER_SEC = 30

const WINDOW_SAMPLES = LIVE_SPEAKER_WINDOW_MS * SAMPLES_PER_MS
/** A sample has time, and a longer window tells two voices apart more surely. */
const SAMPLE_WINDOW = SAMPLE_WINDOW_MS * SAMPLES_PER_MS
const MIN_LIVE_SAMPLES = 0.5 * SAMPLE_RATE
const MIN_WINDOW_SAMPLES = 1 * SAMPLE_RATE
/** A hop with less speech is a pause, or the end of a word. */
const MIN_HOP_SPEECH = 0.3
/** Of a hop's own time. What a slow computer would need beyond it is left to the words. */
const MAX_LOAD = 0.5

const SILENCE_DB = -120

export async function loadModels({ vadModel, embeddingModel, numThreads }: Load): Promise<LiveSpeakerEngine> {
  // The engine would only log it, and crash at the first sound.
  if (!existsSync(vadModel)) throw new Error(`Voice activity model not found: ${vadModel}`)
  const sherpa = await loadSherpa()
  const sileroVad = {
    model: vadModel,
    threshold: 0.5,
    minSilenceDuration: 0.2,
    minSpeechDuration: 0.1,
    windowSize: VAD_FRAME,
    maxSpeechDuration: VAD_BUFFER_SEC,
  }
  const createVad = () => new sherpa.Vad({ sileroVad, sampleRate: SAMPLE_RATE, numThreads }, VAD_BUFFER_SEC)
  return {
    liveVad: createVad(),
    sampleVad: createVad(),
    embedder: await createEmbedder(embeddingModel, numThreads),
  }
}

/** Returns the worker's request handler. Requests run in order, so sound waits while the models load. */
export function runLiveSpeakerWorker(load: (request: Load) => Promise<LiveSpeakerEngine>) {
  let engine: LiveSpeakerEngine | undefined
  let pipeline: LiveSpeakerPipeline | undefined
  let hasStarted = false
  let queue = Promise.resolve()

  async function handle(request: LiveSpeakerWorkerInbound, post: Post): Promise<void> {
    if (request.type === 'load') {
      if (hasStarted) return
      hasStarted = true
      const startedAt = performance.now()
      engine = await load(request)
      pipeline = new LiveSpeakerPipeline(engine.liveVad, engine.embedder, post)
      post({ type: 'loaded', loadMs: Math.round(performance.now() - startedAt), dim: engine.embedder.dim })
    } else if (request.type === 'pcm') pipeline?.hear(readPcm(request.pcm))
    else if (request.type === 'reset') pipeline?.reset(request.atSamples)
    else if (engine) {
      const { sampleVad, embedder } = engine
      post({ type: 'sample', id: request.id, ...measureSample(sampleVad, embedder, readPcm(request.pcm)) })
    }
  }

  return (request: LiveSpeakerWorkerInbound, post: Post): Promise<void> => {
    queue = queue.then(() =>
      handle(request, post).catch((error: unknown) => post({ type: 'error', message: errorMessage(error) })),
    )
    return queue
  }
}

export function measureSample(vad: Vad, { embed }: Embedder, samples: Float32Array): VoiceSample {
  vad.reset()
  const frames: Float32Array[] = []
  for (let end = VAD_FRAME; end <= samples.length; end += VAD_FRAME) {
    const frame = samples.subarray(end - VAD_FRAME, end)
    if (isSpeech(vad, frame)) frames.push(frame)
  }
  vad.reset()

  const voiced = joinSamples(frames)
  const windows: Float32Array[] = []
  for (let end = SAMPLE_WINDOW; end <= voiced.length; end += SAMPLE_WINDOW) {
    const window = toVector(embed(voiced.slice(end - SAMPLE_WINDOW, end)))
    if (window) windows.push(window)
  }
  return {
    voicedMs: Math.round(voiced.length / SAMPLES_PER_MS),
    levelDb: levelOf([voiced]),
    vector: voiced.length >= MIN_WINDOW_SAMPLES ? toVector(embed(voiced)) : null,
    windows,
  }
}

interface Frame {
  samples: Float32Array
  isSpeech: boolean
}

/** Posts a hop for every `HOP_MS` of sound: how much of it is speech, and the voice of the last window. */
class LiveSpeakerPipeline {
  /** On the conversation's clock. */
  #samples = 0
  #hopSamples = 0
  #rest = new Float32Array(0)
  /** The last window, oldest first. */
  #window: Frame[] = []
  #hopFrames: Frame[] = []
  #computingMs: Milliseconds = 0
  /** What earlier hops took beyond their share of the time. */
  #overdrawnMs: Milliseconds = 0
  #lastVector: Float32Array | null = null

  constructor(
    private readonly vad: Vad,
    private readonly embedder: Embedder,
    private readonly post: Post,
  ) {}

  reset(atSamples: number): void {
    this.vad.reset()
    this.#samples = atSamples
    this.#hopSamples = 0
    this.#rest = new Float32Array(0)
    this.#window = []
    this.#hopFrames = []
    this.#lastVector = null
  }

  hear(samples: Float32Array): void {
    for (let from = 0; from < samples.length; ) {
      const part = samples.subarray(from, from + HOP_SAMPLES - this.#hopSamples)
      from += part.length
      this.#samples += part.length
      this.#hopSamples += part.length
      this.#detect(part)
      if (this.#hopSamples === HOP_SAMPLES) this.#endHop()
    }
  }

  #detect(samples: Float32Array): void {
    const startedAt = performance.now()
    const heard = joinSamples([this.#rest, samples])
    const wholeFrames = heard.length - (heard.length % VAD_FRAME)
    for (let start = 0; start < wholeFrames; start += VAD_FRAME) {
      const frame = heard.subarray(start, start + VAD_FRAME)
      this.#hopFrames.push({ samples: frame, isSpeech: isSpeech(this.vad, frame) })
    }
    this.#rest = heard.slice(wholeFrames)
    this.#computingMs += performance.now() - startedAt
  }

  #endHop(): void {
    const startedAt = performance.now()
    const frames = this.#hopFrames
    this.#window = [...this.#window, ...frames].slice(-Math.floor(WINDOW_SAMPLES / VAD_FRAME))
    const speech = frames.filter((frame) => frame.isSpeech).length / frames.length
    const vector = speech >= MIN_HOP_SPEECH ? this.#measureVoice() : null
    const costMs = this.#computingMs + performance.now() - startedAt
    this.post({
      type: 'hop',
      endMs: this.#samples / SAMPLES_PER_MS,
      speech,
      levelDb: levelOf(frames.map(({ samples }) => samples)),
      vector,
      costMs,
    })
    this.#overdrawnMs = Math.max(0, this.#overdrawnMs + costMs - MAX_LOAD * HOP_MS)
    this.#lastVector = vector
    this.#hopSamples = 0
    this.#hopFrames = []
    this.#computingMs = 0
  }

  /** A computer that can't measure every hop takes the voice of the one before. */
  #measureVoice(): Float32Array | null {
    if (this.#overdrawnMs > 0 && this.#lastVector) return this.#lastVector
    const voiced = joinSamples(this.#window.filter((frame) => frame.isSpeech).map(({ samples }) => samples))
    return voiced.length >= MIN_LIVE_SAMPLES ? toVector(this.embedder.embed(voiced)) : null
  }
}

function isSpeech(vad: Vad, frame: Float32Array): boolean {
  vad.acceptWaveform(frame)
  const isDetected = vad.isDetected()
  while (!vad.isEmpty()) vad.pop()
  return isDetected
}

function levelOf(pieces: Float32Array[]): number {
  let squares = 0
  let count = 0
  for (const piece of pieces) {
    for (const sample of piece) squares += sample * sample
    count += piece.length
  }
  return squares > 0 ? Math.max(SILENCE_DB, 10 * Math.log10(squares / count)) : SILENCE_DB
}

function toVector(unit: number[] | null): Float32Array | null {
  return unit && Float32Array.from(unit)
}
