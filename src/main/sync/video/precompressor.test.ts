/*
 * Runs the making of compressed video copies against a test database and files on disk, from
 * choosing the frame size to sweeping old copies. Most tests share one path: add a recording,
 * queue its video, let a tick of the precompressor work on it, then compare the row's state, the
 * emitted events and the folder. Queueing needs the recording to be there first. The recording
 * flag is state outside the database, so a test that raises it lowers it again before going on.
 */
import { execFileSync } from 'node:child_process'
import {
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  statSync,
  utimesSync,
  writeFileSync,
  writeSync,
} from 'node:fs'
import { join } from 'node:path'
import { insertLlmJob } from '@main/database/local/llm-queue'
import { writeSetting } from '@main/database/settings'
import { getSyncRow } from '@main/database/sync/pending-sync'
import { setSyncScope } from '@main/database/sync/pending-sync-levels'
import { enqueuePrecompress, getPrecompress, setRow, type VideoCopyRow } from '@main/database/sync/video-copies'
import { serveMeetingVideo } from '@main/meeting/screen-video/serve'
import { setTrayRecordingFlag } from '@main/recording/is-recording'
import { asStagingId } from '@shared/ids'
import { DAY } from '@shared/time/durations'
import { ADA, BEN } from '@test/fixtures/database'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { recordMeeting } from '@test/fixtures/recorded-meeting'
import { addScreenRecording } from '@test/fixtures/screen-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, onTestFinished, test } from 'vitest'
import { type TransferEvents, transferEvents } from '../transfer-events'
import { buildCompressArgs, probeVideo, syncVideoFrameSize } from './compress'
import { compressedVideoPathFor, findValidPrecompressed, makeCopy, sweepPrecompressCache } from './copies'
import { SyncVideoPrecompressor } from './precompressor'
import { startSyncVideo } from './start'

const ID = asStagingId('talk')

function setUp() {
  const { db, desktop, userDataDir } = setUpStoredData()
  const add = recordMeeting()
  const events: string[] = []
  const note = (event: TransferEvents['video-prep'][0]) =>
    void events.push(event.status === 'running' ? `${Math.floor(event.fraction * 100)} %` : event.status)
  onTestFinished(transferEvents.on('video-prep', note))
  // With no settling time, a video can be worked on by the tick that directly follows its
  // queueing.
  const precompressor = new SyncVideoPrecompressor({ settleMs: 0 })
  onTestFinished(() => precompressor.stop())
  return {
    ...{ db, desktop, precompressor, events },
    // The scope 'text' matters: a recording with scope 'local' is refused by the queue, as a test
    // below shows.
    add: (id: string = ID) => add(db, userDataDir, ADA, id, { sync_scope: 'text' }).videoPath,
    // Must follow add for the same id, as the row is looked up as "row-talk" for "talk". Passing
    // isNew as false stands for a video that was attached before.
    queue(id: string = ID, isNew = true) {
      const row = getSyncRow(db, `row-${id}`)
      if (!row) throw new Error(`There is no ${id}`)
      return precompressor.queueAfterAttach(db, row, isNew)
    },
    stateOf: (id: string = ID) => getPrecompress(db, asStagingId(id))?.state,
    folder: join(userDataDir, 'sync-video'),
  }
}

// The long side is held to 1920 and the short side to 1080, keeping the proportions, and odd
// results drop to the even number below. For 1440 by 3440 the factor is 1920 / 3440, about 0.558,
// which gives 803.7 and so 802. A small picture is not enlarged, but 1367 by 769 still becomes
// even.
test.each([
  [
    { width: 1920, height: 1080 },
    { width: 1920, height: 1080 },
  ],
  [
    { width: 1367, height: 769 },
    { width: 1366, height: 768 },
  ],
  [
    { width: 3840, height: 2160 },
    { width: 1920, height: 1080 },
  ],
  [
    { width: 2560, height: 1600 },
    { width: 1728, height: 1080 },
  ],
  [
    { width: 1440, height: 3440 },
    { width: 802, height: 1920 },
  ],
])('a picture of %o becomes %o', (source, copy) => {
  expect(syncVideoFrameSize(source)).toEqual(copy)
})

