import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import { NOTES_ROUTE } from '@renderer/lib/navigation/notes-panel'
import { MEETING_PAGE_ROUTE } from '@renderer/meeting/state/active-meeting'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { Maximize2, Minimize2 } from 'lucide-react'
import { useNavigate } from 'react-router'
import { windowWords } from './words'

/** Between the Record page and the notes page, which the main window has for a meeting. They are one stop for Back. */
export function PageSwitch({ isNotesPage }: { isNotesPage: boolean }) {
  const { t } = useT(windowWords)
  const navigate = useNavigate()
  // A start that fails is explained on the Record page.
  const isStarting = useMeetingStore((meeting) => meeting.awaitingCapture)
  const go = (route: string) => () => void navigate(route, { replace: true })

  return isNotesPage ? (
    <Button size="sm" variant="ghost" onClick={go(MEETING_PAGE_ROUTE)}>
      <Minimize2 />
      {t('meetingAppLeaveNotesPage')}
    </Button>
  ) : (
    <IconButton size="sm" disabled={isStarting} label={t('meetingAppOpenNotesPage')} onClick={go(NOTES_ROUTE)}>
      <Maximize2 />
    </IconButton>
  )
}
