import { PageTemplate } from '@renderer/components/page/PageTemplate'
import { readerWords } from '@renderer/components/reader/words'
import { Button } from '@renderer/components/ui/Button'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { friendlyErrorMessage } from '@renderer/lib/errors'
import { statusOf } from '@renderer/lib/errors/friendly'
import { commonWords, useT } from '@renderer/lib/i18n'
import { useTranscript } from '@renderer/lib/library/detail'
import { isLocalTranscriptNotFound } from '@renderer/lib/library/local-detail'
import { useTranscripts } from '@renderer/lib/library/queries'
import { PLACES } from '@renderer/lib/navigation/places'
import { toOpenRecording } from '@renderer/lib/reader/open-recording'
import { asStagingId } from '@shared/ids'
import { localIdOf } from '@shared/recordings/ids'
import { Link, useParams } from 'react-router'
import { Reader } from './Reader'

export default function TranscriptDetailPage() {
  const { t } = useT(readerWords)
  const { stagingId = '', id = localIdOf(asStagingId(stagingId)) } = useParams()
  const { data, error, failureReason, refetch } = useTranscript(id)
  // The cache keeps the last good reply, also of a recording that has been deleted since.
  const detail = isLocalTranscriptNotFound(error) ? undefined : data
  const listed = useTranscripts().data?.find((each) => each.id === id)
  // A recording that is not found may still come, so the asking goes on behind the message.
  const failure = error ?? (isNotFound(failureReason) ? failureReason : null)

  if (detail) {
    const recording = toOpenRecording(id, detail, { title: detail.fileName, fallback: null })
    return <Reader key={id} recording={recording} />
  }
  return (
    <PageTemplate maxWidth="wide" title={listed?.fileName || t('comingReader')}>
      {failure ? <Failure error={failure} onRetry={() => refetch()} /> : <Placeholder />}
    </PageTemplate>
  )
}

function isNotFound(error: unknown): boolean {
  return isLocalTranscriptNotFound(error) || statusOf(error) === 404 || statusOf(error) === 403
}

function Failure({ error, onRetry }: { error: Error; onRetry(): void }) {
  const { t } = useT(readerWords)
  const common = useT(commonWords)
  if (!isNotFound(error)) {
    const action = <Button onClick={onRetry}>{common.t('tryAgain')}</Button>
    return (
      <EmptyState
        role="alert"
        title={t('readerFailed')}
        description={friendlyErrorMessage(error)}
        action={action}
        className="mt-[12%]"
      />
    )
  }
  const toLibrary = (
    <Button asChild>
      <Link to={PLACES.all.href}>{t('goToRecordings')}</Link>
    </Button>
  )
  return (
    <EmptyState
      title={t('readerNotFound')}
      description={t('readerNotFoundBody')}
      action={toLibrary}
      className="mt-[12%]"
    />
  )
}

function Placeholder() {
  const { t } = useT(commonWords)
  return (
    <div role="status" aria-label={t('loading')} className="flex max-w-195 flex-col gap-3.5 ps-16 pt-3">
      <Skeleton className="w-24" />
      <Skeleton />
      <Skeleton className="w-3/4" />
    </div>
  )
}
