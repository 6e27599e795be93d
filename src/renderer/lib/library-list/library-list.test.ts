/*
 * Checks the library list from its sources to what a page shows: rows built from transcripts,
 * sessions and uploads, their grouping by day and week, the state kept in the address, and the
 * handover of an upload to its session and transcript. The small builders at the top and further
 * down fill in complete records, so a case names just the fields it is about. Most tests call
 * plain functions, while some render the real hooks, one of them against a fake cloud. The window
 * uploads and the upload queue live in shared stores, so tests that fill them depend on the
 * cleanup that puts them back.
 */
import { blankLocalEntry, type Transcript } from '@renderer/lib/library/entries'
import type { UploadQueueItem } from '@renderer/lib/upload/queue-item'
import { useUploadStore } from '@renderer/lib/upload/store'
import type { WorkSession } from '@shared/cloud/sessions'
import { asStagingId } from '@shared/ids'
import { HOUR } from '@shared/time/durations'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { renderHook } from '@test/pages/render'
import { afterEach, expect, onTestFinished, test } from 'vitest'
import { dayGroupOf, formatClock, formatRowTime, formatWhen, groupByDay, hourRange, weekEntries } from './days'
import {
  buildLibraryItems,
  isPlaceholderSpeaker,
  type LibraryItem,
  localSourceKind,
  peopleByCount,
  rowPeople,
  sourceKind,
} from './items'
import {
  activeFilterCount,
  DEFAULT_LIBRARY_STATE,
  filterLibraryItems,
  getCompanyTranscriptIds,
  type LibraryState,
  readLibraryState,
  writeLibraryState,
} from './state'
import { useLibraryItems, useLibraryNames } from './use-library-items'
import { apply, sessionsAheadOfTranscripts, settleWindowUploads, useWindowUploads } from './window-uploads'

/**
 * Plain names in place of the translated ones, so that no row here depends on a language.
 */
const NAMES = { transcript: ({ fileName }: Transcript) => fileName, session: ({ name }: WorkSession) => name }

/**
 * A transcript as the account lists it. Clearing `clientStagingId` matters: with one, the row
 * would take a `local:` key instead of its id. `row` is spread last, so a case can override any of
 * this.
 */
const inAccount = (row: Partial<Transcript>): Transcript => ({
  ...blankLocalEntry(asStagingId('x'), Date.UTC(2026, 9, 14), 0),
  id: 't1',
  clientStagingId: undefined,
  processingMode: 'cloud',
  syncScope: 'everything',
  sourceType: 'upload',
  ...row,
})
/**
 * A transcript that is on this computer, with staging id `a`, from which the expected key
 * `local:a` comes.
 */
const here = (row: Partial<Transcript> = {}): Transcript => ({ ...blankLocalEntry(asStagingId('a'), 0, 0), ...row })
/**
 * The cast lets a case leave out the session fields that it does not need.
 */
const session = (fields: Partial<WorkSession>) =>
  ({
    id: 's1',
    name: 'Talk',
    status: 'active',
    media_status: null,
    created_at: '',
    source_type: 'upload',
    ...fields,
  }) as WorkSession
const build = (sources: Partial<Parameters<typeof buildLibraryItems>[0]>) =>
  buildLibraryItems({ transcripts: [], sessions: [], ...sources }, NAMES)
/**
 * Starts from a row that the real builder made, so the filter and people tests work on a complete
 * item and change just the fields they name.
 */
const item = (fields: Partial<LibraryItem>): LibraryItem => ({
  ...(build({ transcripts: [inAccount({})] })[0] as LibraryItem),
  ...fields,
})

