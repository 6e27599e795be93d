import { cloudAiDecision } from '@renderer/lib/ai/cloud-ai-gate'
import { useDesktopSetting } from '@renderer/lib/settings'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { useQuery } from '@tanstack/react-query'

/** For display only: each request asks again. Refetch it after the meeting's own choice has changed. */
export function useCloudAiDecision() {
  const meetingSessionId = useMeetingStore((meeting) => meeting.meetingSessionId)
  const setting = useDesktopSetting('local_recordings_ai')
  return useQuery({
    queryKey: ['meeting-ai', meetingSessionId, 'cloud-decision', setting],
    queryFn: () => cloudAiDecision({ meetingSessionId }, 'helpers'),
    staleTime: 0,
  })
}
