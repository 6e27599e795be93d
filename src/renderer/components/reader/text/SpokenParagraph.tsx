import type { SpeakerVoice } from '@renderer/components/transcript/speakers/use-speaker-voices'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import type { TranscriptParagraph } from '@renderer/lib/reader/transcript-lines'
import type { MomentPin } from '@shared/notes/moments'
import { SECOND } from '@shared/time/durations'
import { memo, useRef } from 'react'
import { MomentMarker } from '../notes/MomentMarker'
import { ParagraphSpeaker } from '../speakers/ParagraphSpeaker'
import { RenameSpeakerForm } from './RenameSpeakerForm'
import { SpokenLines } from './SpokenLines'
import { SpokenRow } from './SpokenRow'
import type { RenameSpeaker } from './TranscriptText'

interface SpokenParagraphProps {
  index: number
  paragraph: TranscriptParagraph
  voice: SpeakerVoice | undefined
  pins: MomentPin[] | undefined
  isRenamed: boolean
  onRename: RenameSpeaker | undefined
  onStartRenaming(index: number): void
  onStopRenaming(): void
}

export const SpokenParagraph = memo(function SpokenParagraph(props: SpokenParagraphProps) {
  const { index, paragraph, pins = [], onStopRenaming } = props
  const heading = useRef<HTMLDivElement>(null)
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
  // A name that was typed for single lines is changed there.
  const canRename = onRename && speaker && speaker.displayName !== speaker.label
  if (!canRename) return <ParagraphSpeaker index={index} voice={voice} />
  if (!isRenamed) return <ParagraphSpeaker index={index} voice={voice} onRename={() => onStartRenaming(index)} />
  return (
    <RenameSpeakerForm
      name={speaker.displayName || speaker.label}
      onSave={(name) => onRename(speaker, name)}
      onClose={onStopRenaming}
    />
  )
}
