import { useT } from '@renderer/lib/i18n'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { heardVoice, resolveTurnDisplayName, speakingTurn } from '@renderer/meeting/state/turn-names'
import { useShallow } from 'zustand/react/shallow'
import { usePersonColours } from '../use-person-colours'
import { liveWords } from '../words'

/** Who is speaking, with that person's colour. */
export function useSpeakingLine(paused: boolean): { line: string; tint?: string } {
  const { t } = useT(liveWords)
  const [turns, speakerNames, isHearing, speaker, speakerOverride] = useMeetingStore(
    useShallow((meeting) => {
      const { transcriptTurns, speakerNames, partialTranscript } = meeting
      const voice = heardVoice(meeting)
      // The words come a moment later than the voice.
      const speakingNow = voice === undefined ? undefined : (meeting.liveSpeakingNow ?? voice)
      const turn = speakingTurn(transcriptTurns, partialTranscript, speakingNow)
      const isHearing = partialTranscript.trim() !== ''
      return [transcriptTurns, speakerNames, isHearing, turn?.speaker, turn?.speakerOverride] as const
    }),
  )
  const colourOf = usePersonColours(turns, speakerNames)

  if (paused) return { line: t('meetingHeroPausedLine') }
  if (!isHearing) return { line: t('meetingHeroListening') }
  if (!speaker) return { line: t('meetingHeroSpeakingAnon') }
  const turn = { speaker, speakerOverride }
  return {
    line: t('meetingHeroSpeakingNamed', { name: resolveTurnDisplayName(turn, speakerNames) }),
    tint: colourOf(turn),
  }
}
