import { launchValues } from '@renderer/lib/desktop'
import { takePendingAec3Engine } from './aec3/context-engines'
import type { Aec3Stats } from './aec3/protocol'
import { computeBalanceGains, manualSystemGain } from './balance'
import { loadedModules } from './load'
import { buildMonoSumGraph } from './mono-sum'
import {
  AEC_PROCESSOR,
  AEC_SAMPLE_RATE,
  type AecAlgorithm,
  type AecFault,
  aec3DelaySamples,
  type FromProcessor,
  type ToProcessor,
} from './protocol'
import { type LeaveBreadcrumb, reportAec3Runtime, reportMdfWasmFailure } from './reports'

/** On Linux the microphone arrives up to 24 ms before the computer's sound, and no canceller removes such an echo. */
const LINUX_MICROPHONE_DELAY_SECONDS = 0.04

export interface Leveler {
  output: AudioNode
  start(): void
  dispose(): void
}

export interface WireOptions {
  onFault?(fault: AecFault): void
  systemLeveler?(context: BaseAudioContext, input: AudioNode): Leveler
  micSystemBalance?: number
  systemManualGainDb?: number
}

interface WiredAec {
  output: GainNode
  aecNode: AudioWorkletNode
  /** The two legs behind the canceller, for a second mix of them. */
  microphoneLeg: AudioNode
  systemLeg: AudioNode
  systemLeveler?: Leveler
}

/**
 * Removes the echo of the computer's sound from the microphone, and adds the two into one channel. `loadAecWorklet`
 * comes first. At the end the caller disconnects `aecNode` and disposes of the leveler.
 */
export function wireAecMonoSum(
  context: BaseAudioContext,
  microphone: AudioNode,
  system: AudioNode,
  algorithm: AecAlgorithm,
  breadcrumb: LeaveBreadcrumb,
  options: WireOptions = {},
): WiredAec {
  const aecNode = createProcessorNode(context, algorithm, breadcrumb)
  reportProcessorMessages(aecNode, breadcrumb, options.onFault)

  // The reference stays raw: a gain that changes on it would look like a room that changes.
  const merger = new ChannelMergerNode(context, { numberOfInputs: 2 })
  delayOnLinux(context, microphone).connect(merger, 0, 0)
  system.connect(merger, 0, 1)
  const splitter = new ChannelSplitterNode(context, { numberOfOutputs: 2 })
  merger.connect(aecNode).connect(splitter)

  const { micGain, sysGain } = computeBalanceGains(options.micSystemBalance ?? 0)
  const systemGain = options.systemLeveler ? 1 : manualSystemGain(sysGain, options.systemManualGainDb ?? 0)
  const microphoneLeg = splitter.connect(new GainNode(context, { gain: micGain }), 0)
  const systemLeg = splitter.connect(new GainNode(context, { gain: systemGain }), 1)
  const systemLeveler = options.systemLeveler?.(context, systemLeg)
  systemLeveler?.start()

  const { sum } = buildMonoSumGraph(context, [microphoneLeg, systemLeveler?.output ?? systemLeg])
  return { output: sum, aecNode, microphoneLeg, systemLeg, ...(systemLeveler && { systemLeveler }) }
}

/** How long the canceller delays the sound. `bufferSeconds` is the context's `baseLatency`. */
export function aecPipelineLatencySec(
  algorithm: AecAlgorithm,
  sampleRate = AEC_SAMPLE_RATE,
  bufferSeconds = 0,
): number {
  return algorithm === 'webrtc-aec3' && sampleRate > 0 ? aec3DelaySamples(bufferSeconds) / sampleRate : 0
}

function tellAecProcessor(aecNode: AudioWorkletNode, message: ToProcessor): void {
  aecNode.port.postMessage(message)
}

function delayOnLinux(context: BaseAudioContext, microphone: AudioNode): AudioNode {
  if (launchValues.platform !== 'linux') return microphone
  return microphone.connect(new DelayNode(context, { delayTime: LINUX_MICROPHONE_DELAY_SECONDS }))
}

function createProcessorNode(
  context: BaseAudioContext,
  algorithm: AecAlgorithm,
  breadcrumb: LeaveBreadcrumb,
): AudioWorkletNode {
  const { nlms, mdf } = loadedModules.get(context) ?? {}
  const delaySamples = aec3DelaySamples(context instanceof AudioContext ? context.baseLatency : 0)
  const node = new AudioWorkletNode(context, AEC_PROCESSOR, {
    outputChannelCount: [2],
    channelCount: 2,
    channelCountMode: 'explicit',
    channelInterpretation: 'discrete',
    processorOptions: algorithm === 'webrtc-aec3' ? { delaySamples } : { module: nlms },
  })
  if (algorithm === 'speex-mdf' && mdf) tellAecProcessor(node, { type: 'wasm-binary', bytes: mdf })
  if (algorithm === 'webrtc-aec3') attachAec3Engine(context, node, breadcrumb)
  return node
}

function attachAec3Engine(context: BaseAudioContext, node: AudioWorkletNode, breadcrumb: LeaveBreadcrumb): void {
  const engine = takePendingAec3Engine(context)
  if (!engine) {
    tellAecProcessor(node, { type: 'aec3-failed', message: 'aec3-no-engine' })
    return
  }
  let hasFailed = false
  const onFailure = (message: string) => {
    engine.terminate()
    if (!hasFailed) reportAec3Runtime(message, breadcrumb)
    hasFailed = true
  }
  engine.attach(node, { onFailure, onStats: logAec3Stats })
  // The bridge gives up by itself on a worker that stalls.
  node.port.addEventListener('message', ({ data }: MessageEvent<FromProcessor>) => {
    if (data.type === 'aec-fault') onFailure(data.message ?? '')
  })
}

function logAec3Stats({ frames, erleDb, delayMs, busyMs, maxFrameMs, errors }: Aec3Stats): void {
  const echo = `erle=${erleDb?.toFixed(1) ?? '-'}dB delay=${delayMs ?? '-'}ms`
  const load = `busy=${Math.round(busyMs)}ms/5s max-frame=${maxFrameMs.toFixed(2)}ms`
  console.info(`[AEC3] frames=${frames} ${echo} ${load} errors=${errors}`)
}

function reportProcessorMessages(
  node: AudioWorkletNode,
  breadcrumb: LeaveBreadcrumb,
  onFault: WireOptions['onFault'],
): void {
  let hasReportedMdf = false
  node.port.onmessage = ({ data }: MessageEvent<FromProcessor>) => {
    if (data.type === 'aec-fault') {
      const { reason, nonFiniteInputs, filterResets, message = '' } = data
      const fault = { reason, nonFiniteInputs, filterResets, message }
      breadcrumb('aec_worklet_fault', fault, 'warning')
      onFault?.(fault)
      return
    }
    console.info(`[AEC] ${JSON.stringify(data)}`)
    if (data.algorithm !== 'speex-mdf' || data.state !== 'failed' || hasReportedMdf) return
    hasReportedMdf = true
    reportMdfWasmFailure('worklet_failed_state', null, breadcrumb)
  }
  node.onprocessorerror = ({ message = '' }) => {
    console.error('[AEC] the processor died and is silent from now on:', message)
    breadcrumb('aec_processorerror', { message }, 'error')
    onFault?.({ reason: 'processorerror', message })
  }
}
