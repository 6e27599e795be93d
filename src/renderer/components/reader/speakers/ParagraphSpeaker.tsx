import type { SpeakerVoice } from '@renderer/components/transcript/speakers/use-speaker-voices'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { createContext, type RefObject, use, useRef, useState } from 'react'
import { SpeakerBadge } from '../text/SpeakerBadge'
import { ParagraphSpeakerMenu } from './ParagraphSpeakerMenu'
import { speakerColumnWords } from './words'

/** The recording whose paragraphs can be given to other speakers. A ref, so that a change redraws no paragraph. */
export const CorrectedRecording = createContext<RefObject<OpenRecording> | null>(null)

interface ParagraphSpeakerProps {
  /** The place of the paragraph in the transcript. */
  index: number
  voice: SpeakerVoice
  /** Names this speaker in the whole recording. */
  onRename?: () => void
}

export function ParagraphSpeaker({ index, voice, onRename }: ParagraphSpeakerProps) {
  const { t } = useT(speakerColumnWords)
  const recording = use(CorrectedRecording)
  const badge = useRef<HTMLButtonElement>(null)
  /** As it was when the menu opened: its lines may be replaced meanwhile. */
  const [opened, setOpened] = useState<OpenRecording | null>(null)
  const tabIndex = index === 0 ? 0 : -1
  if (!recording) return <SpeakerBadge voice={voice} tabIndex={tabIndex} onClick={onRename} />
  return (
    <span className="relative">
      <SpeakerBadge
        ref={badge}
        tabIndex={tabIndex}
        voice={voice}
        hint={t('readerChangeSpeaker')}
        aria-haspopup="menu"
        aria-expanded={opened !== null}
        onClick={() => setOpened(recording.current)}
      />
      {opened && (
        <ParagraphSpeakerMenu
          recording={opened}
          index={index}
          name={voice.name}
          onRename={onRename}
          onClose={() => setOpened(null)}
          onReturnFocus={() => takeLostFocus(badge.current)}
        />
      )}
    </span>
  )
}
