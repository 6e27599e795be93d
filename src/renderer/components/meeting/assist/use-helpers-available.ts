import { cloudAiDecision } from '@renderer/lib/ai/cloud-ai-gate'
import { getAIConsentState, getCachedAIConsentStatus, subscribeAIConsent } from '@renderer/lib/consent'
import { isLocalAiModel } from '@renderer/lib/local-mode/default-ai-model'
import { useDesktopSetting } from '@renderer/lib/settings'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { useQuery } from '@tanstack/react-query'
import { useSyncExternalStore } from 'react'

/** Whether helpers that start by themselves have anybody to ask. For display only: each run decides again. */
export function useHelpersAvailable(): boolean {
  const meetingSessionId = useMeetingStore((meeting) => meeting.meetingSessionId)
  const isPickedOnDevice = useMeetingStore((meeting) => isLocalAiModel(meeting.selectedModelId))
  const isOnDeviceByDefault = isLocalAiModel(useDesktopSetting('offline_default_ai_model'))
  const cloudAiSetting = useDesktopSetting('local_recordings_ai')
  const consent = useSyncExternalStore(subscribeAIConsent, getCachedAIConsentStatus)
  const mayUseCloud = useQuery({
    queryKey: ['meeting-ai', meetingSessionId, 'may-use-cloud', cloudAiSetting, consent],
    queryFn: async () =>
      (await getAIConsentState()).status === 'granted' &&
      (await cloudAiDecision({ meetingSessionId }, 'helpers')).allowed,
  })
  return isPickedOnDevice || isOnDeviceByDefault || mayUseCloud.data === true
}
