import { expect, test } from 'vitest'
import { PALETTE, paletteIndex, personColours } from './colours'

test('a label has its place in the palette in every form', () => {
  expect(['A', ' speaker c', 'B#2', 'Z', 'AB', '12'].map(paletteIndex)).toEqual([0, 2, 1, 25, 27, 49 * 31 + 50])
})

test('one person has one colour, and a name without a label takes a free one', () => {
  const names: Record<string, string> = { A: 'Mara', B: 'Tomás', C: 'mara ' }
  const turns = [
    { speaker: 'C' },
    { speaker: 'A' },
    { speaker: 'B' },
    { speaker: 'A', speakerOverride: 'TOMÁS' },
    { speaker: 'H' },
    { speakerOverride: 'Aiko' },
  ]
  const colourOf = personColours(turns, (label) => names[label] ?? label)
  expect(turns.map((turn) => PALETTE.indexOf(colourOf(turn)))).toEqual([0, 0, 1, 1, 7, 6])
})
