/*
 * Checks that equal facts about a file give the same id, and that a missing or impossible fact
 * gives a random id together with the reason.
 */
import { expect, test } from 'vitest'
import { type ContentFacts, resolveStagingIdentity } from './identity'

const FILE: ContentFacts = {
  userId: 'user-abc',
  surface: 'pick-file',
  sttModelId: 'whisper-large-v3',
  language: 'en',
  durationSeconds: 838.187,
  sourceBytes: 96_305_875,
}

// An empty language counts as "en", so both runs share one key. The "-" holds the place of the
// absent translation, and 838.187 seconds become 838187.
test.each(['en', ''])('the same file always gets the same id (language %j)', (language) => {
  const identity = resolveStagingIdentity({ ...FILE, language })
  expect(identity).toEqual({
    clientStagingId: 'oc1-54ce24d50642551ce0006f6b57fda321',
    contentKey: 'v1|user-abc|pick-file|whisper-large-v3|en|-|838187|96305875',
    contentDerived: true,
    degradedReason: null,
  })
})

// The first two rows lack two facts each: the user is checked before the duration, and that before
// the size.
test.each<[Partial<ContentFacts>, string]>([
  [{ userId: ' ', durationSeconds: 0 }, 'no-user'],
  [{ durationSeconds: Infinity, sourceBytes: null }, 'no-duration'],
  [{ durationSeconds: -1 }, 'no-duration'],
  [{ sourceBytes: 1.5 }, 'no-source-bytes'],
  [{ sourceBytes: 0 }, 'no-source-bytes'],
])('%j gives a random id', (facts, degradedReason) => {
  const identity = resolveStagingIdentity({ ...FILE, ...facts })
  expect(identity).toMatchObject({ contentKey: null, contentDerived: false, degradedReason })
  expect(identity.clientStagingId).not.toMatch(/^oc1-/)
})
