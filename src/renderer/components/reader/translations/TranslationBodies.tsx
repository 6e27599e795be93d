import type { LocalTranslation } from '@bridge/namespaces/transcript'
import { Button } from '@renderer/components/ui/Button'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useT } from '@renderer/lib/i18n'
import type { CloudTranscriptSegment } from '@shared/cloud/transcripts'
import type { TurnTranslationSummary } from '@shared/cloud/translations'
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { Working } from '../Working'
import { isInProgress, percentDone } from './language-tabs'
import { cloudTranslationQuery, textOfCloudTranslation, textOfLocalTranslation } from './translated-text'
import type { ReaderTranslations } from './use-reader-translations'
import { translationWords } from './words'

/** Draws lines of text, whose times are in milliseconds, as the transcript is drawn. */
export type RenderTurns = (turns: CloudTranscriptSegment[]) => ReactNode

interface CloudTranslationBodyProps {
  transcriptId: string
  translation: TurnTranslationSummary
  renderTurns: RenderTurns
  /** Without it, a failed one can't go on. */
  start: ReaderTranslations['start'] | null
}

/** The text grows while the cloud translates. */
export function CloudTranslationBody({ transcriptId, translation, renderTurns, start }: CloudTranslationBodyProps) {
  const { t } = useT(translationWords)
  const { language, status } = translation
  const { data, isError, refetch } = useQuery({
    ...cloudTranslationQuery(transcriptId, translation),
    placeholderData: keepPreviousData,
    retry: 1,
  })
  const [retry, isRetrying] = useBusyAction(async () => start?.(language, 'retry'))
  const shown = data?.language === language ? data : null
  if (isError && !shown) {
    return (
      <Stopped text={t('v2ReaderLangLoadFailed')} action={t('v2ReaderLangRetry')} onAction={() => void refetch()} />
    )
  }
  const text = shown && textOfCloudTranslation(shown)
  return (
    <>
      {text && (text.segments.length > 0 ? renderTurns(text.segments) : <FlatTranslation text={text.fullText} />)}
      <div className="ms-4.5 pt-3 empty:hidden">
        {isInProgress(translation) && (
          <Working>{t('v2ReaderLangRunning', { percent: percentDone(translation) })}</Working>
        )}
        {status === 'failed' && (
          <Stopped
            text={t('v2ReaderLangFailedBody')}
            action={t('v2ReaderLangRetry')}
            isBusy={isRetrying}
            onAction={start && (() => void retry())}
          />
        )}
      </div>
    </>
  )
}

interface StoppedProps {
  text: string
  action: string
  isBusy?: boolean
  onAction: (() => void) | null
}

function Stopped({ text, action, isBusy, onAction }: StoppedProps) {
  return (
    <p role="alert" className="flex flex-wrap items-center gap-x-4 gap-y-2">
      {text}
      {onAction && (
        <Button size="sm" loading={isBusy} onClick={onAction}>
          {action}
        </Button>
      )}
    </p>
  )
}

interface LocalTranslationBodyProps {
  translation: LocalTranslation | undefined
  renderTurns: RenderTurns
}

export function LocalTranslationBody({ translation, renderTurns }: LocalTranslationBodyProps) {
  const { t } = useT(translationWords)
  if (!translation) return null
  const { segments, fullText } = textOfLocalTranslation(translation)
  return (
    <>
      {segments.length > 0 ? renderTurns(segments) : <FlatTranslation text={fullText} />}
      <p className="ms-4.5 pt-3 text-small text-tx3">{t('v2ReaderLangLocalNote')}</p>
    </>
  )
}

/** A translation whose lines have no times. */
function FlatTranslation({ text }: { text: string }) {
  const paragraphs = text.split(/\n{2,}/).map((part) => part.trim())
  return (
    <div className="wrap-anywhere ms-4.5 flex max-h-[60vh] flex-col gap-4 overflow-y-auto text-read">
      {paragraphs.filter(Boolean).map((paragraph, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: paragraphs have no ids, and keep their order
        <p key={index} dir="auto" className="whitespace-pre-line text-pretty">
          {paragraph}
        </p>
      ))}
    </div>
  )
}
