import { PCM_BYTES_PER_MS } from '@shared/cloud/relay'

const FRAME_MS = 50
const FRAME_BYTES = FRAME_MS * PCM_BYTES_PER_MS
const inFrames = (ms: number) => ms / FRAME_MS

const PAUSE_FRAMES = inFrames(500)
/** Recognizers miss a word that starts with the first sample. */
const LEAD_IN_FRAMES = inFrames(250)
const SILENCE_FRAMES = inFrames(1000)
const MAX_FRAMES = inFrames(12_000)
/** An utterance without a pause is cut at its quietest frame among these last ones. */
const CUT_SEARCH_FRAMES = inFrames(4000)
const LEVEL_MEMORY_FRAMES = inFrames(5000)

/** The RMS of 16-bit samples, about -54 dBFS. Only sound below it is never decoded. */
const SILENT_LEVEL = 65

export interface Utterance {
  /** On the stream. */
  startByte: number
  pcm: Buffer
  isSilent: boolean
}

interface Frame {
  pcm: Buffer
  level: number
  /** Clearly louder than the background. This only decides where to cut. */
  isSpeech: boolean
}

/** Cuts a stream at its pauses. Every byte belongs to exactly one utterance. */
export class UtteranceSplitter {
  #startByte = 0
  #frames: Frame[] = []
  #rest: Buffer = Buffer.alloc(0)
  #recentLevels: number[] = []

  /** Returns the utterances that this sound completes. */
  push(pcm: Buffer): Utterance[] {
    const completed: Utterance[] = []
    this.#rest = Buffer.concat([this.#rest, pcm])
    for (; this.#rest.length >= FRAME_BYTES; this.#rest = this.#rest.subarray(FRAME_BYTES)) {
      this.#frames.push(this.#measure(this.#rest.subarray(0, FRAME_BYTES)))
      const cut = this.#findCut()
      if (cut > 0) completed.push(this.#take(cut))
    }
    return completed
  }

  /** The unfinished utterance, when somebody speaks in it. */
  peekSpeech(): Utterance | null {
    return this.#frames.some(({ isSpeech }) => isSpeech) ? this.#toUtterance(this.#frames) : null
  }

  /** Completes the unfinished utterance. */
  flush(): Utterance[] {
    const sampleBytes = this.#rest.length - (this.#rest.length % 2)
    if (sampleBytes > 0) this.#frames.push(this.#measure(this.#rest.subarray(0, sampleBytes)))
    this.#rest = this.#rest.subarray(sampleBytes)
    return this.#frames.length > 0 ? [this.#take(this.#frames.length)] : []
  }

  #measure(pcm: Buffer): Frame {
    const level = rmsOf(pcm)
    this.#recentLevels = [...this.#recentLevels.slice(1 - LEVEL_MEMORY_FRAMES), level]
    const background = Math.max(Math.min(...this.#recentLevels) * 2.5, Math.max(...this.#recentLevels) * 0.03)
    return { pcm, level, isSpeech: level > Math.max(SILENT_LEVEL, background) }
  }

  /** How many frames make a complete utterance; 0 while it goes on. */
  #findCut(): number {
    const frames = this.#frames
    const lastSpeech = frames.findLastIndex(({ isSpeech }) => isSpeech)
    const hasPaused = lastSpeech >= 0 && frames.length - lastSpeech > PAUSE_FRAMES
    if (hasPaused || (frames.length >= SILENCE_FRAMES && isSilent(frames))) return frames.length - LEAD_IN_FRAMES
    if (frames.length < MAX_FRAMES) return 0
    const levels = frames.slice(-CUT_SEARCH_FRAMES).map(({ level }) => level)
    return frames.length - CUT_SEARCH_FRAMES + levels.lastIndexOf(Math.min(...levels)) + 1
  }

  #take(frameCount: number): Utterance {
    const utterance = this.#toUtterance(this.#frames.splice(0, frameCount))
    this.#startByte += utterance.pcm.length
    return utterance
  }

  #toUtterance(frames: Frame[]): Utterance {
    return { startByte: this.#startByte, pcm: Buffer.concat(frames.map(({ pcm }) => pcm)), isSilent: isSilent(frames) }
  }
}

function isSilent(frames: Frame[]): boolean {
  return frames.every(({ level }) => level <= SILENT_LEVEL)
}

function rmsOf(pcm: Buffer): number {
  let sum = 0
  for (let offset = 0; offset < pcm.length; offset += 2) sum += pcm.readInt16LE(offset) ** 2
  return Math.sqrt(sum / (pcm.length / 2))
}
