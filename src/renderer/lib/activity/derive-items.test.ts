/*
 * Feeds made-up work into deriveItems and checks the rows that come out, together with the
 * requests their buttons make. The derive helper starts from empty sources, lays the work of the
 * test over them and records each callback as a line of text. Small builders let a case name only
 * the fields that matter to it. A table covers one row at a time; the tests after it cover
 * grouping, dismissal, the summary and the texts for ages and remaining times.
 */
import type { BulkCloudSyncSnapshot, CloudSyncTransfer } from '@bridge/namespaces/offline/sync'
import type { TranscriptionJob } from '@renderer/lib/local-mode/transcriptions'
import type { PostProcessingItem } from '@renderer/lib/post-processing/store'
import { asStagingId } from '@shared/ids'
import { DAY, HOUR, MINUTE } from '@shared/time/durations'
import { expect, test } from 'vitest'
import { deriveItems } from './derive-items'
import type { ActivityInput } from './input'
import { type ActivityItem, summaryLabel } from './items'
import { formatEta, formatRelativeAge } from './texts'

type Upload = ActivityInput['uploads'][number]

/**
 * Carries a version, a percentage and an error although it is idle. A row made from these without
 * regard to the status would show up as an extra row in the cases below.
 */
const IDLE_UPDATE = { status: 'idle', newVersion: '2.6.1', downloadPercent: 55, errorMessage: 'boom' } as const

/** The rows, and what their buttons ask for when they are pressed. */
function derive(work: Partial<ActivityInput>, dismissed: string[] = []) {
  const asked: string[] = []
  // Makes a callback that notes its name and arguments with spaces between, so cancelTranscription
  // called with j is recorded as "cancelTranscription j".
  const noting =
    (name: string) =>
    (...args: unknown[]) =>
      asked.push([name, ...args].join(' '))
  // Any property that is read turns into a recorder under its own name, except dismissedIds, which
  // has to be a real Set because deriveItems calls has on it.
  const actions = new Proxy({} as ActivityInput['actions'], {
    get: (_, name: string) => (name === 'dismissedIds' ? new Set(dismissed) : noting(name)),
  })
  // The work is spread last and replaces whole fields. A test that passes sync or update must
  // therefore give all of it, which is why the cases spread IDLE_UPDATE.
  const items = deriveItems({
    recording: null,
    saves: [],
    transcriptionJobs: [],
    postProcessing: [],
    linkImport: null,
    uploads: [],
    cloudSyncs: [],
    bulkCloudSync: null,
    sync: { status: 'idle', online: true, displayCount: 0, updatedAt: 0 },
    modelDownloads: [],
    update: IDLE_UPDATE,
    recovery: { count: null },
    now: 0,
    actions,
    ...work,
  })
  // Presses the buttons in their order. The splice empties the shared list as it returns it, so a
  // second press in the same test does not see the requests of the first.
  const pressAll = (item?: ActivityItem) => {
    for (const { run } of item?.actions ?? []) run()
    return asked.splice(0)
  }
  return { items, pressAll }
}

const job = (fields: Partial<TranscriptionJob>) => ({
  transcriptionJobs: [
    { jobId: 'j', status: 'running', percent: null, samples: [], tokenSamples: [], ...fields } as TranscriptionJob,
  ],
})
const enriching = (thoughtTokens: number, responseTokens: number, elapsedMs: number) =>
  job({ stage: 'enriching', percent: 100, enrich: { thoughtTokens, responseTokens, elapsedMs, thoughtBudget: 1024 } })
const OFFLINE: ActivityInput['sync'] = { status: 'idle', online: false, displayCount: 0, updatedAt: 0 }
/**
 * Buttons that act on the recording pass clientStagingId, here s, while dismissing goes by the row
 * id, here transfer:x.
 */
