/*
 * Checks whose name `floatingLines` gives to the words still being heard, for the three forms of
 * `voice`: undefined, a label and null.
 */
import { PALETTE } from '@shared/speakers/colours'
import { expect, test } from 'vitest'
import { floatingLines } from './floating-recorder'

const turn = (speaker: string, text: string) => ({ speaker, text, startMs: 0, endMs: 0, isFinal: true })

test.each([
  { name: 'the last speaker', voice: undefined, speaker: 'Ann' },
  { name: 'the voice that is heard', voice: 'B', speaker: 'Bo' },
  { name: 'nobody, while the voice is not known', voice: null, speaker: '' },
])('the words being heard are those of $name', ({ voice, speaker }) => {
  // The card holds two lines, so the partial text and Ann's turn fill it and Bo's "Hello." drops
  // out.
  const lines = floatingLines({
    turns: [turn('B', 'Hello.'), turn('A', 'Good morning.')],
    partialText: ' And now ',
    voice,
    speakerNames: { A: 'Ann', B: 'Bo' },
    colourOf: () => PALETTE[0] ?? '',
  })
  expect(lines).toMatchObject([
    { speaker: 'Ann', text: 'Good morning.' },
    { speaker, text: 'And now' },
  ])
})
