/*
 * Joins a meeting's microphone and the computer's sound in one audio context and gives them out
 * twice, as PCM frames from a worklet and as a gated stream to record. Each source enters through
 * a bus that stays in place while the stream behind it is exchanged, so what hangs on the bus
 * needs no new connection. Changes of source share one routine that opens, swaps and then adopts.
 * Work that awaits must check afterwards whether the graph was closed or the microphone exchanged.
 * The graph begins paused, and `finish` has to come before `close` to get the processor's answer.
 */
import { launchValues } from '@renderer/lib/desktop'
import { LOOPBACK_LABEL } from '@shared/audio/loopback'
import { errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import type { Seconds } from '@shared/time/durations'
import {
  type CaptureGraph,
  type CaptureGraphEvents,
  type CaptureLeg,
  PCM_FRAME_MS,
  type SourceSwitch,
} from '../capture-graph'
import { listAudioInputs } from '../devices/inputs'
import type { AecAlgorithm, AecFault } from '../echo/protocol'
import { LevelMeter } from '../levels'
import { type MeetingMicrophone, nameDefaultInput, openMeetingMicrophone } from '../microphone/open'
import type { ConnectRecordingMix } from '../mix/meeting-mix'
import { MeetingMixer } from '../mix/meeting-mixer'
import { closeContext, endTrack, stopTracks } from '../release'
import { acquireSystemAudio, type SystemAudio } from '../system/acquire'
import { watchLinuxInputs } from './linux-input-watch'
import { type FromPcmProcessor, PCM_PROCESSOR, type ToPcmProcessor } from './pcm-protocol'
import { SourceBus } from './source-bus'

/** A context that has stopped running never answers. */
const FINISH_TIMEOUT_MS = 1000

declare global {
  interface AudioContext {
    setSinkId(sinkId: string | { type: 'none' }): Promise<void>
  }
}

/** It could not be opened, and `switchMicDevice` may bring it later. */
type MissingMicrophone = Partial<Omit<MeetingMicrophone, 'stream'>> & { stream: null }

export interface GraphInputs {
  microphone: MeetingMicrophone | MissingMicrophone | null
  system: SystemAudio | null
  /** The computer's sound, where it is still being opened. */
  joiningSystem?: Promise<SystemAudio | null>
  systemFellBack: boolean
  /** The canceller that is loaded onto the context. */
  aecAlgorithm: AecAlgorithm | null
  connectRecording?: ConnectRecordingMix
}

export class WebAudioGraph extends Emitter<CaptureGraphEvents> implements CaptureGraph {
  readonly savedStream: MediaStream
  systemFellBack: boolean
  /**
   * Where the next frame begins. It counts delivered frames and not the time passed, so it stands
   * still while the processor sends `idle`.
   */
  positionMs = 0
  isPaused = true
  /**
   * A leg that is null stays out for good, because `#replace` refuses it. A bus without a stream
   * can still receive one later.
   */
  readonly #legs: Record<CaptureLeg, SourceBus | null>
  readonly #pcm: AudioWorkletNode
  readonly #savedGain: GainNode
  readonly #savedMeter: LevelMeter
  readonly #mixer: MeetingMixer
  readonly #closing = new AbortController()
  /**
   * Exchanged as a whole and not changed in place, so a task that has awaited can tell by identity
   * whether its microphone is still the current one.
   */
  #microphone: GraphInputs['microphone']
  #system: SystemAudio | null
  #finished: Promise<void> | undefined
  /**
   * Resolves the promise of `finish`. It does nothing until then, so `close` can call it at any
   * time.
   */
  #onFinished = () => {}
  #closed: Promise<void> | undefined

  /** Owns the context, which has the PCM processor's module, and the streams. */
  constructor(
    readonly context: AudioContext,
    { microphone, system, joiningSystem, systemFellBack, aecAlgorithm, connectRecording }: GraphInputs,
  ) {
    super()
    this.systemFellBack = systemFellBack
    this.#microphone = microphone
    this.#system = system
    this.#legs = {
      microphone:
        microphone && new SourceBus(context, microphone.stream, () => this.emit('source-ended', 'microphone')),
      system:
        system || joiningSystem
          ? new SourceBus(context, system?.stream ?? null, () => this.emit('source-ended', 'system'))
          : null,
    }

    // Explicit mono makes the context mix a source of any channel count down to one before the
    // processor or the recorder gets it.
    const mono = { channelCount: 1, channelCountMode: 'explicit' } as const
    this.#pcm = new AudioWorkletNode(context, PCM_PROCESSOR, { ...mono, numberOfOutputs: 0 })
    this.#pcm.port.onmessage = ({ data }) => this.#onPcmMessage(data)
    // Also for a single source: a file of the raw track would begin with the device's first sound, not with the clock.
    const destination = new MediaStreamAudioDestinationNode(context, mono)
    this.savedStream = destination.stream
    // Has to agree with the initial `isPaused`: the first `setPaused(false)` opens the gain, and a
    // `setPaused(true)` before it returns early.
    this.#savedGain = new GainNode(context, { gain: 0 })
    this.#savedGain.connect(destination)
    this.#savedMeter = new LevelMeter(this.#savedGain)

    const { microphone: mic, system: sys } = this.buses
    const destinations = { engineDest: this.#pcm, recorderDest: this.#savedGain, connectRecording }
    const onEchoFault = (fault: AecFault) => this.emit('echo-fault', fault)
    this.#mixer = new MeetingMixer({ ctx: context, mic, sys, ...destinations, onEchoFault }, aecAlgorithm)
    if (microphone?.stream && microphone.naming) void this.#nameMicrophone(microphone, microphone.naming)
    // The system bus exists already without a stream, so the mixer is wired to it now and the
    // sound can join later.
    if (joiningSystem) void this.#joinSystem(joiningSystem)
    context.addEventListener('statechange', () => this.#keepRunning().catch(() => {}))
    if (launchValues.platform === 'linux') void watchLinuxInputs(this, this.#closing.signal)
  }

  get tracks() {
    return { microphone: this.#legs.microphone?.track ?? null, system: this.#legs.system?.track ?? null }
  }

  get buses() {
    return { microphone: this.#legs.microphone?.node ?? null, system: this.#legs.system?.node ?? null }
  }

  get micLabel(): string | null {
    // An empty label counts as no label, hence `||` and not `??`.
    return this.#microphone?.label || null
  }

  get micFellBack(): boolean {
    return this.#microphone?.fellBack ?? false
  }

  get systemAudioPath(): CaptureGraph['systemAudioPath'] {
    return this.#system?.getPath() ?? null
  }

  get echo(): CaptureGraph['echo'] {
    return this.#mixer.echo
  }

  get savedDelay(): Seconds {
    return this.context.baseLatency + this.#mixer.echoDelay
  }

  setPaused(isPaused: boolean): void {
    // After `finish` or `close` the state is frozen, so a late resume cannot let sound into a
    // recording that is being completed.
    if (isPaused === this.isPaused || this.#finished || this.#closed) return
    this.isPaused = isPaused
    this.#savedGain.gain.value = isPaused ? 0 : 1
    this.#tellProcessor({ type: 'pause', isPaused })
    this.emit('paused', isPaused)
  }

  readLevel(of: CaptureLeg | 'mix'): number {
    // Only the mix reads 0 in a pause. The legs are still measured, so a caller can see that a
    // microphone works before it resumes.
    if (of === 'mix' && this.isPaused) return 0
    const meter = of === 'mix' ? this.#savedMeter : this.#legs[of]?.meter
    // `|| 0` covers both a leg without a bus and a reading of NaN.
    return Math.min(1, meter?.readRms() || 0)
  }

  /**
   * Without an argument it asks for the wanted device again, also while another one stands in for
   * it.
   */
  switchMicDevice(deviceId = this.#microphone?.wantedId): Promise<SourceSwitch> {
    return this.#replaceMicrophone(() => this.#openMicrophone(deviceId))
  }

  async returnToOwnMic(): Promise<void> {
    const present = this.#microphone
    if (!present?.fellBack) return
    // Looks for the device in the list first, so that nothing is opened while it is still
    // unplugged.
    const isConnected = (await listAudioInputs()).some(({ deviceId }) => deviceId === present.wantedId)
    if (!isConnected) return
    await this.#replaceMicrophone(async () => {
      // Another program may hold it for hours, and to open the default one starts a program that tells its name.
      const microphone = await this.#openMicrophone(present.wantedId, false)
      if (this.#microphone === present) return microphone
      // The person has chosen another one meanwhile.
      stopTracks(microphone.stream)
      // Null makes `#replace` answer `unavailable` and leaves the bus with the stream it has.
      return null
    })
  }

  reacquireSystemLoopback(): Promise<SourceSwitch> {
    return this.#replaceSystem(acquireSystemAudio)
  }

  /** Takes the name of the input to which the sound server has moved the default microphone's stream. */
  async nameMovedMicrophone(inputs: string[]): Promise<void> {
    const microphone = this.#microphone
    if (!microphone?.stream || !microphone.isDefault) return
    const label = await nameDefaultInput(false)
    if (!label || label === microphone.label || !inputs.includes(label)) return
    // The graph may have closed or changed its microphone during the await, and the name belongs
    // to the earlier one.
    if (this.#closed || this.#microphone !== microphone) return
    this.#microphone = { ...microphone, label }
    this.emit('microphone-named')
  }

  #openMicrophone(deviceId: string | undefined, mayFallBack = true): Promise<MeetingMicrophone> {
    return openMeetingMicrophone(deviceId, { besideSystemAudio: this.#legs.system !== null, mayFallBack })
  }

  #replaceMicrophone(open: () => Promise<MeetingMicrophone | null>): Promise<SourceSwitch> {
    return this.#replace('microphone', open, (microphone) => {
      this.#microphone = microphone
      return microphone.label
    })
  }

  #replaceSystem(open: () => Promise<SystemAudio | null>): Promise<SourceSwitch> {
    return this.#replace('system', open, (system) => {
      this.#system = system
      // The bus has the new stream by now, so this is the new track's label.
      return this.tracks.system?.label ?? ''
    })
  }

  rebuildSavedMix(): ReturnType<CaptureGraph['rebuildSavedMix']> {
    return this.#mixer.rebuild()
  }

  finish(): Promise<void> {
    // Must come before `#finished` is set, because `setPaused` does nothing from then on.
    this.setPaused(true)
    // Repeated calls share one promise. It settles with the processor's `finished`, with `close`
    // or after the timeout, whichever is first; resolving it again has no effect.
    this.#finished ??= new Promise((resolve) => {
      if (this.#closed) return resolve()
      this.#onFinished = resolve
      this.#tellProcessor({ type: 'finish' })
      setTimeout(resolve, FINISH_TIMEOUT_MS)
    })
    return this.#finished
  }

  close(): Promise<void> {
    if (this.#closed) return this.#closed
    this.#closing.abort()
    for (const leg of Object.values(this.#legs)) leg?.release()
    this.#mixer.dispose()
    this.#pcm.port.onmessage = null
    // The port no longer listens, so a `finish` that is still waiting would otherwise last until
    // its timeout.
    this.#onFinished()
    this.#closed = closeContext(this.context)
    return this.#closed
  }

  /** A context stops together with its output. Nobody listens to this one, so it can do without, and the clock goes on. */
  async #keepRunning(): Promise<void> {
    // Closing and the `resume` below change the state too and bring us back here. This check ends
    // the loop.
    if (this.#closed || this.context.state === 'running') return
    await this.context.setSinkId({ type: 'none' })
    await this.context.resume()
  }

  async #nameMicrophone(microphone: MeetingMicrophone, naming: Promise<string | null>): Promise<void> {
    const label = await naming
    if (!label || this.#closed || this.#microphone !== microphone) return
    // With another microphone connected, Linux may still have our loopback device as the default input.
    if (label.startsWith(LOOPBACK_LABEL)) {
      // This stream would carry the computer's sound as if it were the microphone's, so it is
      // ended and gets no name.
      for (const track of microphone.stream.getTracks()) endTrack(track)
      return
    }
    this.#microphone = { ...microphone, label }
    this.emit('microphone-named')
  }

  async #joinSystem(opening: Promise<SystemAudio | null>): Promise<void> {
    // Handing the pending promise to `#replace` also covers a graph that closes meanwhile: the
    // stream that arrives late is stopped there.
    const { ok } = await this.#replaceSystem(() => opening)
    if (ok || this.#closed) return
    // What is connected to it hears silence from here on.
    this.#legs.system = null
    // Set before the event, so that listeners already read the new value.
    this.systemFellBack = true
    this.emit('system-fell-back')
  }

  /** `adopt` runs once the new source is in place, and returns its label. */
  async #replace<Source extends { stream: MediaStream }>(
    leg: CaptureLeg,
    open: () => Promise<Source | null>,
    adopt: (source: Source) => string,
  ): Promise<SourceSwitch> {
    // Failures to open or connect come back as `ok: false` instead of a rejection. The bus is
    // touched only after the new source is open, so a failed opening leaves the old one playing.
    const bus = this.#legs[leg]
    if (!bus || this.#closed) return { ok: false, reason: 'not-capturing' }
    let source: Source | null = null
    try {
      source = await open()
      if (!source) return { ok: false, reason: 'unavailable' }
      // Thrown and not returned, so that the `catch` stops the stream that was just opened.
      // Otherwise the device would stay in use after the graph is gone.
      if (this.#closed) throw new Error('not-capturing')
      bus.replace(source.stream)
    } catch (error) {
      stopTracks(source?.stream)
      return { ok: false, reason: errorMessage(error) }
    }
    const label = adopt(source)
    this.emit('source-replaced', leg)
    return { ok: true, label }
  }

  #onPcmMessage(message: FromPcmProcessor): void {
    if (message.type === 'finished') {
      this.#onFinished()
      return
    }
    // Sent for `idle` messages too, so listeners keep their beat during a pause, when no frame
    // follows.
    this.emit('tick')
    if (message.type === 'idle') return
    const startMs = this.positionMs
    // Moved on before the event is sent, while the frame keeps its own start: the first has 0, the
    // third 2 × `PCM_FRAME_MS`.
    this.positionMs += PCM_FRAME_MS
    this.emit('frame', { samples: new Int16Array(message.buffer), startMs })
  }

  #tellProcessor(message: ToPcmProcessor): void {
    this.#pcm.port.postMessage(message)
  }
}
