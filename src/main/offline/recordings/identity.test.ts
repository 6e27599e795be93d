import { expect, test } from 'vitest'
import { type ContentFacts, stagingIdOfContent } from './identity'

const FILE: ContentFacts = {
  userId: 'user-abc',
  surface: 'pick-file',
  sttModelId: 'whisper-large-v3',
  language: 'en',
  durationSeconds: 838.187,
  sourceBytes: 96_305_875,
}

test.each(['en', ''])('the same file always gets the same id (language %j)', (language) => {
  expect(stagingIdOfContent({ ...FILE, language })).toBe('oc1-54ce24d50642551ce0006f6b57fda321')
})

test.each<Partial<ContentFacts>>([
  { userId: ' ' },
  { durationSeconds: Infinity },
  { durationSeconds: -1 },
  { durationSeconds: 0 },
  { sourceBytes: null },
  { sourceBytes: 1.5 },
  { sourceBytes: 0 },
])('%j gives a random id', (facts) => {
  expect(stagingIdOfContent({ ...FILE, ...facts })).not.toMatch(/^oc1-/)
})
