import { ComingPage } from '@renderer/components/page/ComingPage'
import { GoHomeButton } from '@renderer/components/page/GoHomeButton'
import { useT } from '@renderer/lib/i18n'
import { meetingNotesWords } from './words'

export default function MeetingNotesApp() {
  const { t } = useT(meetingNotesWords)
  return (
    <ComingPage
      title={t('comingNotes')}
      heading={t('comingNotesTitle')}
      description={t('comingNotesBody')}
      action={<GoHomeButton />}
    />
  )
}
