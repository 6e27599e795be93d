/*
 * Checks that a speller built from typed and pack terms rewrites words in place, and that words
 * joined into one take the first start and the last end.
 */
import { expect, test } from 'vitest'
import { combineSpellingTerms } from './terms'
import { createSpeller } from './timed-words'

const timed = (text: string, space = ' ') =>
  text.split(' ').map((word, start) => ({ text: space + word, start, end: start + 1 }))

test.each([' ', ''])('a certain spelling keeps its place in the sound, with "%s" before each word', (space) => {
  const spell = createSpeller(combineSpellingTerms(['Supabase'], ['GitHub']))
  const spelled = spell(timed('we met Superbase on Git Hub today', space))
  expect(spelled.map(({ text, start, end }) => [text.trim(), start, end])).toEqual([
    ['we', 0, 1],
    ['met', 1, 2],
    ['Supabase', 2, 3],
    ['on', 3, 4],
    ['GitHub', 4, 6],
    ['today', 6, 7],
  ])
  // With no certain match the speller hands back the very array it was given, hence `toBe` and not
  // `toEqual`.
  const plain = timed('we met a lot of people', space)
  expect(spell(plain)).toBe(plain)
})
