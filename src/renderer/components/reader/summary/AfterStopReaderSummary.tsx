import { Button } from '@renderer/components/ui/Button'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { LOCAL_MODE_SETTINGS } from '@renderer/lib/navigation/paths'
import {
  type AfterStopReaderData,
  type LocalSummaryFailureKind,
  localSummaryFailureKind,
  showAfterStop,
} from '@renderer/meeting/after-stop/summary-state'
import type { StagingId } from '@shared/ids'
import { SECOND } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import { Sparkles } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { useAfterStopSteps } from '../processing/use-after-stop'
import { Working } from '../Working'
import { readerWords } from '../words'
import { CloudSummaryOffer } from './CloudSummaryOffer'
import { writeSummary } from './summary-choices'

/** A model's download may end while the page is open. */
const MODEL_POLL_MS = 5 * SECOND

const REASONS: Partial<Record<LocalSummaryFailureKind, keyof typeof readerWords.messages>> = {
  check: 'readerSummaryReasonCheck',
  room: 'readerSummaryReasonRoom',
  tooLong: 'readerSummaryReasonTooLong',
  cloudFailed: 'afterStopCloudFailed',
  cloudNotAllowed: 'afterStopCloudNotAllowed',
}

/** Stands in the place of a summary that is not there: what is happening to it, and the way to get one. */
export function AfterStopReaderSummary({ data }: { data: AfterStopReaderData }) {
  const { t } = useT(readerWords)
  const { summary } = useAfterStopSteps(data)
  if (data.localStagingId) return <LocalSummary stagingId={data.localStagingId} data={data} />
  if (summary === 'writing') return <Working>{t('readerSummaryWritingInCloud')}</Working>
  return <Notice role="status" text={t(summary === 'failed' ? 'readerSummaryFailed' : 'readerSummaryNone')} />
}

function LocalSummary({ stagingId, data }: { stagingId: StagingId; data: AfterStopReaderData }) {
  const { t } = useT(readerWords)
  const { summary, summaryMinutes } = useAfterStopSteps(data)
  const isModelReady = useQuery({
    queryKey: ['local-model-ready', stagingId],
    queryFn: async () => (await desktop.offline.chapters.status(stagingId)).modelReady,
    gcTime: 0,
    retry: false,
    refetchInterval: ({ state }) => state.data === false && MODEL_POLL_MS,
  })
  const skipReason = summary === 'skipped' && skipReasonOf(data)

  if (summary === 'writing') return <Working>{t('readerSummaryWriting')}</Working>
  if (isModelReady.isPending) return null
  if (isModelReady.data === false && !skipReason) {
    return (
      <Notice role="status" text={t('readerSummaryNoModel')}>
        <Button asChild>
          <Link to={LOCAL_MODE_SETTINGS}>{t('readerOpenLocalMode')}</Link>
        </Button>
        <CloudSummaryOffer stagingId={stagingId} />
      </Notice>
    )
  }
  if (summary === 'waiting') return <Working>{t('readerSummaryWaiting', { count: summaryMinutes })}</Working>

  // An older recording without a summary has not failed: nothing is known of it.
  const hasFailed = summary === 'failed' && (data.enrichFailed || (data.entry !== null && showAfterStop(data)))
  const reason = REASONS[localSummaryFailureKind(data.failureReason)]
  const failure = [t('readerSummaryFailed'), reason ? t(reason) : ''].join(' ').trim()
  return (
    <Notice role={hasFailed ? 'alert' : 'status'} text={hasFailed ? failure : t(skipReason || 'readerSummaryNone')}>
      {isModelReady.data !== false && (
        <Button variant="ai" onClick={() => writeSummary(stagingId, data)}>
          <Sparkles aria-hidden className="size-4" />
          {t('readerSummaryWrite')}
        </Button>
      )}
      {hasFailed && <CloudSummaryOffer stagingId={stagingId} />}
    </Notice>
  )
}

/** The length and the setting hold back only the summary that follows a Stop. */
function skipReasonOf({ entry, tooShort, summaryOff }: AfterStopReaderData) {
  if (!entry) return null
  if (entry.summary === 'skipped') return 'readerSummarySkipped'
  if (tooShort) return 'readerSummaryTooShort'
  return summaryOff ? 'readerSummaryOff' : null
}

function Notice({ role, text, children }: { role: 'status' | 'alert'; text: string; children?: ReactNode }) {
  return (
    <div role={role} className="flex flex-col items-start gap-3">
      <p className="max-w-140 text-pretty text-tx2">{text}</p>
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2 empty:hidden">{children}</div>
    </div>
  )
}
