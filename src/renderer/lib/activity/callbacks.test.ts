/*
 * Checks which page opens for the panel a job came from, including the fallback to upload when no
 * panel is given.
 */
import { LOCAL_MODE_SETTINGS } from '@renderer/lib/navigation/paths'
import { expect, test, vi } from 'vitest'
import { createActivityCallbacks } from './callbacks'

test.each([
  [undefined, '/upload'],
  ['upload', '/upload'],
  ['screen-recording', '/transcripts'],
  ['offline-tab-test', LOCAL_MODE_SETTINGS],
] as const)('a job from the panel %s opens %s', (panel, path) => {
  const navigate = vi.fn()
  createActivityCallbacks(navigate).openSourcePanel(panel)
  expect(navigate).toHaveBeenCalledExactlyOnceWith(path)
})
