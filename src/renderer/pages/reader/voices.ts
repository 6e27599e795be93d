import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { bareSpeakerLabel } from '@shared/speakers/labels'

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
    if (speaker) spoken.set(speaker, (spoken.get(speaker) ?? 0) + Math.max(0, end - start))
  }
  const total = [...spoken.values()].reduce((sum, time) => sum + time, 0)
  return new Map(
    [...spoken].map(([label, time], index) => {
      const name = speakers.find((speaker) => speaker.label === label)?.displayName
      const letters = bareSpeakerLabel(label)
      const [initial = ''] = name || letters
      const colour = COLOURS[index % COLOURS.length] ?? ''
      return [label, { name: name || unnamed(letters), initial, colour, share: total > 0 ? time / total : 0 }]
    }),
  )
}