const transfer = (fields: Partial<CloudSyncTransfer>) => ({
  cloudSyncs: [
    {
      id: 'x',
      clientStagingId: 's',
      name: 'Call',
      status: 'running',
      phase: 'media',
      sentBytes: 0,
      totalBytes: 0,
      ...fields,
    } as CloudSyncTransfer,
  ],
})
const bulk = (fields: Partial<BulkCloudSyncSnapshot>) => ({
  bulkCloudSync: {
    total: 4,
    done: 1,
    failed: 0,
    skipped: 0,
    cancelled: 0,
    waiting: 0,
    ...fields,
  } as BulkCloudSyncSnapshot,
})
/**
 * The session is the id itself, so uploads count as separate work unless a test gives two of them
 * the same sessionId.
 */
const upload = (id: string, fields: Partial<Upload> = {}) =>
  ({
    id,
    sessionId: id,
    friendlyName: id,
    status: 'failed',
    kind: 'screen',
    createdAt: 1,
    updatedAt: 1,
    ...fields,
  }) as Upload

const CANCELS = ['cancelTranscription j']

// Each entry has the work, the fields expected of its row and the exact requests of its buttons. A
// transfer with 1 MB of 2 MB sent stands at 47, not 50, and a bulk sync with one of four done adds
// that share of the running one: (1 + 0.47) / 4 = 36.75 percent. The token count joins both kinds,
// 1024 + 310 = 1,334. Where a bulk sync comes with a transfer or a queue state, one row has to
// stand for all of them.
test.each<[Partial<ActivityInput>, Partial<ActivityItem>, string[]]>([
  [
    { recording: { kind: 'meeting', paused: false, durationSec: 65 } },
    { id: 'recording:meeting', title: 'Meeting', subtitle: '1:05', status: 'active' },
    [],
  ],
  [{ recording: { kind: 'live', paused: true, durationSec: 65 } }, { title: 'Paused', status: 'waiting' }, []],
  [
    job({ status: 'queued', position: 2, displayName: 'Notes' }),
    { title: 'Notes', stage: 'Queued · 2 ahead', status: 'waiting' },
    CANCELS,
  ],
  [job({}), { title: 'Local transcription', indeterminate: true }, CANCELS],
  [job({ percent: 45 }), { stage: 'Transcribing 45%', progress: 45, indeterminate: false }, CANCELS],
  [job({ status: 'cancelling' }), { stage: 'Cancelling...' }, []],
  [job({ stage: 'enriching', percent: 100 }), { stage: 'Enhancing...', indeterminate: true }, CANCELS],
  [enriching(0, 0, 9000), { stage: 'Enhancing... 0:09' }, CANCELS],
  [enriching(1024, 310, 6 * MINUTE), { stage: 'Writing... 1,334 tokens · 6:00', warning: undefined }, CANCELS],
  [enriching(93_396, 0, 22 * MINUTE), { status: 'active', warning: expect.stringContaining('far longer') }, CANCELS],
  [
    {
      postProcessing: [
        { queueItemId: 'q', status: 'running', progressPct: 42, etaRemainingSeconds: 90 } as PostProcessingItem,
      ],
    },
    { stage: 'Applying... 42% (1m 30s left)', progress: 42 },
    ['cancelPostProcessing q'],
  ],
  [
    { sync: { status: 'waiting', online: true, displayCount: 1, updatedAt: 0 } },
    { title: '1 recording is not synced yet', status: 'waiting' },
    [],
  ],
  [
    { sync: { status: 'syncing', online: true, displayCount: 3, updatedAt: 0 } },
    { title: 'Syncing 3', status: 'active' },
    [],
  ],
  [
    { sync: { status: 'failed', online: true, displayCount: 2, updatedAt: 7 } },
    { title: 'Sync failed (2)' },
    ['dismissItem sync:failed:7'],
  ],
  [transfer({ phase: 'waiting', stoppable: true }), { status: 'waiting' }, ['stopCloudSync s']],
  [transfer({ sentBytes: 2 ** 20, totalBytes: 2 ** 21 }), { stage: 'Uploading · 1 MB of 2 MB', progress: 47 }, []],
  [
    transfer({ status: 'failed', failure: 'media' }),
    { subtitle: 'The text is in the cloud, the sound is not.' },
    ['retryCloudSync s Call', 'dismissItem transfer:x'],
  ],
  [
    transfer({ leg: 'video-prep', phase: 'compressing', compressPercent: 12.9 }),
    { progress: 12 },
    ['videoLegControl s cancel-prepare'],
  ],
  [
    transfer({ leg: 'video', status: 'failed', failure: 'video-compress' }),
    { status: 'failed' },
    ['videoLegControl s upload-original', 'videoLegControl s retry', 'dismissItem transfer:x'],
  ],
  [
    transfer({ leg: 'video-prep', status: 'failed', failure: 'video-prep' }),
    { subtitle: 'The video could not be made smaller yet. Syncing tries again.' },
    ['dismissItem transfer:x'],
  ],
  [transfer({ leg: 'video', phase: 'waiting' }), { status: 'waiting' }, ['videoLegControl s cancel']],
  [transfer({ leg: 'video', phase: 'media', sentBytes: 1, totalBytes: 2 }), { status: 'active' }, []],
  [
    transfer({ leg: 'video', status: 'failed', failure: 'other' }),
    { subtitle: 'The recording is in the cloud, its video is not yet.' },
    ['videoLegControl s retry', 'dismissItem transfer:x'],
  ],
  [transfer({ leg: 'cloud-check', check: { phase: 'queued' } }), { status: 'waiting' }, ['cancelCloudCheck s']],
  [transfer({ leg: 'cloud-check', check: { phase: 'transcribing' } }), { status: 'active' }, []],
  [
    transfer({ leg: 'cloud-check', status: 'failed', check: { phase: '', code: 'TIMED_OUT' } }),
    { subtitle: 'The check took too long.' },
    ['dismissItem transfer:x'],
  ],
  [
    bulk({ waiting: 3, paused: true }),
    { stage: '1 of 4 · Paused', progress: 25, status: 'waiting' },
    ['bulkCloudSync resume', 'bulkCloudSync cancel'],
  ],
  [
    {
      ...bulk({ waiting: 2, running: { clientStagingId: asStagingId('s'), name: 'Piers' } }),
      ...transfer({ phase: 'media', sentBytes: 2 ** 20, totalBytes: 2 ** 21 }),
      sync: { status: 'syncing', online: true, displayCount: 1, updatedAt: 0 },
    },
    { stage: '1 of 4 · Piers · 1 MB of 2 MB', progress: 36.75, status: 'active' },
    ['bulkCloudSync pause', 'bulkCloudSync cancel'],
  ],
  [
    bulk({ failed: 3 }),
    { stage: '1 of 4 · 3 not synced', status: 'failed' },
    ['bulkCloudSync retry-failed', 'bulkCloudSync clear'],
  ],
  [
    bulk({ cancelled: 2, running: { clientStagingId: asStagingId('s'), name: 'Piers' } }),
    { stage: '1 of 4 · 2 stay on this computer · Piers', status: 'active' },
    [],
  ],
  [bulk({ cancelled: 3 }), { stage: '1 of 4 · 3 stay on this computer', status: 'stopped' }, ['bulkCloudSync clear']],
  [
    { ...bulk({ failed: 3 }), sync: { status: 'failed', online: true, displayCount: 3, updatedAt: 7 } },
    { stage: '1 of 4 · 3 not synced' },
    ['bulkCloudSync retry-failed', 'bulkCloudSync clear', 'dismissItem sync:failed:7'],
  ],
  [{ update: { ...IDLE_UPDATE, status: 'ready' } }, { title: 'v2.6.1 ready', status: 'success' }, ['installUpdate']],
  [
    { update: { ...IDLE_UPDATE, status: 'error' } },
    { subtitle: 'boom', status: 'failed' },
    ['checkForUpdates', 'dismissUpdate'],
  ],
  [
    { linkImport: { name: 'Bridges', stage: 'Downloading from YouTube', cancel: () => {} } },
    { title: 'Bridges', stage: 'Downloading from YouTube', status: 'active', indeterminate: true },
    [],
  ],
  [
    { uploads: [upload('a', { kind: 'file' })] },
    { id: 'upload:a' },
    ['openSourcePanel upload', 'dismissItem upload:a'],
  ],
  [
    { uploads: [upload('a', { status: 'uploading', progress: 0 })], sync: OFFLINE },
    { stage: 'Waiting for connection', status: 'waiting' },
    ['cancelUpload a'],
  ],
  [
    { uploads: [upload('a', { status: 'uploading', progress: 0, phase: 'extracting' })], sync: OFFLINE },
    { status: 'active' },
    ['cancelUpload a'],
  ],
])('row %#', (work, row, requests) => {
  const { items, pressAll } = derive(work)
  // An array in toMatchObject must agree in length, so this also fails when the work gives a
  // second row.
  expect(items).toMatchObject([row])
  expect(pressAll(items[0])).toEqual(requests)
})

