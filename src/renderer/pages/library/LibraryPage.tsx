import { PageTemplate } from '@renderer/components/page/PageTemplate'
import { Button } from '@renderer/components/ui/Button'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { recordingHref } from '@renderer/lib/hand-over'
import { useT } from '@renderer/lib/i18n'
import { useTranscripts } from '@renderer/lib/library/queries'
import { PLACES } from '@renderer/lib/navigation/places'
import { Link } from 'react-router'

const NEWEST_SHOWN = 100

export default function LibraryPage() {
  const { t } = useT('desktop')
  const { data: recordings } = useTranscripts()
  const toHome = (
    <Button asChild>
      <Link to={PLACES.home.href}>{t('goHome')}</Link>
    </Button>
  )
  return (
    <PageTemplate title={t('v2ShellAllRecordings')}>
      {recordings?.length === 0 && <EmptyState accent title={t('homeRecordings', { count: 0 })} action={toHome} />}
      {recordings?.slice(0, NEWEST_SHOWN).map(({ id, fileName }) => (
        <Link
          key={id}
          to={recordingHref(id)}
          className="-mx-3 block truncate rounded-row p-3 font-label hover:bg-hover"
        >
          <bdi>{fileName}</bdi>
        </Link>
      ))}
    </PageTemplate>
  )
}
