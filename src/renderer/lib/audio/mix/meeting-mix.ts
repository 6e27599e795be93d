/** Transcription gets a neutral sum. In the saved file that would leave the other side far quieter than the microphone. */

import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { errorMessage } from '@shared/errors'
import { buildMonoSumGraph } from '../echo/mono-sum'
import type { AecFault } from '../echo/protocol'
import type { LeaveBreadcrumb } from '../echo/reports'
import { createSystemLoudnessLeveler, type LevelerConfig, type SystemLoudnessLeveler } from './leveler'

const MEETING_RECORDING_SYSTEM_LEVELER: Partial<LevelerConfig> = {
  targetDb: -18,
  maxGainDb: 12,
  speechGate: { windowMs: 3000, relativeDb: 10 },
}

/** The legs of a recording that has at least one of them, and where the saved file is fed. */
export interface RecordingMixTargets {
  ctx: BaseAudioContext
  mic: AudioNode | null
  sys: AudioNode | null
  recorderDest?: AudioNode
}

/** Mixes the legs for the saved file. Whatever it returns is disposed of before the legs are mixed again. */
export type ConnectRecordingMix = (targets: RecordingMixTargets) => Pick<SystemLoudnessLeveler, 'dispose'> | null

export interface MeetingMixTargets extends RecordingMixTargets {
  /** Feeds transcription. */
  engineDest: AudioNode
  /** Without one, the saved file gets a meeting's mix. */
  connectRecording?: ConnectRecordingMix
  onEchoFault?(fault: AecFault): void
}

interface MixDependencies {
  createLeveler?: typeof createSystemLoudnessLeveler
  breadcrumb?: LeaveBreadcrumb
}

/** The microphone as it is, plus the levelled computer sound. Null when that could not be levelled. */
function buildMeetingRecordingMix(
  context: BaseAudioContext,
  microphone: AudioNode,
  system: AudioNode,
  { createLeveler = createSystemLoudnessLeveler, breadcrumb = recordingBreadcrumb }: MixDependencies = {},
): { output: AudioNode; systemLeveler: SystemLoudnessLeveler } | null {
  let systemLeveler: SystemLoudnessLeveler | undefined
  try {
    systemLeveler = createLeveler(context, system, MEETING_RECORDING_SYSTEM_LEVELER)
    systemLeveler.start()
    return { output: buildMonoSumGraph(context, [microphone, systemLeveler.output]).sum, systemLeveler }
  } catch (error) {
    systemLeveler?.dispose()
    console.warn('[MeetingRecordingMix] could not level the computer sound; saving the plain mix:', error)
    breadcrumb('meeting_recording_mix_unleveled', { error: shortText(error) }, 'warning')
    return null
  }
}

/** Connects the saved file's sum of the legs, a plain one if need be. */
export function connectRecordingMix(
  { ctx, mic, sys, recorderDest }: RecordingMixTargets,
  dependencies?: MixDependencies,
): ReturnType<ConnectRecordingMix> {
  if (!recorderDest) return null
  const mix = mic && sys && buildMeetingRecordingMix(ctx, mic, sys, dependencies)
  const output = mix?.output ?? plainSum({ ctx, mic, sys })
  output.connect(recorderDest)
  return {
    dispose() {
      mix?.systemLeveler.dispose()
      output.disconnect()
    },
  }
}

/** Feeds both destinations without echo cancellation. Returns the saved file's mix. */
export function connectPlainMix(targets: MeetingMixTargets) {
  plainSum(targets).connect(targets.engineDest)
  const { connectRecording = connectRecordingMix } = targets
  return connectRecording(targets)
}

/** For a canceller that has failed for good. Returns the saved file's mix, which replaces the previous one. Never throws. */
export function dropMeetingAecToPlainMix(
  targets: MeetingMixTargets,
  aecNode: AudioNode,
  previousMix: ReturnType<ConnectRecordingMix>,
  reason: string,
): ReturnType<ConnectRecordingMix> {
  aecNode.disconnect()
  previousMix?.dispose()
  try {
    const mix = connectPlainMix(targets)
    console.warn(`[MeetingRecordingMix] AEC failed (${reason}); recording a plain mix from here on`)
    recordingBreadcrumb('meeting_aec_dropped_to_plain_mix', { reason }, 'error')
    return mix
  } catch (error) {
    console.error('[MeetingRecordingMix] plain-mix rebuild failed:', error)
    recordingBreadcrumb('meeting_aec_plain_mix_failed', { reason, error: shortText(error) }, 'error')
    return null
  }
}

function plainSum({ ctx, mic, sys }: RecordingMixTargets): AudioNode {
  return buildMonoSumGraph(
    ctx,
    [mic, sys].filter((leg) => leg !== null),
  ).sum
}

function shortText(error: unknown): string {
  return errorMessage(error).slice(0, 200)
}