// Each case is the changed fields, whether the row is on this computer, and the part of the item
// that must result. The same `failed` status reads differently by place: here the reason is
// `local`, in the account it is `transcription`, and that one can be retried when there is a
// `mediaId`.
test.each<[Partial<Transcript>, boolean, Partial<LibraryItem>]>([
  [{}, true, { key: 'local:a', kept: 'computer', source: 'mic', status: { tone: 'ready' } }],
  [
    { surface: 'pick-file', syncTransient: 'waiting', status: 'failed' },
    true,
    { source: 'upload', status: { tone: 'offline' } },
  ],
  [{ syncTransient: 'failed' }, true, { status: { tone: 'failed', reason: 'sync', canRetry: false } }],
  [{ status: 'failed' }, true, { status: { tone: 'failed', reason: 'local', canRetry: false } }],
  [{ status: 'failed', mediaId: 'm' }, false, { status: { tone: 'failed', reason: 'transcription', canRetry: true } }],
  [{ status: 'failed' }, false, { status: { tone: 'failed', reason: 'transcription', canRetry: false } }],
  [
    { syncScope: 'text', summaryMarkdown: '## Summary\n**Two** offers.\n' },
    false,
    { kept: 'text', summary: 'Two offers.' },
  ],
])('a transcript %o, here: %s', (row, isHere, expected) => {
  // Matching against an array of one also proves that exactly one row was built.
  expect(build({ transcripts: [isHere ? here(row) : inAccount(row)] })).toMatchObject([expected])
})

test('a recording is listed once, by the best that is known of it', () => {
  const upload = { id: 'u', name: 'a.mp3', phase: 'sending', progress: 40, startedAt: '', source: 'upload' } as const
  const keys = (sources: Partial<Parameters<typeof buildLibraryItems>[0]>) => build(sources).map(({ key }) => key)
  const working = session({ media_status: 'processing', audio_media_id: 'm' })

  // The transcript and the session share media `m`, so the transcript wins and the session gets no
  // row. The transcript with an empty id is left out.
  expect(keys({ transcripts: [inAccount({ mediaId: 'm' }), inAccount({ id: '' })], sessions: [working] })).toEqual([
    't1',
  ])
  // The upload with media `m` gives way to the session at work on it. The one without a media id
  // cannot be tied to a session, so it keeps its own row.
  expect(
    keys({
      sessions: [working],
      uploads: [
        { ...upload, mediaId: 'm' },
        { ...upload, mediaId: null },
      ],
    }),
  ).toEqual(['session:s1', 'upload:u'])
  // A finished session has no row, and still hides the upload that it came from.
  expect(keys({ sessions: [{ ...working, has_transcript: true }], uploads: [{ ...upload, mediaId: 'm' }] })).toEqual([])
  // The capitals are outside the declared type, hence the cast. Such a session must still give a
  // row, and one that offers no retry.
  expect(build({ sessions: [session({ status: 'FAILED' as 'failed' })] })).toMatchObject([
    { status: { canRetry: false } },
  ])
  expect(build({ uploads: [{ ...upload, mediaId: null }] })).toMatchObject([
    { status: { tone: 'working', stage: 'uploading', progress: 40 } },
  ])
})

test('sources and people', () => {
  // `offline` turns `live` into `mic` but leaves `upload` as it is, and a missing type counts as
  // an upload.
  expect([
    sourceKind('extension'),
    sourceKind('live'),
    sourceKind('live', 'offline'),
    sourceKind('upload', 'offline'),
    sourceKind('social_media'),
    sourceKind(null),
  ]).toEqual(['meeting', 'live', 'mic', 'upload', 'link', 'upload'])
  // On this computer a missing surface means the microphone, unlike a missing type in the account.
  expect([localSourceKind('meeting-live'), localSourceKind('social-media'), localSourceKind(null)]).toEqual([
    'meeting',
    'link',
    'mic',
  ])
  // Filtering for names that are not placeholders must leave nothing, so a failure prints the very
  // names that slipped through.
  expect(
    ['Speaker A', 'b2', 'Unknown', 'speaker tbd', 'Speaker PENDING3', 'Speaker AA'].filter(
      (name) => !isPlaceholderSpeaker(name),
    ),
  ).toEqual([])
  // The opposite risk: short names, names in other scripts and a surname after "Speaker" must not
  // be taken for placeholders.
  expect(['Bo', 'Zoë', 'Speaker Lindqvist', 'Ewa', '田中', 'Иван'].filter(isPlaceholderSpeaker)).toEqual([])

  // Two spellings that differ in case and spacing become one person under the first spelling.
  // `Speaker A` and `B` are placeholders, and `--` is no name.
  const people = rowPeople({
    speakerNames: ['Speaker A', 'Ewa Nowak', 'ewa  nowak', 'B'],
    attendeeNames: ['Иван', '--'],
  })
  expect(people).toEqual(['Ewa Nowak', 'Иван'])
  // `EWA NOWAK` counts towards `Ewa Nowak`, which makes 2. Equal counts are then ordered by name.
  expect(peopleByCount([item({ people }), item({ people: ['Anna', 'EWA NOWAK'] })], 'en')).toEqual([
    { name: 'Ewa Nowak', count: 2 },
    { name: 'Anna', count: 1 },
    { name: 'Иван', count: 1 },
  ])
})

