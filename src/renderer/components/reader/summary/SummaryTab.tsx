import { FollowUpEmail } from '@renderer/components/export/FollowUpEmail'
import { Button } from '@renderer/components/ui/Button'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { AfterStopReaderData } from '@renderer/meeting/after-stop/summary-state'
import type { StagingId } from '@shared/ids'
import { summaryStyleOf } from '@shared/summary/styles'
import { useQuery } from '@tanstack/react-query'
import { Sparkles } from 'lucide-react'
import { useAfterStopData } from '../processing/use-after-stop'
import { TalkDetails } from '../speakers/TalkDetails'
import { ActionItemRow } from './ActionItemRow'
import { AiDetails } from './AiDetails'
import { LocalSummaryCloudOffer } from './cloud-summary'
import { describeLocalEnrichError, offersCloudAfter } from './failure-reason'
import { writeSummary } from './local-summary'
import { MissingSummary } from './MissingSummary'
import { PartialSummaryNotice } from './PartialSummaryNotice'
import { ReaderSummary } from './ReaderSummary'
import { RegenerateAsMenu } from './RegenerateAsMenu'
import { type RegenerateChoice, useRegenerate } from './regenerate'
import { useActionItems } from './use-action-items'
import { summaryWords } from './words'

export function SummaryTab({ recording }: { recording: OpenRecording }) {
  const { detail, fallback, stagingId } = recording
  const data = useAfterStopData(detail)
  // A recording that was made here may have its only summary here.
  const markdown = detail.summaryMarkdown?.trim() || fallback?.enrichmentEnhancedContent || ''
  const hasSummary = Boolean(markdown || detail.oneLinerSummary)
  if (!hasSummary) return <MissingSummary recording={recording} data={data} />

  const topics = detail.topicTags?.length ? detail.topicTags : detail.topicLabels.map((label) => ({ label }))
  return (
    <div className="flex flex-col gap-7">
      {stagingId && <LocalSummaryNotices stagingId={stagingId} data={data} />}
      <ReaderSummary
        markdown={markdown}
        oneLiner={detail.oneLinerSummary}
        sentimentMarkdown={detail.sentimentMarkdown}
        topics={topics}
        actionItems={detail.actionItems.length > 0 && <ActionItems recording={recording} />}
      />
      <WriteAgain recording={recording} data={data} />
      <div className="flex flex-col gap-2">
        <TalkDetails recording={recording} />
        <AiDetails recording={recording} />
      </div>
    </div>
  )
}

function ActionItems({ recording }: { recording: OpenRecording }) {
  const { t } = useT(summaryWords)
  const actions = useActionItems(recording)
  return (
    <section className="flex flex-col gap-4">
      <h2 className="font-strong text-head">{t('v2ReaderActionItems')}</h2>
      <ul className="flex flex-col gap-4">
        {recording.detail.actionItems.map((item) => (
          <ActionItemRow key={item.key} item={item} actions={actions} voices={recording.detail.speakers} />
        ))}
      </ul>
      <FollowUpEmail recording={recording} />
    </section>
  )
}

interface OfLocalSummary {
  stagingId: StagingId
  data: AfterStopReaderData
}

/** A rewrite that failed has left the summary below as it was, and a long transcript may have been read in part. */
function LocalSummaryNotices({ stagingId, data: { enrichFailed, failureReason } }: OfLocalSummary) {
  const { t } = useT(summaryWords)
  const { data: usage } = useQuery({
    queryKey: ['transcript-local-enrichment-meta', stagingId],
    queryFn: async () => {
      const reply = await desktop.offline.enrichment.get(stagingId)
      return (reply.ok && reply.row?.contextUsage) || null
    },
    retry: false,
  })
  return (
    <div className="flex flex-col gap-4 empty:hidden">
      {enrichFailed && (
        <LocalSummaryCloudOffer
          stagingId={stagingId}
          headline={t('localSummaryRewriteFailed')}
          reason={failureReason ? describeLocalEnrichError(failureReason, t) : undefined}
          offers={offersCloudAfter(failureReason ?? '')}
        />
      )}
      {usage && usage.droppedTokens > 0 && <PartialSummaryNotice {...usage} />}
    </div>
  )
}

/** Where the summary was written, and the way to another one. */
function WriteAgain({ recording, data }: { recording: OpenRecording; data: AfterStopReaderData }) {
  const { t } = useT(summaryWords)
  const regenerate = useRegenerate(recording)
  const [writeInCloud, isWriting] = useBusyAction((choice: RegenerateChoice) => regenerate(choice))
  const { stagingId, savesTo } = recording
  const initial = { style: summaryStyleOf(undefined), detail: 'standard' } as const
  return (
    <footer className="flex flex-wrap items-center gap-x-4 gap-y-1 text-small text-tx2">
      <Sparkles aria-hidden className="size-4 text-ai" />
      {t(stagingId ? 'v2SummaryWrittenHere' : 'v2SummaryWrittenInCloud')}
      {stagingId && (
        <Button variant="ghost" size="sm" loading={data.enriching} onClick={() => void writeSummary(stagingId, data)}>
          {t(data.enriching ? 'v2SummaryRegenerating' : 'v2SummaryWriteAgain')}
        </Button>
      )}
      {savesTo === 'cloud' && (
        <RegenerateAsMenu initial={initial} busy={isWriting} onRegenerate={(choice) => void writeInCloud(choice)} />
      )}
    </footer>
  )
}
