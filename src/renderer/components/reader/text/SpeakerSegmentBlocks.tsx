import { useSpeakerVoices } from '@renderer/components/transcript/speakers/use-speaker-voices'
import type { CloudTranscriptSegment, TranscriptSpeaker } from '@shared/cloud/transcripts'
import { SECOND } from '@shared/time/durations'
import { useMemo } from 'react'
import { moveBetweenTimes } from './move-between-times'
import { SpeakerBadge } from './SpeakerBadge'
import { SpokenRow, usePlayFromClick } from './SpokenRow'
import { toSegmentBlocks } from './segment-blocks'

interface SpeakerSegmentBlocksProps {
  segments: CloudTranscriptSegment[]
  speakers: TranscriptSpeaker[]
}

/** A text whose words have no times, such as a translation. */
export function SpeakerSegmentBlocks({ segments, speakers }: SpeakerSegmentBlocksProps) {
  const blocks = useMemo(() => toSegmentBlocks(segments), [segments])
  const voices = useSpeakerVoices(blocks, speakers)
  const playFromClick = usePlayFromClick()
  const badgeOf = (speaker: string | null) => {
    const voice = voices?.get(speaker)
    return voice && <SpeakerBadge voice={voice} />
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the times are the buttons
    <div data-reader-transcript onClick={playFromClick} onKeyDown={moveBetweenTimes}>
      {blocks.map(({ speaker, start, segments }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: blocks have no ids, and keep their order
        <SpokenRow key={index} start={start / SECOND} isFirst={index === 0} speaker={badgeOf(speaker)}>
          {segments.map(({ text }) => text.trim()).join(' ')}
        </SpokenRow>
      ))}
    </div>
  )
}