test('the address holds the whole state, and nothing that is a default', () => {
  const read = (query: string) => readLibraryState(new URLSearchParams(query))
  const state: LibraryState = {
    ...DEFAULT_LIBRARY_STATE,
    view: 'local',
    layout: 'table',
    kept: 'here',
    q: 'board',
    person: 'Ewa',
    otherNames: ['ewa n'],
  }
  // The old address has `t`, which is not the library's and must survive, and `q=old`, which must
  // be replaced by `board`.
  const query = writeLibraryState(state, new URLSearchParams('t=12&q=old'))
  // The three counted filters are `kept`, `person` and `q`. View and layout do not count.
  expect([query.get('t'), readLibraryState(query), activeFilterCount(state)]).toEqual(['12', state, 3])
  expect(writeLibraryState(DEFAULT_LIBRARY_STATE).toString()).toBe('')
  // The state has the table layout, so a week in it has no meaning and is not written.
  expect(writeLibraryState({ ...state, week: '2026-10-12' }).has('week')).toBe(false)

  // `uploads` is accepted as another word for `imports`.
  expect(read('in=uploads').view).toBe('imports')
  expect(read('in=collection:c1').collectionScope).toBe('c1')
  // Each value is one that cannot be read: unknown words, a month 13, and a company that decodes
  // to `../a`, which is no domain. All must fall back without an error.
  expect(read('in=nope&layout=grid&status=x&week=2026-13-99&company=..%2Fa')).toEqual(DEFAULT_LIBRARY_STATE)
})

test('views and filters keep what they name, newest first, and rows without a date last', () => {
  // `b` has a date that cannot be parsed, while `a` and `c` share one instant, so their order must
  // come from the key.
  const items = [
    item({ key: 'b', createdAt: 'no date', transcriptId: 'b', name: 'Câfé 予算', source: 'meeting' }),
    item({ key: 'c', createdAt: '2026-01-01T00:00:00Z', transcriptId: 'c', people: ['José'], kept: 'text' }),
    item({ key: 'a', createdAt: '2026-01-01T00:00:00Z', transcriptId: 'a', isLocal: true, kept: 'computer' }),
  ]
  const keys = (state: Partial<LibraryState>, slides?: Map<string, string>, company?: Set<string>) =>
    filterLibraryItems(items, { ...DEFAULT_LIBRARY_STATE, ...state }, slides, company).map(({ key }) => key)

  expect(keys({})).toEqual(['a', 'c', 'b'])
  // The local view takes in `computer` and `text` alike, since both keep something out of the
  // account. Trash matches no item at all.
  expect([
    keys({ view: 'meetings' }),
    keys({ view: 'trash' }),
    keys({ view: 'local' }),
    keys({ kept: 'cloud' }),
  ]).toEqual([['b'], [], ['a', 'c'], ['b']])
  // Accents are ignored in both directions, the two words may stand in any field, and a search of
  // spaces filters nothing.
  expect([keys({ q: 'cafe 予算' }), keys({ q: 'jose' }), keys({ person: 'josé' }), keys({ q: ' ' })]).toEqual([
    ['b'],
    ['c'],
    ['c'],
    ['a', 'c', 'b'],
  ])
  expect(keys({ person: 'Pepe', otherNames: ['jose'] })).toEqual(['c'])
  // Without the ids of the company no row is shown, rather than all of them. With them `a` still
  // stays out, although its id is in the set, because it is local.
  expect([keys({ company: 'x.org' }), keys({ company: 'x.org' }, undefined, new Set(['a', 'c']))]).toEqual([[], ['c']])
  // No item holds "granite" itself. `c` is found through its slide line alone, which then takes
  // the place of its summary.
  const onSlide = filterLibraryItems(items, { ...DEFAULT_LIBRARY_STATE, q: 'granite' }, new Map([['c', 'On a slide']]))
  expect(onSlide).toMatchObject([{ key: 'c', summary: 'On a slide' }])
})