test('a film without sound is copied without sound', async () => {
  const { add } = setUp()
  const probe = await probeVideo(add())
  expect(probe).toEqual({ width: 320, height: 180, durationSec: expect.closeTo(2, 0), hasAudio: true })
  // Written by hand, since the fixture film has sound. The arguments must then neither map an
  // audio stream nor name an audio codec.
  const silent = { width: 320, height: 180, durationSec: 0, hasAudio: false }
  expect(buildCompressArgs('/in', '/out', silent, 'smaller').join(' ')).not.toMatch(/0:a:0|aac/)
  // A file that is no film yields null instead of a rejected promise.
  expect(await probeVideo('/etc/hosts')).toBeNull()
})

test('a meeting that gets its screen video has it queued', async () => {
  const { db, desktop, recordings, userDataDir } = setUpStoredData()
  onTestFinished(serveMeetingVideo({ recordings }))
  const syncVideo = startSyncVideo({ recordings })
  onTestFinished(() => syncVideo.stop?.())
  const { audioPath } = addLocalRecording(db, userDataDir, ADA, { clientStagingId: ID }, { sync_scope: 'text' })
  // Puts two seconds of real sound in place, as long as the screen recording added next.
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-f', 'lavfi', '-i', 'sine=duration=2', audioPath])
  addScreenRecording(db, userDataDir, { sessionId: 'screen-1', userId: ADA, duration: 2 })
  const video = { clientStagingId: ID, screenSessionId: 'screen-1' }
  expect(await desktop.offline.queue.attachMeetingVideo(video)).toMatchObject({ ok: true })
  const videoPath = join(userDataDir, 'offline-staging', 'talk.screen.webm')
  // Polled because the row may appear only after the attaching has already answered.
  await expect.poll(() => getPrecompress(db, ID)).toMatchObject({ state: 'pending', video_path: videoPath })
})

test('a copy is made once nothing else works here, and counts for that video and quality only', async () => {
  const { db, add, queue, precompressor, events, stateOf } = setUp()
  const videoPath = add()
  writeSetting(db, 'sync_video_precompress', 'false')
  expect(await queue()).toBe(false)
  writeSetting(db, 'sync_video_precompress', 'true')
  // What is kept on this computer is not made ready for the cloud.
  setSyncScope(db, ADA, ID, 'local')
  expect(await queue()).toBe(false)
  setSyncScope(db, ADA, ID, 'text')
  // The second call finds the video queued already and, not being new, changes nothing.
  expect([await queue(), await queue(ID, false)]).toEqual([true, false])

  // Neither tick may start the copy: the first meets a recording in progress, the second a waiting
  // summary job. The state is checked once for both.
  setTrayRecordingFlag(true)
  await precompressor.tick()
  setTrayRecordingFlag(false)
  insertLlmJob(db, { id: 'summary', userId: ADA, source: 'summary', payload: { prompt: 'Sum up' } as never })
  await precompressor.tick()
  expect(stateOf()).toBe('pending')
  // The job is still in the queue, but with a clock one day ahead the tick no longer holds back
  // for it.
  await precompressor.tick(Date.now() + DAY)
  expect(stateOf()).toBe('done')
  expect(events.at(-1)).toBe('done')
  // No event repeats, so a percentage is told once and not for every step of the encoder.
  expect(new Set(events).size).toBe(events.length)

  const find = (quality: 'recommended' | 'smaller', now?: number) =>
    findValidPrecompressed(db, ID, { quality, videoPath, now })
  expect(await find('recommended')).toMatchObject({ bytes: getPrecompress(db, ID)?.output_bytes })
  expect([await find('smaller'), await find('recommended', Date.now() + 8 * DAY)]).toEqual([null, null])
  // Only the file's times change, not its content, and that is enough for the copy to stop
  // counting for this video.
  utimesSync(videoPath, 1, 1)
  expect(await find('recommended')).toBeNull()
})

test('an encoder that outlived a crash does not write into the next copy', async () => {
  const { db, add, queue, precompressor, folder } = setUp()
  add()
  mkdirSync(folder)
  // Plays the old encoder: it holds the partial file open under the name the next copy will use.
  const left = openSync(`${compressedVideoPathFor(ID, 'recommended')}.part`, 'w')
  await queue()
  await precompressor.tick()
  // Written after the copy is finished. If the new encoder had reused the same file, this megabyte
  // would land in the result and its size would differ from output_bytes.
  writeSync(left, 'x'.repeat(1_000_000))
  closeSync(left)
  const { output_path = '', output_bytes } = getPrecompress(db, ID) ?? {}
  expect(statSync(output_path ?? '').size).toBe(output_bytes)
})

