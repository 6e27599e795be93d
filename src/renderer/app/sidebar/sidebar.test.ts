/*
 * Pins down which sidebar line an address lights and which routes go without a sidebar.
 */
import { expect, test } from 'vitest'
import { activeFlowItem } from './active-item'
import { routeRendersSidebar } from './geometry'

// `%E0%A4` is a cut-off UTF-8 sequence that cannot be decoded, so the id is expected back as it
// was. `%20x%20` is trimmed to `x`, and a lone `%20` leaves no id, hence 'all'.
test.each([
  ['/ask/prompts', '', 'ask'],
  ['/asked', '', null],
  ['/collections/', '', 'collections'],
  ['/collections/a%20b/about', '', 'collection:a b'],
  ['/collections/%E0%A4', '', 'collection:%E0%A4'],
  ['/transcripts', '?in=collection:%20x%20', 'collection:x'],
  ['/transcripts', '?in=collection:%20', 'all'],
  ['/transcripts', '?in=people', 'people'],
  ['/transcripts', '?in=nonsense', 'all'],
  ['/transcripts/7', '?in=meetings', 'all'],
  ['/transcript/local/7', '', 'all'],
  ['/support', '?new=1', 'help'],
])('%s%s lights %s', (path, search, expected) => {
  expect(activeFlowItem(path, search)).toBe(expected)
})

test('a route that only begins like one without a sidebar keeps it', () => {
  const paths = ['/sign-in/x', '/meeting-notes', '/sign-in-help', '/meeting-notes-archive']
  expect(paths.map(routeRendersSidebar)).toEqual([false, false, true, true])
})
