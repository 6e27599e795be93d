import { type SpeakerVoices, useSpeakerVoices } from '@renderer/components/transcript/speakers/use-speaker-voices'
import {
  findTextScroller,
  holdPlaceInText,
  type PlaceInText,
  readPlaceInText,
} from '@renderer/lib/reader/place-in-text'
import type { TranscriptLayout, TranscriptParagraph } from '@renderer/lib/reader/transcript-lines'
import type { TranscriptSpeaker } from '@shared/cloud/transcripts'
import { type MomentPin, pinsForLines } from '@shared/notes/moments'
import { SECOND } from '@shared/time/durations'
import { memo, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { moveBetweenParagraphs, useTabStop } from './move-between-paragraphs'
import { SpokenParagraph } from './SpokenParagraph'
import { usePlayFromClick } from './SpokenRow'
import { useFollowAlong } from './use-follow-along'

/** What the browser draws or skips as one. It watches every part on each frame, so hours of speech make some hundred. */
const PARAGRAPHS_A_PART = 8
const LINE_HEIGHT = 26
const CHARACTERS_A_LINE = 80
const PARAGRAPH_MARGINS = 38

/** Resolves with false when the name was not saved. */
export type RenameSpeaker = (speaker: TranscriptSpeaker, name: string) => Promise<boolean | undefined>

interface TranscriptTextProps {
  layout: TranscriptLayout
  speakers: TranscriptSpeaker[]
  typedNames?: ReadonlySet<string>
  pins: MomentPin[]
  /** Without it, names can only be read. */
  onRename?: RenameSpeaker
}

/** What was said, with the time in the margin. It follows the player, and a click on a word plays from there. */
export const TranscriptText = memo(function TranscriptText(props: TranscriptTextProps) {
  const { layout, speakers, typedNames, pins, onRename } = props
  const { paragraphs } = layout
  const parts = useMemo(() => inParts(paragraphs), [paragraphs])
  const drawn = useGradually(parts.length)
  const [renamed, setRenamed] = useState<number | null>(null)
  const voices = useSpeakerVoices(paragraphs, speakers, typedNames)
  const pinsOf = useMemo(
    () =>
      pinsForLines(
        paragraphs.map(({ start }) => start / SECOND),
        pins,
      ),
    [paragraphs, pins],
  )
  const playFromClick = usePlayFromClick()
  const tabStop = useTabStop()
  useFollowAlong(layout)
  useKeptPlace(layout)

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the times are the buttons, a word is the quicker way
    <div
      ref={tabStop}
      data-reader-transcript
      aria-busy={drawn < parts.length}
      onClick={playFromClick}
      onKeyDown={moveBetweenParagraphs}
    >
      {parts.slice(0, drawn).map((part, index) => {
        const first = index * PARAGRAPHS_A_PART
        const holdsRenamed = renamed !== null && renamed >= first && renamed < first + part.length
        return (
          <TranscriptPart
            // biome-ignore lint/suspicious/noArrayIndexKey: parts have no ids, and keep their order
            key={index}
            first={first}
            paragraphs={part}
            voices={voices}
            pinsOf={pinsOf}
            renamed={holdsRenamed ? renamed : null}
            onRename={onRename}
            onChooseRenamed={setRenamed}
          />
        )
      })}
    </div>
  )
})

interface TranscriptPartProps {
  /** The place of its first paragraph in the transcript. */
  first: number
  paragraphs: TranscriptParagraph[]
  voices: SpeakerVoices | null
  /** The moments that the person marked, by paragraph. */
  pinsOf: MomentPin[][]
  /** The paragraph whose speaker is being renamed. */
  renamed: number | null
  onRename: RenameSpeaker | undefined
  onChooseRenamed(paragraph: number | null): void
}

const TranscriptPart = memo(function TranscriptPart({
  first,
  paragraphs,
  voices,
  pinsOf,
  renamed,
  onRename,
  onChooseRenamed,
}: TranscriptPartProps) {
  const stopRenaming = useCallback(() => onChooseRenamed(null), [onChooseRenamed])
  return (
    <div
      data-reader-part={paragraphs[0]?.lines[0]?.index}
      style={{ containIntrinsicBlockSize: `auto ${guessHeight(paragraphs)}px` }}
    >
      {paragraphs.map((paragraph, at) => (
        <SpokenParagraph
          // biome-ignore lint/suspicious/noArrayIndexKey: the same
          key={at}
          index={first + at}
          paragraph={paragraph}
          voice={voices?.get(paragraph.speaker)}
          pins={pinsOf[first + at]}
          isRenamed={renamed === first + at}
          onRename={onRename}
          onStartRenaming={onChooseRenamed}
          onStopRenaming={stopRenaming}
        />
      ))}
    </div>
  )
})

function inParts(paragraphs: TranscriptParagraph[]): TranscriptParagraph[][] {
  const count = Math.ceil(paragraphs.length / PARAGRAPHS_A_PART)
  return Array.from({ length: count }, (_, index) =>
    paragraphs.slice(index * PARAGRAPHS_A_PART, (index + 1) * PARAGRAPHS_A_PART),
  )
}

/** Until a part has been on screen. It makes the scrollbar, and a jump far ahead, nearly right. */
function guessHeight(paragraphs: TranscriptParagraph[]): number {
  return paragraphs.reduce(
    (height, { characters }) => height + PARAGRAPH_MARGINS + LINE_HEIGHT * Math.ceil(characters / CHARACTERS_A_LINE),
    0,
  )
}

/** The first part is on screen at once. */
const FIRST_PARTS = 1
/** Drawn within about a frame. */
const PARTS_A_STEP = 3

/**
 * How many parts are drawn by now. The page answers between two steps. A transition would start over with every tick of
 * the player.
 */
function useGradually(total: number): number {
  const [count, setCount] = useState(FIRST_PARTS)
  useEffect(() => {
    if (count >= total) return
    const timer = setTimeout(() => setCount(count + PARTS_A_STEP))
    return () => clearTimeout(timer)
  }, [count, total])
  return Math.min(count, total)
}

/** Corrected words and speakers arrive while somebody reads. Their line stays where it is. */
function useKeptPlace(layout: TranscriptLayout): void {
  const place = useRef<PlaceInText>(null)
  const shown = useRef(layout)

  useEffect(() => {
    const scroller = findTextScroller()
    const remember = () => {
      place.current = readPlaceInText()
    }
    scroller?.addEventListener('scrollend', remember)
    return () => scroller?.removeEventListener('scrollend', remember)
  }, [])

  useLayoutEffect(() => {
    if (shown.current !== layout && place.current) holdPlaceInText(place.current)
    shown.current = layout
  }, [layout])
}
