/*
 * Covers how the reader is entered and left: which navigation state is accepted as a list, which
 * recordings lie beside the open one, where the way back leads, and which tab is shown first.
 * Everything is computed from the arguments, without a router or a page.
 */
import { expect, test } from 'vitest'
import type { OpenRecording } from './open-recording'
import { neighbours, readerBackWay, readReaderList } from './reader-list'
import { pickSmartDefaultTab, tabFromParam } from './tabs'

const items = [{ id: 'a' }, { id: 'b' }, { id: 'c' }]

test('only a list with recordings and an address of the application counts', () => {
  // Entries without a usable id are dropped and a blank label becomes null, but neither makes the
  // whole list invalid.
  const list = { items: [...items, {}, null, { id: '' }], backTo: '/collections/7', label: ' ' }
  expect(readReaderList({ readerList: list })).toEqual({ items, backTo: '/collections/7', label: null })
  // Each differs from the accepted list in one field. The second address also begins with a slash,
  // yet a browser would read it as another host; the third list has no recording left.
  const refused = [
    { ...list, backTo: 'https://example.com' },
    { ...list, backTo: '//example.com' },
    { ...list, items: [{}] },
  ]
  for (const readerList of [...refused, null, 'list']) expect(readReaderList({ readerList })).toBeNull()
})

test('the neighbours are those of the list', () => {
  const list = { items, backTo: '/transcripts', label: null }
  expect(neighbours(list, 'b')).toEqual({ position: 2, total: 3, previous: 'a', next: 'c' })
  expect(neighbours(list, 'c')).toEqual({ position: 3, total: 3, previous: 'b', next: null })
  // Without a match there are no neighbours either: index -1 plus one would otherwise offer the
  // first recording as the next.
  expect(neighbours(list, 'x')).toEqual({ position: 0, total: 3, previous: null, next: null })
  expect(neighbours(null, 'a')).toEqual({ position: 0, total: 0, previous: null, next: null })
})

// History is used only when one step back lands on the target: coming from /ask, the collection
// needs a new entry. The list of all recordings is recognised by its path, whatever its query.
test.each([
  [{ readerList: { items, backTo: '/collections/7', label: 'Board' } }, '/ask', 'list', '/collections/7', false],
  [{ readerList: { items, backTo: '/collections/7' } }, '/collections/7', 'list', '/collections/7', true],
  [null, '/transcripts?in=meetings', 'all', '/transcripts', true],
  [null, '/ask/1', 'previous', '/ask/1', true],
  [null, null, 'all', '/transcripts', false],
])('with the state %j, coming from %s, the way back is "%s"', (state, previous, place, href, viaHistory) => {
  expect(readerBackWay(state, previous)).toMatchObject({ place, href, viaHistory })
})

test('the page opens where the link points, else on the first tab with something to read', () => {
  expect(['Transcript', 'actions', 'translated', 'nonsense', null].map(tabFromParam)).toEqual([
    ...['transcript', 'action-items', 'transcript', null, null],
  ])

  // A summary of spaces does not count, while the flag for notes is enough even when their content
  // is empty.
  const first = (summaryMarkdown: string, originalContent: string, hasNotes = false) =>
    pickSmartDefaultTab({ detail: { summaryMarkdown, hasNotes }, fallback: { originalContent } } as OpenRecording)
  expect([first('March', 'Ask Robin'), first(' ', 'Ask Robin'), first('', '', true), first(' ', ' ')]).toEqual([
    ...['summary', 'notes', 'notes', 'transcript'],
  ])
})