test('only its owner cancels a copy, and a recording that begins stops it until later', async () => {
  const { db, add, queue, precompressor, events, stateOf } = setUp()
  add()
  await queue()
  expect(precompressor.cancel(db, BEN, ID)).toBe(false)
  expect([precompressor.cancel(db, ADA, ID), precompressor.cancel(db, ADA, ID)]).toEqual([true, false])
  // The elements are evaluated in order, so each state is read right after the queueing before it.
  // Only a video that counts as new brings a cancelled row back.
  expect([await queue(ID, false), stateOf(), await queue(), stateOf()]).toEqual([false, 'cancelled', true, 'pending'])

  // Not awaited, so that the cancel arrives while the tick is still under way.
  const running = precompressor.tick()
  expect(precompressor.cancel(db, ADA, ID)).toBe(true)
  await running
  expect([stateOf(), await queue()]).toEqual(['cancelled', true])

  const interrupted = precompressor.tick()
  setTrayRecordingFlag(true)
  await interrupted
  setTrayRecordingFlag(false)
  // Unlike a cancel, an interruption by a recording puts the row back to pending, so a later tick
  // can take it up.
  expect(stateOf()).toBe('pending')
  // One 'stopped' each for the cancel while waiting, the cancel while running and the
  // interruption. The refused cancels add none.
  expect(events.filter((event) => event !== '0 %')).toEqual(['stopped', 'stopped', 'stopped'])
})

test('a film that cannot be read fails once, and a deleted recording takes its copy along', async () => {
  const { db, desktop, add, queue, precompressor, events, stateOf, folder } = setUp()
  writeFileSync(add('broken'), 'no film')
  await queue('broken')
  await precompressor.tick()
  expect([stateOf('broken'), events.at(-1)]).toEqual(['failed', 'failed'])

  add('ready')
  await queue('ready')
  await precompressor.tick()
  // The exact list also shows that the broken film left no file behind and that no partial file
  // remains.
  expect(readdirSync(folder)).toEqual(['ready.recommended.mp4'])
  await desktop.offline.queue.deleteLocalRow(asStagingId('ready'))

  const videoPath = add('running')
  const clientStagingId = asStagingId('running')
  // The row is entered as running and makeCopy is called directly, so that the deletion overlaps
  // the work on the copy.
  enqueuePrecompress(db, { clientStagingId, userId: ADA, videoPath, state: 'running' })
  const signal = new AbortController().signal
  const making = makeCopy(db, getPrecompress(db, clientStagingId) as VideoCopyRow, 'recommended', { signal })
  // Either side may reject when they collide, and only the folder afterwards matters.
  await Promise.allSettled([making, desktop.offline.queue.deleteLocalRow(clientStagingId)])
  expect(readdirSync(folder)).toEqual([])
})

test('the sweep leaves what a row still names', async () => {
  const { db, add, folder } = setUp()
  mkdirSync(folder)
  const write = (name: string) => {
    writeFileSync(join(folder, name), 'film')
    return join(folder, name)
  }
  // Against the sweep's limits, eight days is too old for a finished or failed copy, while the
  // running row and the one just made must stay.
  const rows: [id: string, changes: Partial<VideoCopyRow>][] = [
    ['running', { state: 'running' }],
    ['done', { state: 'done', made_at: Date.now() }],
    ['old', { state: 'done', made_at: Date.now() - 8 * DAY }],
    ['failed', { state: 'failed', updated_at: Date.now() - 8 * DAY }],
  ]
  for (const [id, changes] of rows) {
    const clientStagingId = asStagingId(id)
    enqueuePrecompress(db, { clientStagingId, userId: ADA, videoPath: add(id) })
    setRow(db, clientStagingId, { output_path: write(`${id}.mp4`), ...changes })
  }
  // This row is fresh but its video does not exist, which alone is reason to drop it.
  enqueuePrecompress(db, { clientStagingId: asStagingId('gone'), userId: ADA, videoPath: '/nowhere/gone.webm' })
  for (const name of ['running.mp4.part', 'stray.mp4.part', 'stray.mp4']) write(name)

  // Seven files were written and three stay. The four removed are old.mp4, failed.mp4 and the two
  // strays; the dropped rows are not part of the number.
  expect(await sweepPrecompressCache(db)).toBe(4)
  expect(readdirSync(folder).sort()).toEqual(['done.mp4', 'running.mp4', 'running.mp4.part'])
  expect([...rows.map(([id]) => id), 'gone'].filter((id) => getPrecompress(db, asStagingId(id)))).toEqual([
    'running',
    'done',
  ])
  expect(existsSync(join(folder, 'old.mp4'))).toBe(false)
})
