/*
 * Draws the two kinds of chat message, each with its copy button. For an answer, citedAnswer
 * splits the stored content into text, citation numbers and moments; the numbers in the text and
 * the rows below it share onCite, which moves the reader to the moment and plays it. Each row also
 * quotes the transcript line that lineAt finds for its time.
 */
import { CopyFormatMenu } from '@renderer/components/markdown/CopyFormatMenu'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useRecentPress } from '@renderer/components/ui/use-recent-press'
import { citedAnswer, stripInlineCitations } from '@renderer/lib/ai/answers'
import { getTextForCopyMode } from '@renderer/lib/ai/copy-text'
import { useT } from '@renderer/lib/i18n'
import type { CopyFormat } from '@renderer/lib/markdown/copy'
import { notify } from '@renderer/lib/notify'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { useReaderPage } from '@renderer/lib/reader/page'
import { formatSpeakerLabel2 } from '@renderer/lib/transcript/speaker-labels'
import { clockText } from '@shared/time/clock'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { Check, Copy } from 'lucide-react'
import { type Ref, useCallback, useMemo } from 'react'
import { AnswerText, CITATION_CLASSES } from './AnswerText'
import type { ShownMessage } from './thread'
import { recordingChatWords } from './words'

/**
 * Shows the question as plain text with its line breaks, not as Markdown. ChatTab passes a ref for
 * the last question only.
 */
export function Question({ message, ref }: { message: ShownMessage; ref?: Ref<HTMLDivElement> }) {
  return (
    <div ref={ref} className="group/message flex scroll-mt-6 items-start justify-end gap-1">
      <CopyMessage content={message.content} />
      <p
        dir="auto"
        className="wrap-anywhere max-w-[85%] whitespace-pre-wrap rounded-card bg-fill px-4 py-2.5 text-read"
      >
        {message.content}
      </p>
    </div>
  )
}

interface AnswerProps {
  message: ShownMessage
  recording: OpenRecording
}

export function Answer({ message: { content, citations }, recording }: AnswerProps) {
  const { t } = useT(recordingChatWords)
  const { showMoment, play } = useReaderPage()
  // Memoized so that moments and numbers keep their identity between renders; the callbacks below
  // and the text drawing in AnswerText depend on them.
  const { moments, numbers, text } = useMemo(() => citedAnswer(content, citations), [content, citations])
  const onCite = useCallback(
    (refNumber: number) => {
      const moment = moments.find((each) => each.refNumber === refNumber)
      // A number without a moment does nothing.
      if (!moment) return
      // Moments are in milliseconds and the reader takes seconds: 90000 becomes 90.
      showMoment(moment.startMs / SECOND)
      play()
    },
    [moments, showMoment, play],
  )
  const citeLabel = useCallback(
    (number: number) => {
      // Falls back to the start of the recording, so that a label can be made even for a number
      // without a moment.
      const startMs = moments.find(({ refNumber }) => refNumber === number)?.startMs ?? 0
      return t('txChatCitation', { number, time: clockText(startMs / SECOND) })
    },
    [moments, t],
  )
  return (
    <div className="group/message flex flex-col gap-3">
      <AnswerText content={text} cited={numbers} onCite={onCite} citeLabel={citeLabel} />
      {moments.length > 0 && (
        <ul className="flex flex-col gap-1">
          {moments.map(({ refNumber, startMs }) => {
            const time = clockText(startMs / SECOND)
            // May be null, in which case the row shows just its number and time.
            const line = lineAt(recording, startMs)
            return (
              <li key={refNumber}>
                <button
                  type="button"
                  aria-label={t('txChatMoment', { time })}
                  className="flex w-full items-baseline gap-2.5 rounded-chip px-2 py-1.5 text-start text-small text-tx2 hover:bg-hover"
                  onClick={() => onCite(refNumber)}
                >
                  <span className={CITATION_CLASSES}>{refNumber}</span>
                  <span className="shrink-0 text-tx3 tabular-nums">{time}</span>
                  <span dir="auto" className="min-w-0 truncate">
                    {line?.speaker && <bdi className="font-label">{line.speaker}: </bdi>}
                    {line?.text}
                  </span>
                </button>
              </li>
            )
          })}
        </ul>
      )}
      <CopyMessage content={text} isAnswer />
    </div>
  )
}

function CopyMessage({ content, isAnswer = false }: { content: string; isAnswer?: boolean }) {
  const { t } = useT(recordingChatWords)
  const [isCopied, markCopied] = useRecentPress()

  async function copy(format: CopyFormat = 'formatted') {
    try {
      // Loaded on the first copy, and inside the try, so that a failed load also ends in the error
      // notice.
      const { copyMarkdownAs } = await import('@renderer/lib/markdown/copy')
      // Answers lose their "[1]" marks, which mean nothing outside this page. Questions ignore the
      // format, as only answers get the format menu.
      if (isAnswer) await copyMarkdownAs(stripInlineCitations(content), format)
      else await navigator.clipboard.writeText(getTextForCopyMode(content, 'clean'))
      // Reached only after the copying has succeeded, so the check mark never shows for a failed
      // one.
      markCopied()
      notify('success', t(format === 'markdown' ? 'txChatCopiedMarkdown' : 'txChatCopied'))
    } catch (error) {
      console.warn('[TranscriptChat] copy failed:', error)
      notify('error', t('txChatCopyFailed'))
    }
  }

  return (
    <span className="flex items-center opacity-0 transition-opacity focus-within:opacity-100 group-focus-within/message:opacity-100 group-hover/message:opacity-100">
      <IconButton size="sm" label={t(isCopied ? 'txChatCopied' : 'txChatCopy')} onClick={() => void copy()}>
        {isCopied ? <Check className="size-3.5 text-ok" /> : <Copy className="size-3.5" />}
      </IconButton>
      {isAnswer && <CopyFormatMenu onCopy={(format) => void copy(format)} align="start" />}
    </span>
  )
}

/** The line that is spoken at a moment, with its speaker. */
function lineAt(
  { detail: { segments, speakers } }: OpenRecording,
  startMs: Milliseconds,
): { speaker: string | null; text: string } | null {
  // Takes the last segment that starts no later than 250 ms after the moment, which relies on
  // segments being in order of start. With starts at 0, 4000 and 9000, a moment at 3900 reaches to
  // 4150 and gives the second line. Ends are not looked at, so a moment in a pause gives the line
  // before it, and one ahead of all segments gives the first.
  const segment = segments.findLast(({ start }) => start <= startMs + 250) ?? segments[0]
  // Only a transcript without segments gets here.
  if (!segment) return null
  const speaker = segment.speaker ? formatSpeakerLabel2(segment.speaker, speakers) : null
  return { speaker, text: segment.text.trim() }
}
