/*
 * Tables of input and expected result for what is decided when a recording is opened: the address
 * it is redirected to, the title it gets in the reader and in the list, and what this computer
 * adds to the cloud's detail. The functions are called directly with plain objects, so no test
 * leaves anything behind for the next.
 */
import type { LocalFallbackSummary, ResolvedTranscriptId } from '@bridge/namespaces/transcript'
import type { Transcript } from '@renderer/lib/library/entries'
import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import { asStagingId } from '@shared/ids'
import { expect, test } from 'vitest'
import { nameInList, pickDisplayTranscriptName } from './display-name'
import { withLocalFallback } from './local-fallback'
import { deriveTranscriptRedirect } from './redirect'

const S = asStagingId('oc1-s')

// Null means that the address stays. An id already in its final form is not redirected to itself,
// an id in the account wins over the one of this computer, and an unknown kind is left alone even
// when it carries a transcript id.
test.each<[string, ResolvedTranscriptId, string | null]>([
  ['m1', { kind: 'media', transcriptId: 't1', stagingId: null }, 't1'],
  ['t1', { kind: 'transcript', transcriptId: 't1', stagingId: null }, null],
  ['oc1-s', { kind: 'staging', transcriptId: null, stagingId: S }, 'local:oc1-s'],
  ['local:oc1-s', { kind: 'staging', transcriptId: null, stagingId: S }, null],
  ['local-staging:oc1-s', { kind: 'staging', transcriptId: 't1', stagingId: S }, 't1'],
  ['x', { kind: 'unknown', transcriptId: 't1', stagingId: null }, null],
])('%s, which stands for %j, is opened as %s', (id, resolved, expected) => {
  expect(deriveTranscriptRedirect(id, resolved)).toBe(expected)
})

const PLACEHOLDER = 'offline-9f3b21a0-1234-4abc-9def-0123456789ab'

// A generated name gives way to the session's name first, then to the local file's; one that
// merely begins alike is kept. Months count from 0 in the Date constructor, so 1 is February and
// the title reads 03-02.
test.each([
  [{ fileName: PLACEHOLDER, localFileName: 'memo.m4a' }, 'memo.m4a'],
  [{ fileName: PLACEHOLDER, sessionName: 'Stand-up', localFileName: 'memo.m4a' }, 'Stand-up'],
  [{ fileName: 'offline-2026-05-30-meeting' }, 'offline-2026-05-30-meeting'],
  [{ fileName: 'Untitled Meeting notes' }, 'Untitled Meeting notes'],
  [
    { fileName: `OFFLINE-OC1-${'a'.repeat(32)}`, createdAt: new Date(2026, 1, 3, 9, 5, 7).getTime() },
    'Offline Recording Upload - 03-02-2026 09:05:07',
  ],
  [{ fileName: ' ', createdAt: 'soon' }, 'Offline Recording Upload'],
])('%j is titled %s', (sources, title) => {
  expect(pickDisplayTranscriptName(sources)).toBe(title)
})

// The time shown is the start: 17:20 less 900 seconds is 5:05 PM. The pattern takes any white
// space before PM, because some locale data puts a narrow no-break space there.
test.each([
  ['Untitled Meeting', '2026-02-03T17:20:00', /^Untitled Meeting, Feb 3, 5:05\sPM$/],
  ['Untitled Meeting', 'soon', /^Untitled Meeting$/],
  ['Budget', '2026-02-03T17:20:00', /^Budget$/],
])('%s, saved %s after a quarter of an hour, is listed as %s', (fileName, createdAt, listed) => {
  const row = { id: 't1', fileName, createdAt, duration: 900, sourceType: 'meeting' } as Transcript
  expect(nameInList(row)).toMatch(listed)
})

test('this computer fills only what the cloud does not have', () => {
  const fallback = {
    enrichmentEnhancedContent: 'Local summary',
    transcriptText: 'Hello.',
    transcriptSegments: [{ start: 1, end: 2, text: 'Hello.' }],
  } as LocalFallbackSummary
  // Spaces rather than empty strings, because blank text has to count as missing too.
  const empty = { fullText: ' ', segments: [], words: [], summaryMarkdown: ' ' } as unknown as RecordingDetail
  expect(withLocalFallback(empty, fallback)).toMatchObject({
    fullText: 'Hello.',
    segments: [{ start: 1000, end: 2000 }],
    summaryMarkdown: 'Local summary',
  })
  // Both parts are present now, so the very same object must come back, not an equal copy.
  const written = { ...empty, fullText: 'Bye.', summaryMarkdown: 'Summary' }
  expect(withLocalFallback(written, fallback)).toBe(written)
})
