import { afterTrackStop, closeContext, endTrack, stopTracks } from '../release'
import { FEEDER_PROCESSOR } from './feeder-queue'
import feederUrl from './feeder-worklet?worker&url'

const SAMPLE_RATE = 48_000

export interface PcmFormat {
  sampleRate: number
  channels: number
}

interface NativePath {
  feeder: AudioWorkletNode
  /** What is connected to the output: the feeder, or the bridge from a context at the helper's own rate. */
  output: AudioNode
  context: AudioContext
}

/** One stream that stays the same while its source changes between the browser's loopback and pushed PCM. */
export class SwitchableSystemAudio {
  readonly ctx = new AudioContext({ sampleRate: SAMPLE_RATE, latencyHint: 'interactive' })
  readonly #dest = this.ctx.createMediaStreamDestination()
  /** Stopping its track disposes of everything behind it. */
  readonly stream = this.#dest.stream
  onDispose: (() => void) | undefined
  #chromiumNode: MediaStreamAudioSourceNode | null = null
  #native: NativePath | null = null
  /** Raised by every switch, so that a slow one sees that it was overtaken. */
  #generation = 0
  #isDisposed = false

  constructor() {
    for (const track of this.stream.getTracks()) afterTrackStop(track, () => this.dispose())
    this.ctx.resume().catch(() => {})
  }

  get isNative(): boolean {
    return this.#native !== null
  }

  get hasLoopback(): boolean {
    return this.#chromiumNode?.mediaStream.active ?? false
  }

  attachChromium(stream: MediaStream): void {
    if (this.#isDisposed) {
      stopTracks(stream)
      return
    }
    this.#chromiumNode = this.ctx.createMediaStreamSource(stream)
    if (!this.#native) this.#chromiumNode.connect(this.#dest)
    for (const track of stream.getAudioTracks()) {
      track.addEventListener('ended', () => {
        if (!this.#native) this.#endOutput()
      })
    }
  }

  async useNative(format: PcmFormat): Promise<void> {
    if (this.#isDisposed) return
    const generation = ++this.#generation
    const context = format.sampleRate === SAMPLE_RATE ? this.ctx : new AudioContext({ sampleRate: format.sampleRate })
    try {
      await context.audioWorklet.addModule(feederUrl)
      if (generation !== this.#generation) return
      this.#tearDownNative()
      this.#native = this.#buildNative(context, format.channels)
      this.#chromiumNode?.disconnect()
    } finally {
      if (context !== this.ctx && context !== this.#native?.context) void closeContext(context)
    }
  }

  /** Takes interleaved 32-bit floats. */
  pushPcm(bytes: Uint8Array): void {
    const count = Math.floor(bytes.byteLength / 4)
    if (!this.#native || count === 0) return
    const aligned = bytes.byteOffset % 4 === 0 ? bytes : bytes.slice()
    this.#native.feeder.port.postMessage(new Float32Array(aligned.buffer, aligned.byteOffset, count))
  }

  /** Ends the output when the loopback is gone: a silent stream would hide the loss. */
  useChromium(): void {
    this.#generation++
    this.#tearDownNative()
    if (this.#isDisposed) return
    if (this.hasLoopback) this.#chromiumNode?.connect(this.#dest)
    else this.#endOutput()
  }

  dispose(): void {
    if (this.#isDisposed) return
    this.#isDisposed = true
    this.#generation++
    try {
      this.onDispose?.()
    } catch (error) {
      console.warn('[SystemAudio] the owner failed at dispose:', error)
    }
    this.#tearDownNative()
    this.#chromiumNode?.disconnect()
    stopTracks(this.#chromiumNode?.mediaStream)
    void closeContext(this.ctx)
  }

  #buildNative(context: AudioContext, channels: number): NativePath {
    const feeder = new AudioWorkletNode(context, FEEDER_PROCESSOR, {
      numberOfInputs: 0,
      outputChannelCount: [channels],
      processorOptions: { channels },
    })
    let output: AudioNode = feeder
    if (context !== this.ctx) {
      const bridge = context.createMediaStreamDestination()
      feeder.connect(bridge)
      output = this.ctx.createMediaStreamSource(bridge.stream)
    }
    output.connect(this.#dest)
    return { feeder, output, context }
  }

  #tearDownNative(): void {
    const native = this.#native
    if (!native) return
    this.#native = null
    native.feeder.port.close()
    native.feeder.disconnect()
    native.output.disconnect()
    if (native.context !== this.ctx) void closeContext(native.context)
  }

  #endOutput(): void {
    for (const track of this.stream.getTracks()) endTrack(track)
    this.dispose()
  }
}
