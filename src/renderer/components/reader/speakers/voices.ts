import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { paletteSlot, personColourLabel } from '@shared/speakers/colours'
import { bareSpeakerLabel, isPlaceholderName, speakerLabelText } from '@shared/speakers/labels'

/** Written out, so that Tailwind finds them. */
const COLOURS = [
  'text-voice-1',
  'text-voice-2',
  'text-voice-3',
  'text-voice-4',
  'text-voice-5',
  'text-voice-6',
  'text-voice-7',
  'text-voice-8',
]

export interface Voice {
  name: string
  initial: string
  colour: string
  /** Of all the time in which somebody is known to speak, from 0 to 1. */
  share: number
}

/** By label, in the order in which they first speak. `unnamed` gives "Speaker A" for "A". */
export function findVoices(
  { segments, speakers }: Pick<TranscriptDetail, 'segments' | 'speakers'>,
  unnamed: (letters: string) => string,
): Map<string, Voice> {
  const spoken = new Map<string, number>()
  for (const { speaker, start, end } of segments) {
    if (speaker && speakerLabelText(speaker)) spoken.set(speaker, (spoken.get(speaker) ?? 0) + Math.max(0, end - start))
  }
  const total = [...spoken.values()].reduce((sum, time) => sum + time, 0)
  const nameFor = (label: string) => speakers.find((speaker) => speaker.label === label)?.displayName
  const colourLabel = personColourLabel([...spoken.keys()], nameFor)
  return new Map(
    [...spoken].map(([label, time]) => {
      const given = nameFor(label)
      const colour = COLOURS[paletteSlot(colourLabel(label))] ?? ''
      return [label, { ...nameOf(label, given, unnamed), colour, share: total > 0 ? time / total : 0 }]
    }),
  )
}

/** A label may itself be a name, and a given name may only repeat the label. */
function nameOf(label: string, given: string | null | undefined, unnamed: (letters: string) => string) {
  const text = speakerLabelText(label) ?? label
  const letters = bareSpeakerLabel(text)
  const name = given && !isPlaceholderName(given, label) ? given : null
  const [initial = ''] = name ?? letters
  return { name: name ?? (letters === text ? text : unnamed(letters)), initial }
}
