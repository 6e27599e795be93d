import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { expect, test } from 'vitest'
import { loadRememberedEngine, saveStartEngine } from './start-engine'

test("a user's own pick wins; without one, the last pick on this computer holds", async () => {
  await pushCurrentUserToMain('mara')
  await saveStartEngine('local')
  await pushCurrentUserToMain('jonas')
  expect(await loadRememberedEngine()).toBe('local')

  await saveStartEngine('cloud')
  await pushCurrentUserToMain('mara')
  expect(await loadRememberedEngine()).toBe('local')
})
