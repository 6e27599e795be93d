import { useEffectiveUiLanguage } from '@renderer/lib/i18n'
import { findSpeaker, getSpeakerDisplayName } from '@renderer/lib/transcript/speaker-labels'
import type { TranscriptSpeaker } from '@shared/cloud/transcripts'
import { personColourLabel, speakerColour } from '@shared/speakers/colours'
import { useMemo } from 'react'

export interface SpeakerVoice {
  name: string
  colour: string | undefined
  /** The recording's row of this voice, by which it is renamed. A name that was typed for single lines is changed there. */
  speaker: TranscriptSpeaker | undefined
}

/** By label. */
export type SpeakerVoices = ReadonlyMap<string | null, SpeakerVoice>

/** The name and colour of each label. Null for all of them where nobody is told apart. */
export function useSpeakerVoices(
  spoken: readonly { speaker: string | null }[],
  speakers: TranscriptSpeaker[],
  typedNames?: ReadonlySet<string>,
): SpeakerVoices | null {
  const language = useEffectiveUiLanguage()
  // biome-ignore lint/correctness/useExhaustiveDependencies: voices that nobody has named are called "Speaker A" in it
  return useMemo(() => {
    const labels = [...new Set(spoken.map(({ speaker }) => speaker))]
    const known = labels.filter((label) => label !== null)
    if (known.length === 0) return null
    const colourLabel = personColourLabel(known, (label) => getSpeakerDisplayName(label, speakers))
    return new Map(
      labels.map((label): [string | null, SpeakerVoice] => [
        label,
        {
          name: getSpeakerDisplayName(label, speakers),
          colour: label ? speakerColour(colourLabel(label)) : undefined,
          speaker: label && typedNames?.has(label) ? undefined : findSpeaker(label, speakers),
        },
      ]),
    )
  }, [spoken, speakers, typedNames, language])
}
