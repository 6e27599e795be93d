import type { TranscriptTurn } from '@renderer/meeting/state/meeting-state'
import { resolveSpeakerName } from '@renderer/meeting/state/turn-names'
import { personColours } from '@shared/speakers/colours'
import { useMemo } from 'react'
import { useShallow } from 'zustand/react/shallow'

/** The same function until a new speaker or a new name appears. */
export function usePersonColours(turns: readonly TranscriptTurn[], speakerNames: Record<string, string>) {
  const labels = useDistinct(turns, 'speaker')
  const typedNames = useDistinct(turns, 'speakerOverride')
  return useMemo(
    () =>
      personColours(
        [...labels.map((speaker) => ({ speaker })), ...typedNames.map((speakerOverride) => ({ speakerOverride }))],
        (label) => resolveSpeakerName(label, speakerNames),
      ),
    [labels, typedNames, speakerNames],
  )
}

/** The same list while it holds the same values. */
function useDistinct(turns: readonly TranscriptTurn[], field: 'speaker' | 'speakerOverride') {
  const values = useMemo(() => [...new Set(turns.map((turn) => turn[field]))], [turns, field])
  return useShallow(() => values)(null)
}
