/*
 * Checks that folding keeps positions, that queries split into unique folded words, and that
 * excerpts are cut at blanks.
 */
import { expect, test } from 'vitest'
import { excerptAround, foldForSearch, searchTerms } from './search'

test('folding keeps every character in its place', () => {
  const moved: string[] = []
  for (let code = 0; code <= 0x10ffff; code++) {
    const character = String.fromCodePoint(code)
    // Lengths are in UTF-16 units, as match positions are. One character that grew or shrank would
    // shift every match after it.
    if (foldForSearch(character).length !== character.length) moved.push(character)
  }
  expect(moved).toEqual([])
  expect(foldForSearch('ÉTÉ İzmir Yıldız 予算 한국 👍🏽 Ü')).toBe('ete izmir yildiz 予算 한국 👍🏽 u')
})

test('a query becomes words, however its accents are typed', () => {
  expect(searchTerms('  Cafe\u0301 plans  CAFÉ ')).toEqual(['cafe', 'plans'])
  expect(searchTerms('"Budget plan" «für» 「予算」 דו"ח')).toEqual(['budget', 'plan', 'fur', '予算', 'דו"ח'])
  expect(searchTerms(' \n "')).toEqual([])
})

test('an excerpt is made of whole words on one line', () => {
  const text = `${'before '.repeat(20)}the\nbudget  for March${' after'.repeat(40)}`
  const start = text.indexOf('budget')
  // The match starts at 144, so the cut at 120 falls inside a word and moves on to 126.
  expect(excerptAround(text, { start, end: start + 6 })).toMatch(
    /^\.\.\.(before )+the budget for March( after)+\.\.\.$/,
  )
  expect(excerptAround('the budget', { start: 4, end: 10 })).toBe('the budget')
  // Without blanks the cut stays inside the word.
  expect(excerptAround('x'.repeat(300), { start: 150, end: 151 })).toMatch(/^\.{3}x+\.{3}$/)
})
