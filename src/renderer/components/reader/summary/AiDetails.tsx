import { CopyButton } from '@renderer/components/markdown/CopyButton'
import { Disclosure } from '@renderer/components/ui/Disclosure'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { calculateLLMCost, formatCost, speechCost } from '@renderer/lib/ai/cost'
import { commonWords, type MessageKey, useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { isStaffRole } from '@shared/cloud/account'
import { chaptersOf } from './chapters'
import { summaryWords } from './words'

/** What AI did for this recording; for staff also what that cost. */
export function AiDetails({ recording }: { recording: OpenRecording }) {
  const { t } = useT(summaryWords)
  const isStaff = useAuthStore(({ userProfile }) => isStaffRole(userProfile?.role))
  return (
    <Disclosure title={t('v2AiDetails')} className="flex flex-col gap-4 text-small text-tx2">
      <AIFeaturesCard recording={recording} />
      {isStaff && <LLMCostCard recording={recording} />}
    </Disclosure>
  )
}

function AIFeaturesCard({ recording: { detail, duration } }: { recording: OpenRecording }) {
  const { t } = useT(summaryWords)
  const features: { label: MessageKey<typeof summaryWords>; note?: string | null; inUse: boolean }[] = [
    { label: 'v2AiWords', note: detail.speechModel, inUse: detail.fullText.trim() !== '' },
    { label: 'v2AiSpeakers', inUse: detail.speakers.length > 1 },
    { label: 'v2AiSummary', inUse: Boolean(detail.summaryMarkdown) },
    { label: 'v2AiSentiment', inUse: Boolean(detail.sentimentMarkdown) },
    { label: 'v2AiChapters', inUse: chaptersOf(detail, duration).length > 0 },
  ]
  return (
    <ul className="flex flex-col gap-1">
      {features.map(({ label, note, inUse }) => (
        <li key={label} className="flex flex-wrap gap-x-2">
          <span>{t(label)}</span>
          <span className="text-tx3">{inUse ? note || t('v2AiUsed') : t('v2AiNotUsed')}</span>
        </li>
      ))}
    </ul>
  )
}

function LLMCostCard({ recording: { detail, duration } }: { recording: OpenRecording }) {
  const { t } = useT(summaryWords)
  const common = useT(commonWords)
  const { model, inputTokens = 0, outputTokens = 0 } = detail.llmUsage ?? {}
  const analysis = calculateLLMCost(model, inputTokens, outputTokens)?.totalCost ?? 0
  const speech = detail.processingMode === 'offline' ? 0 : speechCost(duration)
  const row = (label: string, cost: number) => common.t('labelled', { label, value: formatCost(cost) })
  const rows = [
    analysis > 0 && row(t('v2AiCostAnalysis'), analysis),
    speech > 0 && row(t('v2AiCostSpeech'), speech),
    row(t('v2AiCostTotal'), analysis + speech),
  ].filter((row) => typeof row === 'string')
  if (rows.length === 1) return null
  return (
    <div className="flex items-start gap-2">
      <ul className="tabular-nums">
        {rows.map((row) => (
          <li key={row}>{row}</li>
        ))}
      </ul>
      <CopyButton content={rows.join('\n')} />
    </div>
  )
}