test('the recordings of a company are read page by page, and never for ever', async () => {
  const cloud = fakeCloud()
  await storeSession()
  const first = '/transcripts?limit=200&company=x.org'
  // The id 7 is not text and must be skipped.
  cloud.answer(`GET ${first}`, json({ transcripts: [{ id: 'a' }, { id: 7 }], nextCursor: 'n' }))
  // The second page names its own cursor `n` as the next one. Reading has to stop there instead of
  // asking for the same page again.
  cloud.answer(
    'GET /transcripts?cursor=n&limit=200&company=x.org',
    json({ transcripts: [{ id: 'b' }], nextCursor: 'n' }),
  )
  expect(await getCompanyTranscriptIds('x.org')).toEqual(new Set(['a', 'b']))
})

/**
 * Wednesday 14 October 2026, 15:00 local time. Months count from 0, so 9 is October.
 */
const NOW = new Date(2026, 9, 14, 15)

test('a recording keeps its key when its text reaches the account, and no two rows have the same', () => {
  // This is the recording of `here()` after it reached the account: it has an id of its own and
  // still carries staging id `a`.
  const arrived = inAccount({ id: 't1', clientStagingId: asStagingId('a') })
  const keysOf = (...transcripts: Transcript[]) => build({ transcripts }).map(({ key }) => key)
  // Alone, either copy has the key `local:a`. When both are listed the local one keeps it and the
  // account's falls back to its id, as two equal keys would clash.
  expect([keysOf(here()), keysOf(arrived), keysOf(here(), arrived)]).toEqual([
    ['local:a'],
    ['local:a'],
    ['local:a', 't1'],
  ])
})

test('days are grouped as a person speaks of them', () => {
  // Month, day and hour, with 8 o'clock where no hour is given. 20 October lies after `NOW` and
  // must still be grouped under today.
  const days = [
    [9, 14, 9],
    [9, 20],
    [9, 13, 23],
    [9, 12],
    [9, 2],
    [8, 30],
  ].map(([month = 0, day, hour = 8]) => new Date(2026, month, day, hour))
  expect(days.map((day) => dayGroupOf(day, NOW).key)).toEqual([
    'today',
    'today',
    'yesterday',
    'week',
    'month-current',
    'month:2026-09',
  ])
  // A row without a date opens no group of its own: the first one goes under today, the last one
  // joins yesterday, the group before it.
  expect(
    groupByDay([null, days[2], null], NOW, (date) => date ?? null).map(({ key, items }) => [key, items.length]),
  ).toEqual([
    ['today', 1],
    ['yesterday', 2],
  ])
  // The same day shows the time, the same year day and month, and another year adds the year.
  expect([days[0], days[4], new Date(2025, 1, 2)].map((day) => formatRowTime(day ?? null, NOW, 'en-GB'))).toEqual([
    '09:00',
    '2 Oct',
    '2 Feb 2025',
  ])
  // Only a heading can say that it was yesterday.
  const yesterday = days[2] ?? null
  expect([formatRowTime, formatWhen].map((format) => format(yesterday, NOW, 'en-GB'))).toEqual(['23:00', 'Tue'])
  // 59.6 seconds round up to a full minute, 1:00 and not 0:60. Zero, null and NaN give no text.
  expect([65, 3725, 0, 59.6, null, Number.NaN].map(formatClock)).toEqual(['1:05', '1:02:05', '', '1:00', '', ''])
})

