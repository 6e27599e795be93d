/*
 * Plays the part of the sound capture, sending its events when the test asks for them. `feed`
 * gives ticks and PCM frames, while `endSource` and the switching methods report sources that
 * ended or were replaced. Frames come only while the graph is neither paused nor closed, and
 * `positionMs` advances with them alone. A new graph is paused, so `setPaused(false)` has to come
 * before the first frame.
 */
import {
  type CaptureGraph,
  type CaptureGraphEvents,
  type CaptureLeg,
  PCM_FRAME_MS,
  PCM_FRAME_SAMPLES,
  type SourceSwitch,
} from '@renderer/lib/audio/capture-graph'
import { Emitter } from '@shared/events'

/** A graph whose sound is fed by the test. Its context and tracks are real, and silent. */
export class FakeCaptureGraph extends Emitter<CaptureGraphEvents> implements CaptureGraph {
  readonly context = new AudioContext({ sampleRate: 48_000 })
  readonly savedStream = this.context.createMediaStreamDestination().stream
  readonly tracks: Record<CaptureLeg, MediaStreamTrack | null> = { microphone: null, system: null }
  readonly buses: Record<CaptureLeg, AudioNode | null> = { microphone: null, system: null }
  readonly levels = { microphone: 0, system: 0, mix: 0 }
  /** The device of each `switchMicDevice`. */
  readonly micSwitches: (string | undefined)[] = []
  systemFellBack = false
  micLabel: string | null = 'Fake microphone'
  micFellBack = false
  systemAudioPath: CaptureGraph['systemAudioPath'] = null
  echo: CaptureGraph['echo'] = 'off'
  savedDelay = 0
  positionMs = 0
  isPaused = true
  isClosed = false

  constructor(legs: CaptureLeg[] = ['microphone']) {
    super()
    for (const leg of legs) {
      this.tracks[leg] = this.#createTrack()
      this.buses[leg] = this.context.createGain()
    }
  }

  /** 100 ms of sound for each of `count`, with every sample at `value`. */
  feed(count = 1, value = 1000): void {
    // `isClosed` is checked in each round, because a listener may close the graph halfway through.
    for (let fed = 0; fed < count && !this.isClosed; fed++) {
      this.emit('tick')
      // A paused graph still ticks: `feed(3)` then gives three ticks, no frame, and an unchanged
      // position.
      if (this.isPaused) continue
      // Taken before the position moves on, so the first frame starts at 0 and the second at 100.
      const startMs = this.positionMs
      this.positionMs += PCM_FRAME_MS
      this.emit('frame', { samples: new Int16Array(PCM_FRAME_SAMPLES).fill(value), startMs })
    }
  }

  endSource(leg: CaptureLeg): void {
    // Stopping a track from code fires no `ended` event, so the graph's own event has to be sent
    // as well.
    this.tracks[leg]?.stop()
    this.emit('source-ended', leg)
  }

  setPaused(isPaused: boolean): void {
    // Setting the same value again sends no event, so `finish` is silent on a paused graph.
    if (isPaused === this.isPaused) return
    this.isPaused = isPaused
    this.emit('paused', isPaused)
  }

  readLevel(of: CaptureLeg | 'mix'): number {
    return this.levels[of]
  }

  async switchMicDevice(deviceId?: string): Promise<SourceSwitch> {
    this.micSwitches.push(deviceId)
    return this.#replace('microphone')
  }

  async returnToOwnMic(): Promise<void> {
    if (!this.micFellBack) return
    await this.switchMicDevice()
    this.micFellBack = false
  }

  async reacquireSystemLoopback(): Promise<SourceSwitch> {
    return this.#replace('system')
  }

  rebuildSavedMix(): ReturnType<CaptureGraph['rebuildSavedMix']> {
    // Read before `echo` changes. A second call finds `failed` and answers `plain-mix-rebuilt`.
    const hadCanceller = this.echo === 'on'
    if (hadCanceller) this.echo = 'failed'
    return hadCanceller ? 'aec-removed' : 'plain-mix-rebuilt'
  }

  async finish(): Promise<void> {
    this.setPaused(true)
  }

  async close(): Promise<void> {
    if (this.isClosed) return
    this.isClosed = true
    for (const track of Object.values(this.tracks)) track?.stop()
    await this.context.close()
  }

  #replace(leg: CaptureLeg): SourceSwitch {
    const track = this.#createTrack()
    // Stored before the event, so a listener that reads `tracks` gets the new one.
    this.tracks[leg] = track
    this.emit('source-replaced', leg)
    return { ok: true, label: track?.label ?? '' }
  }

  #createTrack(): MediaStreamTrack | null {
    return this.context.createMediaStreamDestination().stream.getAudioTracks()[0] ?? null
  }
}
