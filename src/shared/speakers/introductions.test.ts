/*
 * Runs spoken introductions in four languages through the name reader and compares each result
 * exactly, with an empty string meaning no name.
 */
import { expect, test } from 'vitest'
import { suggestNameFromIntro } from './introductions'

// Without capitals, "anna berg" is cut to one word, and "40" fails because a name must start with
// a letter.
test.each([
  ['Yes, I’m Anna Berg, nice to meet you', 'en', 'Anna Berg'],
  ['“Hello” my name is Ravi and I agree', 'en-GB', 'Ravi'],
  ['yes my name is anna berg', null, 'Anna'],
  ['Sure, go ahead', 'en', ''],
  ['I am 40', 'en', ''],
  ['はい、アンナさんです。', 'ja', 'アンナ'],
  ['はい 私は田中と申します', 'ja-JP', '田中'],
  ['네, 저는 김민수입니다', 'ko', '김민수'],
  ['네 안나예요', 'ko', '안나'],
  ['可以，我叫王小明。', 'zh', '王小明'],
])('"%s" (%s) names "%s"', (text, language, name) => {
  expect(suggestNameFromIntro(text, language)).toBe(name)
})
