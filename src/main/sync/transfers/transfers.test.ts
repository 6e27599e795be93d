/*
 * Feeds events to the tracker by hand, with no database, cloud or sync service, and checks the
 * list it gives and the pushes it makes. Fake timers hold the clock still, so throttling and
 * forgetting happen only when a test moves the time. Several expectations rest on that, as all
 * events between two moves carry the same time.
 */
import type { CloudSyncTransfer } from '@bridge/namespaces/offline/sync'
import { asStagingId, asUserId } from '@shared/ids'
import { expect, onTestFinished, test, vi } from 'vitest'
import { CloudSyncTransfers } from './transfers'

const ADA = asUserId('ada')
/**
 * The fields that the events share. Tests spread these objects and override what matters to them.
 */
const talk = { id: 'row', clientStagingId: asStagingId('talk'), userId: ADA }
const arrived = { ...talk, serverTranscriptId: 't', serverMediaId: 'm', mediaPending: false }
const failed = { ...talk, code: undefined, status: 503 }

/**
 * `pushed` keeps the list as it was at each push, since `onChange` reads it at that moment.
 * `recording` is one object that every lookup returns, so a test can change it to alter what the
 * row says.
 */
function setUp() {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const recording = { name: 'talk.wav', enriching: false, stoppable: true }
  const pushed: CloudSyncTransfer[][] = []
  const transfers: CloudSyncTransfers = new CloudSyncTransfers({
    lookupRow: () => recording,
    stageOf: () => 'under-way',
    onChange: () => void pushed.push(transfers.list(ADA)),
  })
  return { transfers, pushed, recording, list: () => transfers.list(ADA) }
}

test('a transfer is followed from the request to its end, and then forgotten', () => {
  const { transfers, recording, pushed, list } = setUp()
  recording.enriching = true
  transfers.begin({ ...talk, name: ' Board  call ' })
  expect(list()).toMatchObject([{ name: 'Board call', phase: 'starting', waitingFor: 'summary', stoppable: true }])
  transfers.onSyncProgress({ ...talk, phase: 'uploading' })
  // Once the upload has begun the row is not looked up any more, so the field is gone although the
  // lookup would still say `stoppable`.
  expect(list()[0]).not.toHaveProperty('stoppable')
  // Of 1000 bytes, 0 and 420 leave something to send and keep the phase `media`, while 1000 leave
  // nothing and give `finishing`.
  const seen = [0, 420, 1000].map((sentBytes) => {
    transfers.onMediaProgress({ ...talk, sentBytes, totalBytes: 1000 })
    return list()[0]
  })
  expect(seen).toMatchObject([{ phase: 'media' }, { phase: 'media', sentBytes: 420 }, { phase: 'finishing' }])
  transfers.onComplete(arrived)
  expect(list()).toMatchObject([{ status: 'done', serverTranscriptId: 't', serverMediaId: 'm' }])
  expect(transfers.list(asUserId('ben'))).toEqual([])
  // A minute is more than the 8 seconds that a finished transfer is kept. The timer set at its end
  // pushes the empty list, and with no entry left no new timer is set.
  vi.advanceTimersByTime(60_000)
  expect(pushed.at(-1)).toEqual([])
  expect(vi.getTimerCount()).toBe(0)
})

test('many byte counts are one push, with the last of them', () => {
  const { transfers, pushed } = setUp()
  transfers.begin({ ...talk, name: null })
  for (let sentBytes = 0; sentBytes <= 10; sentBytes++) {
    transfers.onMediaProgress({ ...talk, sentBytes, totalBytes: 1000 })
  }
  // One push is from `begin` and one from the first byte count, which moves the phase from
  // `starting` to `media`. The other ten counts change the entry and share a single timer.
  expect(pushed).toHaveLength(2)
  vi.advanceTimersByTime(1000)
  expect(pushed.slice(2)).toMatchObject([[{ sentBytes: 10 }]])
})

test('sound that is still owed is a failure, until it has followed', () => {
  const { transfers, list } = setUp()
  transfers.begin({ ...talk, name: 'Board call' })
  transfers.onError({ ...failed, error: 'UPSTREAM_DOWN: Try again', terminal: false })
  expect(list()).toMatchObject([{ status: 'running' }])
  // This error is not terminal either, yet it ends the transfer, because its text opens with the
  // words for sound that was not sent.
  transfers.onError({ ...failed, error: 'media upload failed (transcript will still sync): part 3', terminal: false })
  transfers.onComplete({ ...arrived, mediaPending: true })
  expect(list()).toMatchObject([{ status: 'failed', failure: 'media', serverTranscriptId: 't' }])
  // The failed entry does not run, so these bytes start a new one. It takes over the name `Board
  // call`; otherwise the lookup would give `talk.wav`.
  transfers.onMediaProgress({ ...talk, sentBytes: 1, totalBytes: 2 })
  expect(list()).toMatchObject([{ status: 'running', name: 'Board call', failure: null }])
  transfers.onSyncProgress({ ...talk, phase: 'media-pending' })
  expect(list()).toMatchObject([{ status: 'failed', failure: 'media' }])
  // Completing also works on an entry that has failed, and clears its failure.
  transfers.onComplete(arrived)
  expect(list()).toMatchObject([{ status: 'done', failure: null }])
})

test('a recording of a run is listed only while it is being sent, unless its sound is still owed', () => {
  const { transfers, list } = setUp()
  transfers.begin({ ...talk, name: null, isOfRun: true })
  expect(list()).toHaveLength(1)
  // An entry of a run reaches its end at the moment it is done, so the push that tells of it has
  // dropped it already.
  transfers.onComplete(arrived)
  expect(list()).toEqual([])
  transfers.begin({ ...talk, name: null, isOfRun: true })
  transfers.onComplete({ ...arrived, mediaPending: true })
  expect(list()).toMatchObject([{ failure: 'media' }])
})

test('the screen video has a row of its own, in place of the one of its preparation', () => {
  const { transfers, list } = setUp()
  transfers.begin({ ...talk, name: null })
  transfers.onComplete(arrived)
  transfers.onVideoPrep({ ...talk, status: 'running', fraction: 0.42 })
  // Both entries start at the same faked time. The sort keeps such ties in the order they were
  // added, so the second place belongs to the video.
  expect(list()[1]).toMatchObject({ leg: 'video-prep', phase: 'compressing', compressPercent: 42 })
  transfers.onVideoLegProgress({ ...talk, stage: 'compressing', fraction: 0.42 })
  expect(list().map(({ leg }) => leg)).toEqual([undefined, 'video'])
  // The recording itself is done, and a running video does not make it count as running.
  expect(transfers.isRunning(talk.clientStagingId)).toBe(false)
  transfers.onVideoPrep({ ...talk, status: 'done' })

  // The steps act on one entry in turn. `done` comes after a failure and still finishes it,
  // raising the bytes from 50 to the total of 100.
  const steps = [
    () => transfers.onVideoLegResult({ ...talk, outcome: 'retry', waiting: true }),
    () => transfers.onVideoLegProgress({ ...talk, stage: 'uploading', sentBytes: 50, totalBytes: 100 }),
    () => transfers.onVideoLegResult({ ...talk, outcome: 'failed', code: 'compress_failed' }),
    () => transfers.onVideoLegResult({ ...talk, outcome: 'done' }),
  ]
  const seen = steps.map((step) => {
    step()
    return list()[1]
  })
  expect(seen).toMatchObject([
    { phase: 'waiting' },
    { phase: 'media', sentBytes: 50 },
    { status: 'failed', failure: 'video-compress' },
    { status: 'done', sentBytes: 100 },
  ])
})
