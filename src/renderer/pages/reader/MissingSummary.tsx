import { Button } from '@renderer/components/ui/Button'
import { desktop } from '@renderer/lib/desktop'
import { commonWords, useT } from '@renderer/lib/i18n'
import { type LocalRun, useOfflineEnrichStore } from '@renderer/lib/local-mode/local-runs'
import type { StagingId } from '@shared/ids'
import { SECOND } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import { Sparkles } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { CloudSummaryOffer } from './CloudSummaryOffer'
import { Working } from './Working'
import { readerWords } from './words'

/** A model's download may end while the page is open. */
const MODEL_POLL_MS = 5 * SECOND

/** Reasons that tell of no fault, or of one that a ready model has ended. */
const NOT_A_FAILURE = /^(cancelled$|no_local_model_ready|model_not_ready$)/

/** Says why a recording on this computer has no summary, with the way to get one. */
export function MissingSummary({ stagingId, isEnriching }: { stagingId: StagingId; isEnriching: boolean }) {
  const { t } = useT(readerWords)
  const common = useT(commonWords)
  const run = useOfflineEnrichStore(({ runs }) => runs[stagingId])
  const status = useQuery({
    queryKey: ['local-model-ready', stagingId],
    queryFn: async () => (await desktop.offline.chapters.status(stagingId)).modelReady,
    gcTime: 0,
    retry: false,
    refetchInterval: ({ state }) => state.data === false && MODEL_POLL_MS,
  })

  if (run?.state === 'running') return <Working>{t('readerSummaryWriting')}</Working>
  if (status.isPending) return null
  if (status.data === false) {
    return (
      <Notice role="status" text={t('readerSummaryNoModel')}>
        <Button asChild>
          <Link to="/settings?section=offline">{t('readerOpenLocalMode')}</Link>
        </Button>
        <CloudSummaryOffer stagingId={stagingId} />
      </Notice>
    )
  }
  if (isEnriching && !run) return <Working>{t('readerSummaryWaiting')}</Working>
  const isFailed = hasFailed(run)
  return (
    <Notice role={isFailed ? 'alert' : 'status'} text={t(isFailed ? 'readerSummaryFailed' : 'readerSummaryNone')}>
      <Button variant="ai" onClick={() => writeSummary(stagingId)}>
        <Sparkles aria-hidden className="size-4" />
        {isFailed ? common.t('tryAgain') : t('readerSummaryWrite')}
      </Button>
      {isFailed && <CloudSummaryOffer stagingId={stagingId} />}
    </Notice>
  )
}

function Notice({ role, text, children }: { role: 'status' | 'alert'; text: string; children: ReactNode }) {
  return (
    <div role={role} className="flex flex-col items-start gap-3">
      <p className="max-w-140 text-pretty text-tx2">{text}</p>
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2">{children}</div>
    </div>
  )
}

function hasFailed(run: LocalRun | undefined): boolean {
  return run?.state === 'failed' && !NOT_A_FAILURE.test(run.error ?? '')
}

/** The reply only says that the run began; a push tells how it ended. */
async function writeSummary(stagingId: StagingId): Promise<void> {
  const { markStart, markComplete } = useOfflineEnrichStore.getState()
  markStart(stagingId)
  const reply = await desktop.offline.hub.rerunAutoEnrich(stagingId).catch(() => ({ ok: false }))
  if (!reply.ok) markComplete(stagingId, reply)
}