test('a week has its recordings side by side where they overlap', () => {
  const at = (text: string, minutes: number) => ({ text, seconds: minutes * 60 })
  // The week starts on Monday 12 October. The texts carry no time zone, so they are read as local
  // time, like that start.
  const entriesOf = (...blocks: ReturnType<typeof at>[]) =>
    weekEntries(blocks, new Date(2026, 9, 12), {
      start: ({ text }) => new Date(text),
      seconds: ({ seconds }) => seconds,
      key: ({ text }) => text,
    })
  const lanes = entriesOf(
    at('2026-10-12T09:00', 60),
    at('2026-10-12T09:30', 60),
    at('2026-10-12T10:15', 45),
    at('2026-10-12T14:00', 0),
  )
  // The third recording begins at 10:15, after the first ended at 10:00, so it reuses lane 0. It
  // still overlaps the second, which runs until 10:30, so all three share a width of two lanes.
  // The one at 14:00 overlaps none and has the full width, even with a length of zero.
  expect(lanes.map(({ lane, lanes }) => [lane, lanes])).toEqual([
    [0, 2],
    [1, 2],
    [0, 2],
    [0, 1],
  ])

  const edges = entriesOf(
    at('2026-10-11T23:59', 60),
    at('2026-10-18T23:50', 120),
    at('2026-10-19T00:00', 5),
    at('2026-10-13T06:30', 5),
  )
  // What starts on the Sunday before or the Monday after is left out, even if it runs into the
  // week. 06:30 plus 5 minutes ends at minute 395, and 23:50 plus 120 is cut at midnight, minute
  // 1440. The result is in order of time, not of input.
  expect(edges.map(({ day, endMinute }) => [day, endMinute])).toEqual([
    [1, 395],
    [6, 1440],
  ])
  // The hours stretch to hold what is there, from 6 to 24. An empty week shows 7 to 19.
  expect([hourRange(edges), hourRange([])]).toEqual([
    { first: 6, last: 24 },
    { first: 7, last: 19 },
  ])
})

const queued = (fields: Partial<UploadQueueItem>) =>
  ({
    id: 'u',
    friendlyName: 'a.mp3',
    status: 'uploading',
    progress: 40,
    createdAt: 1,
    updatedAt: Date.now(),
    ...fields,
  }) as UploadQueueItem
const mirrored = () => Object.values(useWindowUploads.getState().uploads)

// The store outlives a test, so uploads left in it would show up in the next one.
afterEach(() => useWindowUploads.setState({ uploads: {} }))

test('an upload keeps its row until its transcript is listed', () => {
  const sending = queued({ audioPendingMediaId: 'm' })
  // `old` was already completed when the queue was first seen, so it gets no row.
  apply([sending, queued({ id: 'old', status: 'completed' })])
  expect(mirrored()).toMatchObject([{ id: 'u', phase: 'sending', progress: 40, mediaId: 'm' }])
  const sent = queued({ status: 'completed', audioMediaId: 'm' })
  // With the earlier queue given, the step from sending to completed is seen, and the row stays as
  // `sent`.
  apply([sent], [sending])
  expect(mirrored()).toMatchObject([{ phase: 'sent', progress: null, mediaId: 'm' }])

  const settle = (sessions: WorkSession[], transcripts: Transcript[], now = Date.now()) =>
    settleWindowUploads(mirrored(), sessions, transcripts, now)
  const ofUpload = session({ audio_media_id: 'm' })
  // A session that is still at work does not end the upload's row.
  expect(settle([ofUpload], [])).toEqual({ resolved: [], finishedSessions: [] })
  // The session says that its transcript exists, but the list does not have it yet. The row stays,
  // and the session is reported so that the list can be read again.
  expect(settle([{ ...ofUpload, has_transcript: true }], [])).toEqual({ resolved: [], finishedSessions: ['s1'] })
  expect(settle([], [inAccount({ mediaId: 'm' })]).resolved).toEqual(['u'])
  const failedSession = { ...ofUpload, media_status: 'failed' } as const
  // A failed session takes over at once, as no transcript will come to replace the upload.
  expect(settle([failedSession], []).resolved).toEqual(['u'])
  const unsent = mirrored().map((upload) => ({ ...upload, sentAt: null }))
  // Without a time of sending the same failed session does not end the row.
  expect(settleWindowUploads(unsent, [failedSession], [], Date.now()).resolved).toEqual([])
  // Three hours later the row goes although nothing was heard of it, so it cannot stay for ever.
  expect(settle([], [], Date.now() + 3 * HOUR).resolved).toEqual(['u'])
})

