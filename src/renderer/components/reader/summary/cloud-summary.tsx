import { Button } from '@renderer/components/ui/Button'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { ensureAIConsent } from '@renderer/lib/consent'
import { desktop } from '@renderer/lib/desktop'
import { explainError } from '@renderer/lib/errors'
import { getT, useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { StagingId } from '@shared/ids'
import { useId } from 'react'
import { summaryWords } from './words'

/** Has cloud AI write the summary of a recording on this computer. Pushes tell the page that it began and how it ended. */
async function writeWithCloud(stagingId: StagingId): Promise<void> {
  const { t } = getT(summaryWords)
  try {
    if (!(await ensureAIConsent(t('readerCloudConsentReason')))) return
    const reply = await desktop.offline.hub.writeSummaryWithCloud(stagingId)
    if (reply.ok) return
    const title = t(reply.code === 'NOT_ALLOWED' ? 'afterStopCloudNotAllowed' : 'afterStopCloudFailed')
    notify('error', title, { body: reply.message && explainError(reply) })
  } catch (error) {
    console.error('[Reader] cloud summary failed:', error)
    notify('error', t('afterStopCloudFailed'))
  }
}

interface LocalSummaryCloudOfferProps {
  stagingId: StagingId
  /** What failed. */
  headline?: string
  reason?: string
  /** For support. */
  detail?: string
  /** False when the cloud would do no better. */
  offers?: boolean
}

/** Says that a summary was not written on this computer, and offers the other way. */
export function LocalSummaryCloudOffer(props: LocalSummaryCloudOfferProps) {
  const { stagingId, headline, reason, detail, offers = true } = props
  const { t } = useT(summaryWords)
  const hintId = useId()
  const [write, isBusy] = useBusyAction(() => writeWithCloud(stagingId))
  return (
    <div role={headline ? 'status' : undefined} data-local-summary-failover className="flex flex-col items-start gap-1">
      {headline && <p className="max-w-140 text-pretty">{headline}</p>}
      {reason && (
        <p data-local-summary-reason className="max-w-140 text-pretty text-tx2">
          {reason}
        </p>
      )}
      {detail && (
        <p dir="auto" className="wrap-anywhere max-w-140 text-note text-tx3">
          {detail}
        </p>
      )}
      {offers && (
        <>
          <Button
            variant="link"
            data-local-summary-cloud
            disabled={isBusy}
            aria-describedby={hintId}
            onClick={() => void write()}
          >
            {t('afterStopCloudInstead')}
          </Button>
          <p id={hintId} className="text-small text-tx3">
            {t('afterStopCloudInsteadHint')}
          </p>
        </>
      )}
    </div>
  )
}

interface CloudSummaryQuestionProps {
  stagingId: StagingId
  open: boolean
  onOpenChange(open: boolean): void
}

/** Where there is no room for the hint, the person is asked first. */
export function CloudSummaryQuestion({ stagingId, ...dialog }: CloudSummaryQuestionProps) {
  const { t } = useT(summaryWords)
  return (
    <ConfirmDialog
      {...dialog}
      title={t('readerCloudTitle')}
      description={t('afterStopCloudInsteadHint')}
      confirmText={t('readerSummaryWrite')}
      onConfirm={() => void writeWithCloud(stagingId)}
    />
  )
}