test('what has nothing to say has no row', () => {
  expect(
    derive({
      recovery: { count: 0 },
      update: { ...IDLE_UPDATE, status: 'checking' },
      ...transfer({ status: 'stopped' }),
    }).items,
  ).toEqual([])
})

test('failed uploads stand as one row in the place of the first, which retries all, the oldest first, and drops none', () => {
  const running = { status: 'uploading', updatedAt: 9 } as const
  // Only b and d have failed, with the times 1 and 2, so b is the older one. The pending c stands
  // between them and must keep its own row after the group.
  const uploads = [upload('a', running), upload('b'), upload('c', { status: 'pending' }), upload('d', { updatedAt: 2 })]
  const { items, pressAll } = derive({ uploads })
  expect(items.map(({ id }) => id)).toEqual(['upload:a', 'failed-uploads', 'upload:c'])
  // The group offers no dismissal; that is left to its children. They run the other way from the
  // retries, so d comes first.
  expect(pressAll(items[1])).toEqual(['retryUpload b', 'retryUpload d'])
  expect(pressAll(items[1]?.children?.[0])).toEqual(['retryUpload d', 'dismissItem upload:d'])
  // Each slice drops the row that decided the label before: running goes first, then failed, then
  // waiting, and an empty list has the plain name. The group counts as its two children.
  expect([0, 1, 2, 3].map((from) => summaryLabel(items.slice(from)))).toEqual([
    '1 running',
    '2 need attention',
    '1 waiting',
    'Activity',
  ])
})

