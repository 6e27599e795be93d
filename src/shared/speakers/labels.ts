/**
 * The labels of voices: `SPEAKER_00` from the diarizer, "Speaker A" on saved lines, `A` on live turns, and `0:A` in a
 * cloud save, where the number counts the connections.
 */

/** The label of a line whose speaker is not known. */
export const UNKNOWN_SPEAKER = 'UNKNOWN'

const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ'

/** "Speaker A" for 0, "Speaker Z" for 25, "Speaker AA" for 26. */
export function friendlySpeakerLabel(index: number): string {
  const first = index < LETTERS.length ? '' : LETTERS.charAt(Math.floor(index / LETTERS.length) - 1)
  return `Speaker ${first}${LETTERS.charAt(index % LETTERS.length)}`
}

/** "Speaker B" gives "B". */
export function bareSpeakerLabel(label: string): string {
  return label.trim().replace(/^speaker[\s_]+/i, '')
}

/** The key of a label in `speakerNames`: "Speaker B", "speaker_b" and "b" all give "B". Empty for no label. */
export function speakerNameKey(label: string | null | undefined): string {
  return bareSpeakerLabel(label ?? '').toUpperCase()
}

export function sameSpeakerLabel(a: string | null | undefined, b: string | null | undefined): boolean {
  const key = speakerNameKey(a)
  return key !== '' && key === speakerNameKey(b)
}

/** True for "Speaker B" or "B" as the name of B, which counts as no name. */
export function isPlaceholderName(name: string, label: string): boolean {
  return !isNameLabel(label) && (sameSpeakerLabel(name, label) || sameSpeakerLabel(name, withoutConnection(label)))
}

/** Who was named for single turns of a meeting has that name as the label. */
export function isNameLabel(label: string): boolean {
  return speakerLabelText(label) === label && bareSpeakerLabel(label) === label
}

/** How a label without a name is shown: `A` and `0:A` as "Speaker A". Null for nobody. */
export function speakerLabelText(label: string | null | undefined): string | null {
  const key = speakerNameKey(label)
  if (!label || key === '' || key === UNKNOWN_SPEAKER) return null
  if (isShortName(label.trim())) return label.trim()
  const letters = withoutConnection(key)
  return /^([A-Z]{1,2}(#\d+)?|\d+)$/.test(letters) ? `Speaker ${letters}` : label.trim()
}

/** Bo, Ed and JP are people. AA to AI are voices 27 to 35, and nobody tells more of them apart. */
function isShortName(label: string): boolean {
  return /^\p{Lu}\p{Ll}$/u.test(label) || /^(?!A[A-I])[A-Z]{2}$/i.test(label)
}

/** `0:A` gives `A`. */
export function withoutConnection(label: string): string {
  return label.replace(/^\d+:/, '')
}
