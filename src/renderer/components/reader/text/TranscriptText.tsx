import type { SpokenWord, TranscriptLayout, TranscriptLine } from '@renderer/lib/reader/transcript-lines'
import { findSpeaker } from '@renderer/lib/transcript/speaker-labels'
import type { TranscriptSpeaker } from '@shared/cloud/transcripts'
import { SECOND } from '@shared/time/durations'
import { Fragment, memo, useDeferredValue, useState } from 'react'
import { moveBetweenTimes } from './move-between-times'
import { RenameSpeaker, SpeakerBadge } from './SpeakerBadge'
import { SpokenRow, usePlayFromClick } from './SpokenRow'
import { lineId, useFollowAlong } from './use-follow-along'
import { useSpeakerVoices } from './use-speaker-voices'

/** As much as any window shows. The rest is drawn right after. */
const FIRST_PARAGRAPHS = 12

interface TranscriptTextProps {
  layout: TranscriptLayout
  speakers: TranscriptSpeaker[]
  /** Resolves with false when the name was not saved. Without it, names can only be read. */
  onRename?(speaker: TranscriptSpeaker, name: string): Promise<boolean | undefined>
}

/** What was said, with the time in the margin. It follows the player, and a click on a word plays from there. */
export const TranscriptText = memo(function TranscriptText({ layout, speakers, onRename }: TranscriptTextProps) {
  const shown = useDeferredValue(layout.paragraphs, layout.paragraphs.slice(0, FIRST_PARAGRAPHS))
  const [renamed, setRenamed] = useState<{ paragraph: number; speaker: TranscriptSpeaker } | null>(null)
  const voices = useSpeakerVoices(layout.paragraphs, speakers)
  const playFromClick = usePlayFromClick()
  useFollowAlong(layout)

  function speakerOf(label: string | null, paragraph: number) {
    const voice = voices?.get(label)
    if (!voice) return null
    const speaker = findSpeaker(label, speakers)
    if (!onRename || !speaker) return <SpeakerBadge voice={voice} />
    if (renamed?.paragraph !== paragraph) {
      return <SpeakerBadge voice={voice} onRename={() => setRenamed({ paragraph, speaker })} />
    }
    return (
      <RenameSpeaker
        name={renamed.speaker.displayName || renamed.speaker.label}
        onSave={(name) => onRename(renamed.speaker, name)}
        onClose={() => setRenamed(null)}
      />
    )
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the times are the buttons, a word is the quicker way
    <div
      data-reader-transcript
      aria-busy={shown !== layout.paragraphs}
      onClick={playFromClick}
      onKeyDown={moveBetweenTimes}
    >
      {shown.map(({ start, speaker, lines }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: paragraphs have no ids, and keep their order
        <SpokenRow key={index} start={start / SECOND} isFirst={index === 0} speaker={speakerOf(speaker, index)}>
          <SpokenLines lines={lines} />
        </SpokenRow>
      ))}
    </div>
  )
})

/** Apart from the speaker, whose change draws no word again. */
const SpokenLines = memo(function SpokenLines({ lines }: { lines: TranscriptLine[] }) {
  return lines.map(({ index, start, words, isTimed }) => {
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
})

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
