/*
 * Checks that languages and kinds of models are told apart by text alone. Each setting in the
 * first table goes through two functions, so the code and the model picked for it are checked
 * together.
 */
import { expect, test } from 'vitest'
import {
  DANISH_WHISPER_MODEL_ID,
  explicitLanguageCode,
  isStreamingAsrModelId,
  languageWhisperModelId,
  streamingAsrLanguage,
  whisperModelNeedsNoTimestamps,
} from './speech-models'

test.each([
  ['DA', 'da'],
  ['da-DK', 'da'],
  ['Danish', 'da'],
  [' CY ', 'cy'],
  ['de_ch', 'de'],
  ['auto', null],
  ['multi', null],
  ['', null],
  [undefined, null],
])('the setting %j is the language %s', (setting, code) => {
  expect(explicitLanguageCode(setting)).toBe(code)
  expect(languageWhisperModelId(setting)).toBe(code === 'da' ? DANISH_WHISPER_MODEL_ID : null)
})

test('only the name of a model file decides about timestamps, not its folder', () => {
  expect(whisperModelNeedsNoTimestamps('C:\\models\\whisper-EDDA.gguf')).toBe(true)
  // The folder holds "edda" too, but a slash follows it, and the pattern allows none before the
  // end.
  expect(whisperModelNeedsNoTimestamps('/home/hedda/whisper-small.gguf')).toBe(false)
})

test.each([
  ['kroko-fr-community-64-l-001', 'fr'],
  ['kroko-fra-1', null],
  ['whisper-small', null],
])('%s streams %s', (id, language) => {
  expect([isStreamingAsrModelId(id), streamingAsrLanguage(id)]).toEqual([language !== null, language])
})
