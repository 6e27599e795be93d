/*
 * Draws one paragraph of the transcript: its time, its speaker, a mark for moments noted there,
 * and its words. Which paragraph is being renamed is known to the parent, which passes `isRenamed`
 * and the two callbacks; `Speaker` chooses between name and form from that. Two memos limit the
 * drawing: the outer one skips a paragraph whose props are the same, and `SpokenLines` skips the
 * words when only the speaker, the pins or the renaming has changed.
 */
import type { SpeakerVoice } from '@renderer/components/transcript/speakers/use-speaker-voices'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { useT } from '@renderer/lib/i18n'
import type { SpokenWord, TranscriptLine, TranscriptParagraph } from '@renderer/lib/reader/transcript-lines'
import type { MomentPin } from '@shared/notes/moments'
import { clockText } from '@shared/time/clock'
import { SECOND } from '@shared/time/durations'
import { Bookmark, Camera } from 'lucide-react'
import { Fragment, memo, useRef } from 'react'
import { readerNotesWords } from '../notes/words'
import { ParagraphSpeaker } from '../speakers/ParagraphSpeaker'
import { RenameSpeakerForm } from './RenameSpeakerForm'
import { SpokenRow } from './SpokenRow'
import type { RenameSpeaker } from './TranscriptText'
import { lineId } from './use-follow-along'

interface SpokenParagraphProps {
  index: number
  paragraph: TranscriptParagraph
  voice: SpeakerVoice | undefined
  pins: MomentPin[] | undefined
  isRenamed: boolean
  onRename: RenameSpeaker | undefined
  /**
   * Takes the index, so that one function serves all paragraphs and its identity does not defeat
   * the memo.
   */
  onStartRenaming(index: number): void
  onStopRenaming(): void
}

export const SpokenParagraph = memo(function SpokenParagraph(props: SpokenParagraphProps) {
  const { index, paragraph, pins = [], onStopRenaming } = props
  const heading = useRef<HTMLDivElement>(null)
  // The form goes away on closing, and the focus in it is lost. A frame later the name is back,
  // and the first button in the heading, if there is one, is offered the focus.
  function stopRenaming() {
    onStopRenaming()
    requestAnimationFrame(() => takeLostFocus(heading.current?.querySelector('button') ?? null))
  }
  const speaker = (
    <div ref={heading} className="flex items-center gap-2">
      <Speaker {...props} onStopRenaming={stopRenaming} />
      <MomentMarker pins={pins} />
    </div>
  )
  return (
    <SpokenRow start={paragraph.start / SECOND} isFirst={index === 0} speaker={speaker}>
      <SpokenLines lines={paragraph.lines} />
    </SpokenRow>
  )
})

function Speaker({ index, voice, isRenamed, onRename, onStartRenaming, onStopRenaming }: SpokenParagraphProps) {
  if (!voice) return null
  const { speaker } = voice
  // A voice without a `speaker` has nothing that `onRename` could be given, so its name can only
  // be read.
  if (!onRename || !speaker) return <ParagraphSpeaker index={index} voice={voice} />
  if (!isRenamed) return <ParagraphSpeaker index={index} voice={voice} onRename={() => onStartRenaming(index)} />
  return (
    <RenameSpeakerForm
      name={speaker.displayName || speaker.label}
      onSave={(name) => onRename(speaker, name)}
      onClose={onStopRenaming}
    />
  )
}

/** The words of one paragraph. They are drawn again only when one of them has changed. */
const SpokenLines = memo(
  function SpokenLines({ lines }: { lines: TranscriptLine[] }) {
    return lines.map(({ index, start, words, isTimed }) => {
      // A click looks for the nearest marked element: inside a word that is the word's own span,
      // elsewhere in the line it is this one, which plays from the line's start.
      const place = { 'data-reader-line-start': start / SECOND, 'data-reader-clip-line': start / SECOND }
      return (
        <Fragment key={index}>
          {words[0]?.isSpaced && ' '}
          <span id={lineId(index)} {...place} data-reader-text-line={isTimed ? undefined : ''}>
            {isTimed ? words.map(timedWord) : words.map(({ text }) => text).join(' ')}
          </span>
        </Fragment>
      )
    })
  },
  (before, after) =>
    before.lines.length === after.lines.length &&
    before.lines.every((line, at) => line.index === after.lines[at]?.index && haveSameWords(line, after.lines[at])),
)

/**
 * Word 0 gets no space here, since the line has already put it outside its span.
 */
function timedWord({ text, start, end, isSpaced }: SpokenWord, index: number) {
  return (
    <Fragment key={index}>
      {isSpaced && index > 0 && ' '}
      <span data-reader-word="" data-reader-clip-start={start / SECOND} data-reader-clip-end={end / SECOND}>
        {text}
      </span>
    </Fragment>
  )
}

/**
 * Equal lengths are checked first: `every` looks only at the words of one side, and would miss
 * words added at the end of the other.
 */
function haveSameWords({ words }: TranscriptLine, other: TranscriptLine): boolean {
  return (
    words.length === other.words.length &&
    words.every(({ text, start, end }, at) => {
      const word = other.words[at]
      return text === word?.text && start === word.start && end === word.end
    })
  )
}

/** Beside a line of the transcript: the person marked something here, or took a screenshot. */
function MomentMarker({ pins }: { pins: MomentPin[] }) {
  const { t } = useT(readerNotesWords)
  if (pins.length === 0) return null
  const label = pins
    .map(({ kind, atSec }) =>
      t(kind === 'screenshot' ? 'v2MomentScreenshotAt' : 'v2MomentBookmarkAt', { time: clockText(atSec) }),
    )
    .join(', ')
  // The camera needs every pin to be a screenshot. One screenshot and one bookmark give the
  // bookmark icon, while the label still names both with their times.
  const isCamera = pins.every(({ kind }) => kind === 'screenshot')
  return (
    <span
      role="img"
      aria-label={label}
      title={label}
      data-reader-moment={[...new Set(pins.map(({ kind }) => kind))].join(' ')}
      className="inline-grid size-5 shrink-0 place-items-center rounded-round bg-fill text-tx2"
    >
      {isCamera ? <Camera className="size-3" /> : <Bookmark className="size-3 fill-current" />}
    </span>
  )
}