test.each([
  ['failed', [queued({ status: 'failed' })]],
  ['cancelled', []],
])('an upload that was %s leaves the list', (_, queue) => {
  // `before` has the upload still sending. A cancelled one is simply gone from the next queue, so
  // this comparison is what shows that it ended.
  const before = [queued({})]
  apply(before)
  apply(queue, before)
  expect(mirrored()).toEqual([])
})

test('what has arrived of a screen recording or a file whose upload was cancelled is no row', async () => {
  const cloud = fakeCloud()
  await storeSession()
  const waiting = (id: string) => session({ id, media_status: 'queued', audio_media_id: `m-${id}` })
  cloud.answer('GET /transcripts?', json({ transcripts: [], nextCursor: null }))
  cloud.answer('GET /sessions', json({ sessions: ['cancelled', 'part', 'whole', 'meeting'].map(waiting) }))
  const failed = { status: 'failed', videoPendingMediaId: 'v' } as const
  // A meeting waits for its transcript, whatever becomes of its video.
  const ofMeeting = queued({ ...failed, id: 'film', kind: 'meeting-video', audioMediaId: 'm-meeting' })
  // The sound has arrived but the video is still pending, so the recording is incomplete and its
  // session must be hidden.
  const cancelled = queued({ ...failed, audioMediaId: 'm-cancelled' })
  // `part` has just a pending media id, `whole` a final one. Whole means that the file got there,
  // so that session keeps its row despite the failed status.
  const file = queued({ status: 'failed', kind: 'file', audioPendingMediaId: 'm-part' })
  const whole = queued({ status: 'failed', kind: 'file', audioMediaId: 'm-whole' })
  useUploadStore.setState({ queue: [ofMeeting] })
  onTestFinished(() => useUploadStore.setState({ queue: [], withdrawn: [] }))
  const { result } = renderHook(useLibraryItems)
  const keys = () => result.current.items.map(({ key }) => key)
  // Polled, because the lists come from the fake cloud some time after the first render.
  await expect.poll(keys).toEqual(['session:cancelled', 'session:part', 'session:whole', 'session:meeting'])
  useUploadStore.setState({ queue: [ofMeeting, cancelled, file, whole] })
  await expect.poll(keys).toEqual(['session:whole', 'session:meeting'])
  // Taken back, it is still to be deleted there.
  useUploadStore.setState({ queue: [ofMeeting], withdrawn: [cancelled, file] })
  await expect.poll(keys).toEqual(['session:whole', 'session:meeting'])
})

test('a transcript that came since the list was read is noticed, if its work was seen', () => {
  const finished = session({ has_transcript: true, transcript_id: 't9' })
  // The set holds the sessions that were seen at work. Without `s1` in it the finished session is
  // ignored, and once `t9` is listed there is nothing to catch up with.
  expect(sessionsAheadOfTranscripts([finished], [], new Set(['s1']))).toEqual(['s1'])
  expect(sessionsAheadOfTranscripts([finished], [], new Set())).toEqual([])
  expect(sessionsAheadOfTranscripts([finished], [inAccount({ id: 't9' })], new Set(['s1']))).toEqual([])
})

test('a further visit of the library makes no item anew', () => {
  const [first, second] = [renderHook(useLibraryNames), renderHook(useLibraryNames)]
  // `toBe` asks for the very same object. Equal but new names would miss the items that were kept
  // for the old ones.
  expect(second.result.current).toBe(first.result.current)
})
