import type { TranscriptTurn } from '@renderer/meeting/state/meeting-state'
import { resolveSpeakerName } from '@renderer/meeting/state/turn-names'
import { personColours } from '@shared/speakers/colours'
import { useMemo } from 'react'

export function usePersonColours(turns: readonly TranscriptTurn[], speakerNames: Record<string, string>) {
  return useMemo(() => personColours(turns, (label) => resolveSpeakerName(label, speakerNames)), [turns, speakerNames])
}
