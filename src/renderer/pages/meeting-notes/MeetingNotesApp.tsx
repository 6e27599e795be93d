import { ComingPage } from '@renderer/components/page/ComingPage'
import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import { Link } from 'react-router'

export default function MeetingNotesApp() {
  const { t } = useT('desktop')
  return (
    <ComingPage
      title={t('comingNotes')}
      heading={t('comingNotesTitle')}
      description={t('comingNotesBody')}
      action={
        <Button asChild>
          <Link to={PLACES.home.href}>{t('goHome')}</Link>
        </Button>
      }
    />
  )
}
