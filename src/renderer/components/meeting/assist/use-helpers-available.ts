import { useAIConsentStatus } from '@renderer/lib/consent/use-consent'
import { isLocalAiModel } from '@renderer/lib/local-mode/default-ai-model'
import { readyLocalLlmIds } from '@renderer/lib/local-mode/language-models'
import { useModelStates } from '@renderer/lib/local-mode/model-states'
import { useDesktopSetting } from '@renderer/lib/settings'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { useCloudAiDecision } from './use-cloud-ai-decision'

/** Whether helpers that start by themselves have anybody to ask. For display only: each run decides again. */
export function useHelpersAvailable(): boolean {
  const isPickedOnDevice = useMeetingStore((meeting) => isLocalAiModel(meeting.selectedModelId))
  const isOnDeviceByDefault = isLocalAiModel(useDesktopSetting('offline_default_ai_model'))
  const isCloudAllowed = useCloudAiDecision().data?.allowed === true
  const consent = useAIConsentStatus()
  const hasModelHere = readyLocalLlmIds(useModelStates().states).length > 0
  if (isPickedOnDevice || isOnDeviceByDefault) return true
  return consent === 'denied' ? hasModelHere : isCloudAllowed && consent === 'granted'
}
