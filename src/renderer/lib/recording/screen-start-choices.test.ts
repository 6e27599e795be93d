/*
 * Checks the remembered start choices through their public functions: how long they last, which
 * calls leave them untouched, and how a database row restores them. Both tests use the same
 * storage without clearing it, so they keep to different ids.
 */
import { expect, test } from 'vitest'
import {
  forgetScreenStartCollections,
  forgetScreenStartLanguage,
  MAX_SCREEN_SESSIONS,
  rememberScreenStartCollections,
  rememberScreenStartEngine,
  rememberScreenStartLanguage,
  restoreScreenStartChoices,
  screenStartCollectionsFor,
  screenStartEngineFor,
  screenStartLanguageFor,
} from './screen-start-choices'

const choicesOf = (id: string | null) => [
  screenStartEngineFor(id),
  screenStartLanguageFor(id),
  screenStartCollectionsFor(id),
]

test('each choice is kept for its recording, until it is forgotten or many newer recordings have started', () => {
  rememberScreenStartEngine('a', 'local')
  rememberScreenStartLanguage('a', 'de')
  rememberScreenStartCollections('a', ['c-1'])
  // An empty list is ignored and doesn't erase 'c-1'.
  rememberScreenStartCollections('a', [])
  rememberScreenStartLanguage(null, 'fr')
  expect([choicesOf('a'), choicesOf('b'), choicesOf(null)]).toEqual([
    ['local', 'de', ['c-1']],
    [null, null, []],
    [null, null, []],
  ])

  forgetScreenStartLanguage('a')
  forgetScreenStartCollections('a')
  expect(choicesOf('a')).toEqual(['local', null, []])

  rememberScreenStartEngine('b', 'cloud')
  // Remembering 'a' again moves it behind 'b'. With the 49 later ones that makes 51 entries for 50
  // places, so 'b' drops out.
  rememberScreenStartEngine('a', 'local')
  for (let index = 1; index < MAX_SCREEN_SESSIONS; index++) rememberScreenStartEngine(`later-${index}`, 'cloud')
  expect(['a', 'b'].map(screenStartEngineFor)).toEqual(['local', null])
})

test('what a crash has taken comes back from the row, but not what was forgotten on purpose', () => {
  const restore = (id: string) => {
    restoreScreenStartChoices({ session_id: id, start_engine: 'local', start_language: 'de' })
    return choicesOf(id)
  }
  expect(restore('lost')).toEqual(['local', 'de', []])
  forgetScreenStartLanguage('lost')
  // The engine is still remembered, which makes the restore return before it reaches the language.
  expect(restore('lost')).toEqual(['local', null, []])
})
