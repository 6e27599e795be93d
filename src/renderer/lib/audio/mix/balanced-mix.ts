import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { errorMessage } from '@shared/errors'
import type { CaptureLeg } from '../capture-graph'
import { buildMonoSumGraph } from '../echo/mono-sum'
import { createSystemLoudnessLeveler, type LevelerConfig } from './leveler'
import type { ConnectRecordingMix } from './meeting-mix'

/** What happens to a source on its way into the saved file. */
export interface LegVolume {
  leveler: Partial<LevelerConfig> | null
  /** Behind the leveler. */
  gain: number
}

/** A mix whose loudness and balance the person has chosen. A source that can't be levelled goes in as it is. */
export function balancedMix(volumes: Record<CaptureLeg, LegVolume>): ConnectRecordingMix {
  function connectLeg(context: BaseAudioContext, input: AudioNode, leg: CaptureLeg) {
    const { leveler: config, gain } = volumes[leg]
    const volume = new GainNode(context, { gain })
    try {
      if (config) {
        const leveler = createSystemLoudnessLeveler(context, input, config)
        leveler.start()
        leveler.output.connect(volume)
        return { output: volume, dispose: () => leveler.dispose() }
      }
    } catch (error) {
      console.warn(`[AudioMix] the ${leg} could not be levelled:`, error)
      recordingBreadcrumb('audio_mix_unleveled', { leg, error: errorMessage(error) }, 'warning')
    }
    input.connect(volume)
    return { output: volume, dispose: () => input.disconnect(volume) }
  }

  return ({ ctx, mic, sys, recorderDest }) => {
    if (!recorderDest) return null
    const legs = [mic && connectLeg(ctx, mic, 'microphone'), sys && connectLeg(ctx, sys, 'system')].filter(
      (leg) => leg !== null,
    )
    const { sum } = buildMonoSumGraph(
      ctx,
      legs.map(({ output }) => output),
    )
    sum.connect(recorderDest)
    return {
      dispose() {
        for (const leg of legs) leg.dispose()
        sum.disconnect()
      },
    }
  }
}
