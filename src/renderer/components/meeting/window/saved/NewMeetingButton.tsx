import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { Mic } from 'lucide-react'
import { useNavigate } from 'react-router'
import { windowWords } from '../words'

export function NewMeetingButton() {
  const { t } = useT(windowWords)
  const navigate = useNavigate()
  function showStartScreen(): void {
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
