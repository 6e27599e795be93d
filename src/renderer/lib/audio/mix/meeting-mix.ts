/** Transcription gets a neutral sum. In the saved file that would leave the other side far quieter than the microphone. */

import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { errorMessage } from '@shared/errors'
import { buildMonoSumGraph } from '../echo/mono-sum'
import type { LeaveBreadcrumb } from '../echo/reports'
import { createSystemLoudnessLeveler, type LevelerConfig, type SystemLoudnessLeveler } from './leveler'

export const MEETING_RECORDING_SYSTEM_LEVELER: Partial<LevelerConfig> = {
  targetDb: -18,
  maxGainDb: 12,
  speechGate: { windowMs: 3000, relativeDb: 10 },
}

export interface MeetingMixTargets {
  ctx: BaseAudioContext
  mic: AudioNode
  sys: AudioNode
  /** Feeds transcription. */
  engineDest: AudioNode
  /** Feeds the saved file. */
  recorderDest?: AudioNode
}

interface MixDependencies {
  createLeveler?: typeof createSystemLoudnessLeveler
  breadcrumb?: LeaveBreadcrumb
}

/** The microphone as it is, plus the levelled computer sound. Null when that could not be levelled. */
export function buildMeetingRecordingMix(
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

/** Connects the saved file's sum of the two legs, a plain one if need be. Returns its running leveler. */
export function connectRecordingMix(
  { ctx, mic, sys, recorderDest }: Omit<MeetingMixTargets, 'engineDest'>,
  dependencies?: MixDependencies,
): SystemLoudnessLeveler | null {
  if (!recorderDest) return null
  const mix = buildMeetingRecordingMix(ctx, mic, sys, dependencies)
  const output = mix?.output ?? buildMonoSumGraph(ctx, [mic, sys]).sum
  output.connect(recorderDest)
  return mix?.systemLeveler ?? null
}

/** Feeds both destinations without echo cancellation. Returns the saved file's running leveler. */
export function connectPlainMix(targets: MeetingMixTargets, dependencies?: MixDependencies) {
  buildMonoSumGraph(targets.ctx, [targets.mic, targets.sys]).sum.connect(targets.engineDest)
  return connectRecordingMix(targets, dependencies)
}

/** For a canceller that has failed for good. Returns the leveler that replaces the previous one. Never throws. */
export function dropMeetingAecToPlainMix(
  targets: MeetingMixTargets,
  aecNode: AudioNode,
  previousLeveler: SystemLoudnessLeveler | null,
  reason: string,
  breadcrumb: LeaveBreadcrumb = recordingBreadcrumb,
): SystemLoudnessLeveler | null {
  aecNode.disconnect()
  previousLeveler?.dispose()
  try {
    const leveler = connectPlainMix(targets, { breadcrumb })
    console.warn(`[MeetingRecordingMix] AEC failed (${reason}); recording a plain mix from here on`)
    breadcrumb('meeting_aec_dropped_to_plain_mix', { reason }, 'error')
    return leveler
  } catch (error) {
    console.error('[MeetingRecordingMix] plain-mix rebuild failed:', error)
    breadcrumb('meeting_aec_plain_mix_failed', { reason, error: shortText(error) }, 'error')
    return null
  }
}

function shortText(error: unknown): string {
  return errorMessage(error).slice(0, 200)
}
