/*
 * Draws segments as rows, each with a time, a speaker and the text. `toSegmentBlocks` turns the
 * segments into blocks, the voices are looked up by a block's speaker label, and `speakerOf` picks
 * what stands above the words: a plain badge, a badge to click, or the rename form. `renamed`
 * holds the index of the one block whose form is open. Clicks that play and keys that move are
 * handled once, on the element around the rows.
 */
import { useSpeakerVoices } from '@renderer/components/transcript/speakers/use-speaker-voices'
import type { CloudTranscriptSegment, TranscriptSpeaker } from '@shared/cloud/transcripts'
import { SECOND } from '@shared/time/durations'
import { Fragment, useMemo, useState } from 'react'
import { moveBetweenParagraphs, useTabStop } from './move-between-paragraphs'
import { RenameSpeakerForm } from './RenameSpeakerForm'
import { SpeakerBadge } from './SpeakerBadge'
import { SpokenRow, usePlayFromClick } from './SpokenRow'
import { toSegmentBlocks } from './segment-blocks'
import type { RenameSpeaker } from './TranscriptText'

interface SpeakerSegmentBlocksProps {
  segments: CloudTranscriptSegment[]
  speakers: TranscriptSpeaker[]
  typedNames?: ReadonlySet<string>
  /** Without it, names can only be read. */
  onRename?: RenameSpeaker
}

/** A text whose words have no times, such as a translation. */
export function SpeakerSegmentBlocks({ segments, speakers, typedNames, onRename }: SpeakerSegmentBlocksProps) {
  const blocks = useMemo(() => toSegmentBlocks(segments), [segments])
  const voices = useSpeakerVoices(blocks, speakers, typedNames)
  // The line spans below carry `data-reader-line-start`, which this handler does not look for, so
  // here only the time button of a row plays.
  const playFromClick = usePlayFromClick()
  const tabStop = useTabStop()
  const [renamed, setRenamed] = useState<number | null>(null)
  // Gives undefined when the label has no voice, and the row then shows no name.
  const speakerOf = (index: number, label: string | null) => {
    const voice = voices?.get(label)
    const speaker = voice?.speaker
    if (!onRename || !speaker) return voice && <SpeakerBadge voice={voice} />
    if (index !== renamed) {
      // Only the first badge is reached by Tab, the same rule that `SpokenRow` keeps for its time
      // buttons.
      return <SpeakerBadge voice={voice} tabIndex={index === 0 ? 0 : -1} onClick={() => setRenamed(index)} />
    }
    return (
      <RenameSpeakerForm
        name={speaker.displayName || speaker.label}
        onSave={(name) => onRename(speaker, name)}
        onClose={() => setRenamed(null)}
      />
    )
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the times are the buttons
    <div ref={tabStop} data-reader-transcript onClick={playFromClick} onKeyDown={moveBetweenParagraphs}>
      {blocks.map(({ speaker, start, segments }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: blocks have no ids, and keep their order
        <SpokenRow key={index} start={start / SECOND} isFirst={index === 0} speaker={speakerOf(index, speaker)}>
          {segments.map(({ start, text }, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the same
            <Fragment key={at}>
              {at > 0 && ' '}
              <span data-reader-line-start={start / SECOND}>{text.trim()}</span>
            </Fragment>
          ))}
        </SpokenRow>
      ))}
    </div>
  )
}
