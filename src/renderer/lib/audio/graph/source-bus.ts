import { LevelMeter } from '../levels'
import { stopTracks } from '../release'

/** One leg of the graph. What is connected to `node` stays connected when the source behind it is replaced. */
export class SourceBus {
  readonly node: GainNode
  readonly meter: LevelMeter
  #source: MediaStreamAudioSourceNode | null

  constructor(
    private readonly context: AudioContext,
    /** Null for one that comes later, with `replace`. */
    stream: MediaStream | null,
    private readonly onEnded: () => void,
  ) {
    this.node = new GainNode(context, { channelCount: 1, channelCountMode: 'explicit' })
    this.meter = new LevelMeter(this.node)
    this.#source = stream && this.#connect(stream)
  }

  get track(): MediaStreamTrack | null {
    return this.#source?.mediaStream.getAudioTracks()[0] ?? null
  }

  replace(stream: MediaStream): void {
    const next = this.#connect(stream)
    this.release()
    this.#source = next
  }

  release(): void {
    this.track?.removeEventListener('ended', this.onEnded)
    this.#source?.disconnect()
    stopTracks(this.#source?.mediaStream)
  }

  #connect(stream: MediaStream): MediaStreamAudioSourceNode {
    const source = this.context.createMediaStreamSource(stream)
    source.connect(this.node)
    stream.getAudioTracks()[0]?.addEventListener('ended', this.onEnded)
    return source
  }
}
