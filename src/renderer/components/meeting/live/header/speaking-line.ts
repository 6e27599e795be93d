import { useT } from '@renderer/lib/i18n'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { resolveTurnDisplayName, speakingTurn } from '@renderer/meeting/state/turn-names'
import { useShallow } from 'zustand/react/shallow'
import { usePersonColours } from '../use-person-colours'
import { liveWords } from '../words'

/** Who is speaking, with that person's colour. */
export function useSpeakingLine(paused: boolean): { line: string; tint?: string } {
  const { t } = useT(liveWords)
  const [turns, speakerNames, isHearing, turn] = useMeetingStore(
    useShallow(({ transcriptTurns, speakerNames, partialTranscript }) => {
      const speaking = speakingTurn(transcriptTurns, partialTranscript)
      return [transcriptTurns, speakerNames, partialTranscript.trim() !== '', speaking] as const
    }),
  )
  const colourOf = usePersonColours(turns, speakerNames)

  if (paused) return { line: t('meetingHeroPausedLine') }
  if (!isHearing) return { line: t('meetingHeroListening') }
  if (!turn) return { line: t('meetingHeroSpeakingAnon') }
  return {
    line: t('meetingHeroSpeakingNamed', { name: resolveTurnDisplayName(turn, speakerNames) }),
    tint: colourOf(turn),
  }
}
