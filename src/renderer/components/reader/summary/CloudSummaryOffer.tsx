import { Button } from '@renderer/components/ui/Button'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { ensureAIConsent } from '@renderer/lib/consent'
import { desktop } from '@renderer/lib/desktop'
import { getT, useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { StagingId } from '@shared/ids'
import { useState } from 'react'
import { readerWords } from '../words'

/** Says what will be sent, and sends nothing before the person has agreed. */
export function CloudSummaryOffer({ stagingId }: { stagingId: StagingId }) {
  const { t } = useT(readerWords)
  const [isAsking, setAsking] = useState(false)
  return (
    <>
      <Button variant="link" data-local-summary-cloud onClick={() => setAsking(true)}>
        {t('afterStopCloudInstead')}
      </Button>
      <CloudSummaryQuestion stagingId={stagingId} open={isAsking} onOpenChange={setAsking} />
    </>
  )
}

interface CloudSummaryQuestionProps {
  stagingId: StagingId
  open: boolean
  onOpenChange(open: boolean): void
}

export function CloudSummaryQuestion({ stagingId, ...dialog }: CloudSummaryQuestionProps) {
  const { t } = useT(readerWords)
  return (
    <ConfirmDialog
      {...dialog}
      title={t('readerCloudTitle')}
      description={t('readerCloudBody')}
      confirmText={t('readerSummaryWrite')}
      onConfirm={() => void writeWithCloud(stagingId)}
    />
  )
}

/** Pushes tell the page that the run began and how it ended. Only the reply says why it was refused. */
async function writeWithCloud(stagingId: StagingId): Promise<void> {
  const { t } = getT(readerWords)
  try {
    if (!(await ensureAIConsent(t('readerCloudConsentReason')))) return
    const reply = await desktop.offline.hub.writeSummaryWithCloud(stagingId)
    if (reply.ok) return
    const title = t(reply.code === 'NOT_ALLOWED' ? 'afterStopCloudNotAllowed' : 'afterStopCloudFailed')
    notify('error', title, { body: reply.message })
  } catch (error) {
    console.error('[Reader] cloud summary failed:', error)
    notify('error', t('afterStopCloudFailed'))
  }
}
