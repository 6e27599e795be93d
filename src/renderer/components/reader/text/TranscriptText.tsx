import { cn } from '@renderer/components/ui/cn'
import { formatDurationSec } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import type { Chapter } from '@shared/recordings/transcript'
import { SECOND } from '@shared/time/durations'
import { Fragment, type ReactNode } from 'react'
import type { Voice } from '../speakers/voices'
import { ChapterHeading } from '../summary/Chapters'
import { readerWords } from '../words'
import { paragraphId, TRANSCRIPT_HEADING } from './go-to-heading'
import type { Paragraph } from './paragraphs'

interface TranscriptTextProps {
  paragraphs: Paragraph[]
  voices: Map<string, Voice>
  chapters: Chapter[]
  /** Shown when the words have no times. */
  fullText: string
  /** Beside the heading. */
  controls?: ReactNode
}

/** What was said, with the time in the margin and a name wherever the voice changes. */
export function TranscriptText({ paragraphs, voices, chapters, fullText, controls }: TranscriptTextProps) {
  const { t } = useT(readerWords)
  return (
    <article aria-label={t('readerTranscript')} className="col-start-1 flex flex-col gap-4.5">
      <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
        <h2 id={TRANSCRIPT_HEADING} tabIndex={-1} className="scroll-mt-2 font-strong text-head outline-none">
          {t('readerTranscript')}
        </h2>
        {controls}
      </div>
      {paragraphs.length === 0 && (
        <p dir="auto" className="wrap-anywhere text-read">
          {fullText || t('readerNoWords')}
        </p>
      )}
      {paragraphs.map((paragraph, index) => {
        const { speaker, opens } = paragraph
        const isNamed = opens.length > 0 || speaker !== paragraphs[index - 1]?.speaker
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: paragraphs have no ids, and are only read here
          <Fragment key={index}>
            {opens.map((at) => chapters[at] && <ChapterHeading key={at} index={at} chapter={chapters[at]} />)}
            <SpokenParagraph
              {...paragraph}
              id={paragraphId(index)}
              voice={speaker && isNamed ? voices.get(speaker) : undefined}
            />
          </Fragment>
        )
      })}
      <p className="mt-6 text-small text-tx3">{t('readerComing')}</p>
    </article>
  )
}

function SpokenParagraph({ id, start, text, voice }: Paragraph & { id: string; voice?: Voice }) {
  return (
    <div
      id={id}
      tabIndex={-1}
      className="flex scroll-mt-4 items-baseline rounded-chip outline-none data-jumped:focus:bg-hover"
    >
      <time className="w-15 shrink-0 text-small text-tx3 tabular-nums">{formatDurationSec(start / SECOND)}</time>
      <div className="wrap-anywhere min-w-0 flex-1">
        {voice && <bdi className={cn('font-strong', voice.colour)}>{voice.name}</bdi>}
        <p dir="auto" className="text-read">
          {text}
        </p>
      </div>
    </div>
  )
}
