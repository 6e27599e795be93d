import type { TranscriptTurn } from './meeting-state'

type SpokenTurn = Pick<TranscriptTurn, 'text' | 'speaker' | 'speakerOverride'>

/** True for "Speaker A", and for the forms that live turns give it: `A` and `A#2`. */
export function isAnonymousLabel(label: string | null | undefined): label is string {
  return /^(Speaker )?[A-Z](#\d+)?$/.test(label ?? '')
}

/** A paragraph for each turn. Anonymous labels are left out, or the model would write of "Speaker A" in the notes. */
export function buildTranscriptForLLM(turns: readonly SpokenTurn[], speakerNames: Record<string, string> = {}): string {
  return turns
    .filter(({ text }) => text.trim())
    .map((turn) => {
      const name = nameOf(turn, speakerNames)
      return name ? `${name}: ${turn.text}` : turn.text
    })
    .join('\n\n')
}

function nameOf({ speaker, speakerOverride }: SpokenTurn, speakerNames: Record<string, string>): string {
  const label = speaker ?? ''
  return speakerOverride?.trim() || speakerNames[label] || (isAnonymousLabel(label) ? '' : label)
}
