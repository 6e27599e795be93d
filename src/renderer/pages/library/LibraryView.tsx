import { PageTemplate } from '@renderer/components/page/PageTemplate'
import { Button } from '@renderer/components/ui/Button'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { friendlyErrorMessage } from '@renderer/lib/errors'
import { commonWords, useT } from '@renderer/lib/i18n'
import { isProvisional, useTranscripts } from '@renderer/lib/library/queries'
import { PLACES } from '@renderer/lib/navigation/places'
import { CloudOff } from 'lucide-react'
import { useMemo } from 'react'
import { Link } from 'react-router'
import { CountLine } from './CountLine'
import { RecordingList } from './RecordingList'
import { RowPlaceholders } from './RowPlaceholders'
import type { ListView } from './views'
import { libraryPageWords } from './words'

const CENTRED = 'my-auto pb-[12%]'

export function LibraryView({ view }: { view: ListView }) {
  const { t } = useT(libraryPageWords)
  const common = useT(commonWords)
  const list = useTranscripts()
  const { data, error, isFetching, refetch } = list
  const recordings = useMemo(() => data?.filter(view.includes) ?? [], [data, view])
  const tryAgain = { label: common.t('tryAgain'), onClick: () => void refetch(), loading: isFetching }

  function content() {
    if (recordings.length > 0) return <RecordingList key={view.title} label={t(view.title)} recordings={recordings} />
    if (isProvisional(list)) return <RowPlaceholders />
    if (!data) {
      const action = <Button onClick={tryAgain.onClick}>{tryAgain.label}</Button>
      const reason = friendlyErrorMessage(error)
      return (
        <EmptyState role="alert" title={t('libraryFailed')} description={reason} action={action} className={CENTRED} />
      )
    }
    const record = (
      <Button asChild>
        <Link to={PLACES.record.href}>{t(PLACES.record.label)}</Link>
      </Button>
    )
    return (
      <EmptyState accent title={t(view.empty[0])} description={t(view.empty[1])} action={record} className={CENTRED} />
    )
  }

  return (
    <PageTemplate
      fillsHeight
      title={t(view.title)}
      subtitle={<CountLine view={view} recordings={recordings} isProvisional={isProvisional(list)} />}
    >
      {error && data && (
        <NotificationBanner
          intent="info"
          icon={CloudOff}
          title={t('libraryStale')}
          action={tryAgain}
          className="mb-2"
        />
      )}
      {content()}
    </PageTemplate>
  )
}
