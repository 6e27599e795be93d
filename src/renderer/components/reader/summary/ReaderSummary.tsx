import { CopyButton } from '@renderer/components/markdown/CopyButton'
import { MarkdownText } from '@renderer/components/markdown/MarkdownText'
import { Disclosure } from '@renderer/components/ui/Disclosure'
import { getTextForCopyMode } from '@renderer/lib/ai/copy-text'
import { useT } from '@renderer/lib/i18n'
import { boldRuns } from '@shared/summary/shown/inline-marks'
import { localizeSentimentMarkdown, sentimentRating } from '@shared/summary/shown/localize'
import { opensWithHeading, splitSummary } from '@shared/summary/shown/split-summary'
import { type ReactNode, useMemo } from 'react'
import { type Topic, Topics } from './Topics'
import { summaryWords } from './words'

interface ReaderSummaryProps {
  markdown: string
  oneLiner?: string | null
  sentimentMarkdown?: string | null
  topics: readonly Topic[]
  /** The section of the action items, which stands between the takeaways and the decisions. */
  actionItems?: ReactNode
}

export function ReaderSummary({ markdown, oneLiner, sentimentMarkdown, topics, actionItems }: ReaderSummaryProps) {
  const { t } = useT(summaryWords)
  const { takeaways, decisions, rest } = useMemo(() => splitSummary(markdown), [markdown])
  const isBelowOthers = takeaways.length > 0 || decisions.length > 0 || Boolean(actionItems)
  return (
    <div data-reader-summary className="flex max-w-195 flex-col gap-7">
      {oneLiner && (
        <section className="flex flex-col gap-1">
          <h2 className="font-label text-small text-tx3">{t('v2SummaryOneLine')}</h2>
          <p dir="auto" className="wrap-anywhere text-pretty text-lead">
            {oneLiner}
          </p>
        </section>
      )}
      {takeaways.length > 0 && <Points points={takeaways} />}
      {actionItems}
      {decisions.length > 0 && (
        <section className="flex flex-col gap-3">
          <h2 className="font-strong text-head">{t('v2SummaryDecided')}</h2>
          <Points points={decisions} />
        </section>
      )}
      {rest && (
        <section className="flex flex-col gap-3">
          {isBelowOthers && !opensWithHeading(rest) && (
            <h2 className="font-strong text-head">{t('v2SummaryInDetail')}</h2>
          )}
          <MarkdownText text={rest} className="text-read marker:text-line2 [&_:is(h1,h2,h3)]:text-head" />
        </section>
      )}
      {topics.length > 0 && (
        <section aria-label={t('v2SummaryTopics')} className="flex items-start gap-2">
          <Topics topics={topics} />
          <CopyButton content={topics.map(({ label }) => label).join('\n')} tooltip={t('v2SummaryCopyTopics')} />
        </section>
      )}
      {sentimentMarkdown?.trim() && <Sentiment markdown={sentimentMarkdown} />}
    </div>
  )
}

function Points({ points }: { points: readonly string[] }) {
  return (
    <ul className="flex list-disc flex-col gap-2 ps-5 text-read marker:text-line2">
      {points.map((point, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two points may read the same, and their order never changes
        <li key={index} dir="auto" className="wrap-anywhere">
          <InlineBold text={point} />
        </li>
      ))}
    </ul>
  )
}

function InlineBold({ text }: { text: string }) {
  return boldRuns(text).map((run, index) =>
    // biome-ignore lint/suspicious/noArrayIndexKey: the runs of one line never move
    run.bold ? <strong key={index}>{run.text}</strong> : run.text,
  )
}

function Sentiment({ markdown }: { markdown: string }) {
  const { t, locale } = useT(summaryWords)
  const title = (
    <span>
      <span className="font-label">{t('v2SummarySentiment')}</span>{' '}
      <bdi className="text-tx3">{sentimentRating(markdown, locale)}</bdi>
    </span>
  )
  const text = localizeSentimentMarkdown(markdown, locale)
    // The line above is its heading.
    .replace(/^\s*#\s.*/, '')
    // Models write the labels right under a list, which would take them in.
    .replace(/\n(?=\*\*)/g, '\n\n')
  return (
    <Disclosure title={title} data-reader-sentiment className="flex items-start gap-2">
      <MarkdownText text={text} className="min-w-0 [&_:is(h1,h2,h3)]:text-ui" />
      <CopyButton content={getTextForCopyMode(text, 'clean')} tooltip={t('v2SummaryCopySentiment')} />
    </Disclosure>
  )
}
