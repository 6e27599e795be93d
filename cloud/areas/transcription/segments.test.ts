import { spreadTexts } from '@shared/time/spans'
import { expect, test } from 'vitest'
import { withoutKnownWords } from './segments'

const SPAN = { start: 10, end: 14 }
const line = (text: string, start: number, end: number) => ({ text, start: start * 1000, end: end * 1000 })

test.each([
  { lines: 'reach into it', known: [line('the cold', 9, 11), line('selfish man', 13, 15)], kept: 'and rather' },
  { lines: 'share a cut word', known: [line('the cold,', 9, 10), line('Selfish man', 14.1, 15)], kept: 'and rather' },
  { lines: 'only touch it', known: [line('he was', 9, 10), line('is to be', 14, 15)], kept: 'cold and rather selfish' },
  { lines: 'repeat it later', known: [line('cold', 7, 8), line('selfish', 16, 17)], kept: 'cold and rather selfish' },
  { lines: 'run across it', known: [line('he was a man', 9, 15)], kept: 'cold and rather selfish' },
])('an unheard stretch gets no word twice when the live lines $lines', ({ known, kept }) => {
  const words = withoutKnownWords(spreadTexts(['cold', 'and', 'rather', 'selfish'], SPAN), SPAN, known)
  expect(words.map(({ text }) => text).join(' ')).toBe(kept)
})
