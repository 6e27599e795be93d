/** A voice keeps its colour wherever it is shown, and one person has one colour, also under two labels. */

import { bareSpeakerLabel, UNKNOWN_SPEAKER } from './labels'

export const PALETTE = [1, 2, 3, 4, 5, 6, 7, 8].map((voice) => `var(--qv-voice-${voice})`)

const ALPHABET_LENGTH = 26

export interface SpokenTurn {
  speaker?: string
  speakerOverride?: string
}

/** 0 for "A" and "Speaker A", 26 for "AA", and a hash for any other label. */
export function paletteIndex(label: string): number {
  const bare = bareSpeakerLabel(label)
  const letters = bare.replace(/[^a-z]/gi, '').toUpperCase()
  if (letters.length === 1 || letters.length === 2) {
    return (letters.length - 1) * ALPHABET_LENGTH + letters.charCodeAt(letters.length - 1) - 'A'.charCodeAt(0)
  }
  return bare.split('').reduce((hash, unit) => (hash * 31 + unit.charCodeAt(0)) >>> 0, 0)
}

function paletteSlot(label: string): number {
  return paletteIndex(label) % PALETTE.length
}

export function speakerColour(label: string): string {
  return PALETTE[paletteSlot(label)] ?? ''
}

export function personNameKey(name: string | null | undefined): string {
  return (name ?? '').normalize('NFC').trim().toLowerCase()
}

/** Labels that show one name share a colour. A name typed on single turns takes a free one from the palette's end. */
export function personColours(
  turns: readonly SpokenTurn[],
  labelName: (label: string) => string,
): (turn: SpokenTurn) => string {
  const labels = [...new Set(turns.map(({ speaker = '' }) => speaker.trim()))]
    .filter((label) => label && label !== UNKNOWN_SPEAKER)
    .sort()
  const keyOfLabel = new Map(labels.map((label) => [label, personNameKey(labelName(label))]))
  const colourOfKey = new Map<string | undefined, string>()
  for (const [label, key] of keyOfLabel) if (!colourOfKey.has(key)) colourOfKey.set(key, speakerColour(label))

  const taken = new Set(labels.map(speakerColour))
  const free = PALETTE.filter((colour) => !taken.has(colour))
  for (const { speakerOverride } of turns) {
    const key = personNameKey(speakerOverride)
    const colour = key && !colourOfKey.has(key) && free.pop()
    if (colour) colourOfKey.set(key, colour)
  }

  return ({ speaker = '', speakerOverride }) =>
    colourOfKey.get(personNameKey(speakerOverride) || keyOfLabel.get(speaker.trim())) ?? speakerColour(speaker)
}

/** In a finished transcript: the label whose colour each label takes. Those that show one name share the first one's. */
export function personColourLabel(
  labels: readonly string[],
  nameOf: (label: string) => string | null | undefined,
): (label: string) => string {
  const firstOfName = new Map<string, string>()
  const colourLabels = new Map<string, string>()
  const inOrder = [...new Set(labels)]
    .filter((label) => label.trim())
    .sort((a, b) => paletteSlot(a) - paletteSlot(b) || a.localeCompare(b))
  for (const label of inOrder) {
    const key = personNameKey(nameOf(label))
    if (key && !firstOfName.has(key)) firstOfName.set(key, label)
    colourLabels.set(label, firstOfName.get(key) ?? label)
  }
  return (label) => colourLabels.get(label) ?? label
}
