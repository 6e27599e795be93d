import { LevelMeter, readAnalyserRms } from '../levels'
import { closeContext } from '../release'
import { ContextHistory } from './context-history'

const METER_FFT_SIZE = 256
/** So that speech fills a meter. */
const METER_SCALE = 2.5

interface Output {
  context: AudioContext
  destination: MediaStreamAudioDestinationNode
  /** Every source's gain feeds it, and it feeds the destination and the meters of the mix. */
  sum: GainNode
  masterAnalyser: AnalyserNode
  probe: LevelMeter
  history: ContextHistory
}

interface MixedSource {
  input: AudioNode
  gain: GainNode
  analyser: AnalyserNode
}

/** Mixes live sources, each at a volume of its own, into one track for a recorder. Its meters hear what is recorded. */
export class AudioMixer {
  readonly #sources = new Map<string, MixedSource>()
  #output: Output | null = null

  /** Without a rate the system's applies. A second call does nothing. */
  initialize(sampleRate?: number): void {
    this.#ensureOutput(sampleRate)
  }

  addStream(id: string, stream: MediaStream, volume = 1): void {
    const { context } = this.#ensureOutput()
    const trackCount = stream.getAudioTracks().length
    if (trackCount === 0) console.warn(`[AudioMixer] ${id} has no audio tracks and is skipped`)
    else if (this.#add(id, () => context.createMediaStreamSource(stream), volume)) {
      console.info(`[AudioMixer] added ${id} with ${trackCount} audio track(s)`)
    }
  }

  /** For a node that was built on `getContext()`. */
  addNodeSource(id: string, node: AudioNode, volume = 1): void {
    this.#add(id, () => node, volume)
  }

  removeStream(id: string): void {
    const source = this.#sources.get(id)
    if (!source) return
    this.#sources.delete(id)
    source.gain.disconnect()
    if (source.input instanceof MediaStreamAudioSourceNode) source.input.disconnect()
  }

  /** From 0 to 1. More can only be given when a source is added. */
  setVolume(id: string, volume: number): void {
    const source = this.#sources.get(id)
    if (source) source.gain.gain.value = Math.min(1, Math.max(0, volume))
  }

  getLevel(id: string): number {
    return computeLevel(this.#sources.get(id)?.analyser)
  }

  getMasterLevel(): number {
    return computeLevel(this.#output?.masterAnalyser)
  }

  getOutputStream(): MediaStream {
    if (!this.#output) throw new Error('Not initialized')
    return this.#output.destination.stream
  }

  getContext(): AudioContext | null {
    return this.#output?.context ?? null
  }

  /** Not a number when the mix holds a sample that is not finite. */
  getOutputRms(): number | null {
    return this.#output?.probe.readRms() ?? null
  }

  getContextDiagnostics() {
    return this.#output?.history.describe() ?? null
  }

  /** Afterwards the mixer can be initialised again. */
  cleanup(): void {
    for (const id of this.#sources.keys()) this.removeStream(id)
    if (this.#output) void closeContext(this.#output.context)
    this.#output = null
  }

  #ensureOutput(sampleRate?: number): Output {
    if (this.#output) return this.#output
    const context = sampleRate ? new AudioContext({ sampleRate }) : new AudioContext()
    const sum = new GainNode(context)
    const destination = context.createMediaStreamDestination()
    const masterAnalyser = new AnalyserNode(context, { fftSize: METER_FFT_SIZE })
    sum.connect(destination)
    sum.connect(masterAnalyser)
    const history = new ContextHistory(context)
    this.#output = { context, destination, sum, masterAnalyser, probe: new LevelMeter(sum), history }
    return this.#output
  }

  #add(id: string, createInput: () => AudioNode, volume: number): boolean {
    if (this.#sources.has(id)) {
      console.warn(`[AudioMixer] ${id} is in the mix already`)
      return false
    }
    const { context, sum } = this.#ensureOutput()
    const input = createInput()
    const gain = new GainNode(context, { gain: volume })
    const analyser = new AnalyserNode(context, { fftSize: METER_FFT_SIZE })
    input.connect(gain).connect(sum)
    gain.connect(analyser)
    this.#sources.set(id, { input, gain, analyser })
    return true
  }
}

function computeLevel(analyser: AnalyserNode | undefined): number {
  if (!analyser) return 0
  return Math.min(1, METER_SCALE * readAnalyserRms(analyser, new Uint8Array(analyser.frequencyBinCount)))
}
