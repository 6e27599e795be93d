import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { continueInRecording } from '@renderer/meeting/ai/ask/conversation'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { Mic } from 'lucide-react'
import { useNavigate } from 'react-router'
import { windowWords } from '../words'

export function NewMeetingButton() {
  const { t } = useT(windowWords)
  const navigate = useNavigate()
  function showStartScreen(): void {
    const { savedTranscriptId } = useMeetingSession.getState()
    if (savedTranscriptId) continueInRecording(savedTranscriptId)
    useMeetingStore.getState().reset()
    void navigate('/record?tab=meeting')
  }
  return (
    <Button onClick={showStartScreen}>
      <Mic />
      {t('meetingAppNewMeeting')}
    </Button>
  )
}
