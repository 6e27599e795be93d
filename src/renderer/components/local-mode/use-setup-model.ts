import { useHardwareProfile } from '@renderer/lib/local-mode/hardware'
import { useModelManifest } from '@renderer/lib/local-mode/manifest'
import { statusOf, useModelStatesStore } from '@renderer/lib/local-mode/model-states'
import { recommendSpeechModel } from '@renderer/lib/local-mode/speech-model'

/** The speech model that the set-up fetches, and its status. Both are null until it is known. */
export function useSetupModel({ enabled = true } = {}) {
  const { manifest } = useModelManifest({ enabled })
  const hardware = useHardwareProfile({ enabled })
  const model = hardware.loading ? null : recommendSpeechModel(manifest?.models ?? [], hardware.profile)
  const status = useModelStatesStore((models) => model && statusOf(model.id, models))
  return { model, status }
}