test('a failure goes when it is dismissed or a later attempt took over, but running work cannot be hidden', () => {
  // The upload new shares the session of old and was created later, so the failure of old is gone
  // without a dismissal.
  const uploads = [
    upload('old'),
    upload('new', { sessionId: 'old', status: 'uploading', createdAt: 2 }),
    upload('hidden'),
    upload('left'),
  ]
  // upload:new is dismissed too, yet stays because it is uploading. upload:left is the only
  // failure that remains, and one alone is not put into a group.
  expect(derive({ uploads }, ['upload:hidden', 'upload:new']).items.map(({ id }) => id)).toEqual([
    'upload:new',
    'upload:left',
  ])
})

test('ages and remaining times at their edges', () => {
  // A time in the future counts as now. Hours and days round down: one millisecond short of a day
  // is 23h, and 47 hours hold one full day, so yesterday.
  const ages = [-5 * MINUTE, 59_000, MINUTE, HOUR, DAY - 1, 47 * HOUR, 2 * DAY]
  expect(ages.map(formatRelativeAge)).toEqual([
    'just now',
    'just now',
    '1m ago',
    '1h ago',
    '23h ago',
    'yesterday',
    '2 days ago',
  ])
  // Remaining seconds round up before they are split into minutes, so 119.5 becomes 120 and reads
  // 2m, not 1m 60s.
  expect([0.5, 1.2, 60, 119.5].map(formatEta)).toEqual(['under 1s', '2s', '1m', '2m'])
})

test.each([
  { count: 0, kind: 'save' },
  { count: 1, kind: 'recovery' },
])('a failed save needs attention once, with $count to recover', ({ count, kind }) => {
  // With something to recover, the recovery row takes the place of the failed save, so that the
  // same trouble is not shown twice.
  const save = { id: 's', title: 'Budget', phase: 'failed', startedAt: 0, updatedAt: 0 } as const
  expect(derive({ saves: [save], recovery: { count } }).items).toMatchObject([{ kind, status: 'failed' }])
})
