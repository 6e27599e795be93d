import { execFileSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { upsertAndPruneTranscripts } from '@main/database/cache/cached-transcripts'
import { findSyncedTranscriptIdForStagingId } from '@main/database/local/audio-paths'
import { writeSetting } from '@main/database/settings'
import { execute, selectAll } from '@main/database/statements'
import { getSyncRow } from '@main/database/sync/pending-sync'
import { setSyncScope } from '@main/database/sync/pending-sync-levels'
import {
  enqueueVideoLeg,
  getVideoLeg,
  listDueVideoLegs,
  releaseWithheldVideoLeg,
  resetVideoLeg,
} from '@main/database/sync/video-legs'
import { getOwnFolder } from '@main/files/own-folders'
import { listArrivedRecordings } from '@main/offline/recordings/here'
import { getUserDataDir } from '@main/shell'
import type { SessionsReply } from '@shared/cloud/sessions'
import type { CloudScreenshot, TranscriptsPage } from '@shared/cloud/transcripts'
import type { Media } from '@shared/cloud/uploads'
import { asStagingId, asUserId } from '@shared/ids'
import type { SyncLevel } from '@shared/recordings/levels'
import { DAY } from '@shared/time/durations'
import type { TestCloud } from '@test/fixtures/cloud'
import { storedFiles } from '@test/fixtures/cloud/stored-files'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { recordMeeting } from '@test/fixtures/recorded-meeting'
import { hashOf, setUpSync, signIn } from '@test/fixtures/sync'
import { expect, onTestFinished, test, vi } from 'vitest'
import { changeLevels } from '../outbound/change-level'
import { type TransferEvents, transferEvents } from '../transfer-events'
import { SyncVideoLegs } from './legs'
import { SyncVideoPrecompressor } from './precompressor'
import { cancelVideoLegs } from './queue-leg'
import { serveVideoLeg } from './start'

vi.setConfig({ testTimeout: 240_000 })

const SLOWLY = { timeout: 60_000 }

const ID = asStagingId('talk')
/** Each sign-in also reads the prompts, at a moment of its own. */
const OF_THE_SYNC = /^(?!.*\/prompts)/
const countSent = ({ requests }: TestCloud) => requests.filter(({ path }) => OF_THE_SYNC.test(path)).length

async function setUp() {
  const { service: sync, desktop, ...rest } = await setUpSync()
  const { db, cloud, ada } = rest
  const precompressor = new SyncVideoPrecompressor()
  function startLegs() {
    const legs = new SyncVideoLegs({ precompressor, backoffMs: [0], waitMs: 0 })
    onTestFinished(() => legs.stop())
    return legs
  }
  const results: TransferEvents['video-leg-result'][0][] = []
  onTestFinished(transferEvents.on('video-leg-result', (result) => void results.push(result)))

  const add = recordMeeting()
  const get = async <Reply>(path: string) => (await cloud.call<Reply>(ada, 'GET', path)).body
  return {
    ...{ ...rest, sync, precompressor, startLegs, results },
    control: desktop.offline.queue.videoLegControl,
    add: (id: string = ID) => add(db, getUserDataDir(), ada.id, id),
    copies: () => readdirSync(getOwnFolder('sync-video')),
    async listCloud() {
      const meetings = (await rest.listCloud()).map(async ({ fileName, mediaId }) => {
        const { originalVideoUrl: video = null } = await get<Media>(`/media/${mediaId}`)
        const { screenshots } = await get<{ screenshots: CloudScreenshot[] }>(`/screenshot/${mediaId}`)
        return { fileName, video, shotsAt: screenshots.map(({ timestamp }) => timestamp) }
      })
      return Promise.all(meetings)
    },
  }
}

test('a smaller copy of the screen video follows its meeting, with the screenshots', async () => {
  const { db, cloud, add, sync, startLegs, results, listCloud, copies } = await setUp()
  const { videoBytes, videoPath } = add()
  await sync.flushOnce()
  expect(getSyncRow(db, `row-${ID}`)).toBeNull()
  expect(await listCloud()).toEqual([{ fileName: ID, video: null, shotsAt: [] }])

  await startLegs().flushOnce()
  const [{ video = null, ...meeting } = {}] = await listCloud()
  expect(meeting).toEqual({ fileName: ID, shotsAt: [0.5, 1.25] })
  const film = await fetch(video ?? '')
  expect(film.headers.get('Content-Type')).toBe('video/mp4')
  expect((await film.arrayBuffer()).byteLength).toBeLessThan(videoBytes * 0.75)
  expect(results).toMatchObject([{ clientStagingId: ID, outcome: 'done' }])
  expect([copies(), existsSync(videoPath)]).toEqual([[], true])

  const sent = countSent(cloud)
  await startLegs().flushOnce()
  expect(countSent(cloud)).toBe(sent)
})

test.each([true, false])(
  'a crash at any request, answered: %s, leaves one video and no doubled picture',
  async (afterWork) => {
    const { db, cloud, add, sync, startLegs, listCloud } = await setUp()
    const tables = ['offline_sync_video_legs', 'sync_video_precompress']
    let steps = 0
    for (let isWhole = false; !isWhole; steps++) {
      add(`talk-${steps}`)
      await sync.flushOnce()
      const legs = startLegs()
      const clear = cloud.fail({ kind: 'hang', afterWork, path: OF_THE_SYNC, skip: steps, times: 1 })
      const seen = countSent(cloud)
      const run = legs.flushOnce().then(() => {
        isWhole = true
      })
      await expect.poll(() => isWhole || countSent(cloud) > seen + steps, SLOWLY).toBe(true)
      const atCrash = tables.map((table) => selectAll<Record<string, unknown>>(db, `SELECT * FROM ${table}`))
      const wasWhole: boolean = isWhole
      await legs.stop()
      clear()
      await run
      isWhole = wasWhole
      for (const [index, rows] of atCrash.entries()) {
        execute(db, `DELETE FROM ${tables[index]}`)
        for (const row of rows) {
          const names = Object.keys(row)
          const values = names.map(() => '?').join()
          execute(db, `INSERT INTO ${tables[index]} (${names}) VALUES (${values})`, Object.values(row))
        }
      }
      const next = startLegs()
      await next.flushOnce()
      expect([steps, getVideoLeg(db, asStagingId(`talk-${steps}`))]).toMatchObject([steps, { state: 'done' }])
      await next.stop()
    }
    const meetings = await listCloud()
    expect(meetings).toHaveLength(steps)
    for (const meeting of meetings)
      expect(meeting).toMatchObject({ video: expect.stringMatching(/^http/), shotsAt: [0.5, 1.25] })
    expect(steps).toBeGreaterThan(6)
    // Each meeting has its sound, one video and two screenshots.
    await expect.poll(() => storedFiles(cloud)).toHaveLength(4 * steps)
  },
)

test('an upload ends, and is taken back, when the recording no longer sends its video', async () => {
  const { db, cloud, ada, add, sync, startLegs, results, listCloud, copies } = await setUp()
  add()
  await sync.flushOnce()
  const answer = cloud.fail({ kind: 'hang', path: '/upload/complete' })
  const run = startLegs().flushOnce()
  await expect.poll(() => cloud.requestsTo('/upload/complete').length, SLOWLY).toBe(2)
  cancelVideoLegs(db, asUserId(ada.id), ID)
  answer()
  await run
  expect(results).toMatchObject([{ outcome: 'failed', code: 'withheld' }])
  expect(await listCloud()).toEqual([{ fileName: ID, video: null, shotsAt: [] }])
  expect([copies(), storedFiles(cloud).length]).toEqual([[], 1])

  expect(resetVideoLeg(db, asUserId(ada.id), ID)).toBe(false)
  releaseWithheldVideoLeg(db, asUserId(ada.id), ID)
  await startLegs().flushOnce()
  expect(await listCloud()).toMatchObject([{ video: expect.stringMatching(/^http/), shotsAt: [0.5, 1.25] }])
})

test('a recording whose video is still to follow is listed as such, and sends none once it is private', async () => {
  const { db, ada, add, sync, startLegs, listCloud } = await setUp()
  const userId = asUserId(ada.id)
  add()
  await sync.flushOnce()
  const [arrived] = await listArrivedRecordings(db, userId)
  expect(arrived).toMatchObject({ clientStagingId: ID, hasMoreToSend: true })
  const flip = { resourceType: 'transcript', fromScope: 'synced', toScope: 'private', localStagingId: ID } as const
  const { localFlipped } = changeLevels(db, userId, [{ ...flip, resourceId: arrived?.transcriptId ?? '' }])
  expect([localFlipped, await listArrivedRecordings(db, userId)]).toMatchObject([1, [{ hasMoreToSend: false }]])
  await startLegs().flushOnce()
  expect(await listCloud()).toEqual([{ fileName: ID, video: null, shotsAt: [] }])
})

test('a level that another computer lowers while the video is on its way ends it, and a failed look at the level does not', async () => {
  const { db, cloud, ada, add, sync, startLegs, results, copies, ...rest } = await setUp()
  add()
  add('slow')
  await sync.flushOnce()
  const { transcripts } = (await cloud.call<TranscriptsPage>(ada, 'GET', '/transcripts')).body
  const lowered = transcripts.find(({ fileName }) => fileName === ID)
  const legs = startLegs()
  const answer = cloud.fail({ kind: 'hang', path: '/upload/start', times: 1 })
  const run = legs.flushOnce()
  await expect.poll(() => cloud.requestsTo('/upload/start').length, SLOWLY).toBe(3)
  const sent = cloud.requestsTo('/storage/').length
  const change = { resourceType: 'transcript', resourceId: lowered?.id, newScope: 'audio' }
  await cloud.call(ada, 'PATCH', `/transcripts/${lowered?.id}/sync-scope`, change)
  cloud.fail({ kind: 'status', status: 503, path: '/local-transcripts/slow', skip: 1, times: 1 })
  answer()
  await run
  expect(results).toMatchObject([{ code: 'withheld' }, { clientStagingId: 'slow', outcome: 'done' }])
  expect(cloud.requestsTo('/storage/').length).toBe(sent + 1)
  await legs.flushOnce()
  expect([getVideoLeg(db, ID)?.video_pending_media_id, copies()]).toEqual([null, []])
  const meetings = await rest.listCloud()
  expect(meetings.find(({ fileName }) => fileName === ID)).toMatchObject({ video: null, shotsAt: [] })
})

test('a level that another computer lowers keeps the screenshots here that have not gone yet', async () => {
  const { cloud, ada, add, sync, startLegs, listCloud } = await setUp()
  add()
  await sync.flushOnce()
  const [meeting] = (await cloud.call<TranscriptsPage>(ada, 'GET', '/transcripts')).body.transcripts
  const answer = cloud.fail({ kind: 'hang', path: '/screenshot/media/', times: 1 })
  const run = startLegs().flushOnce()
  await expect.poll(() => cloud.requestsTo('/screenshot/media/').length, SLOWLY).toBe(1)
  await cloud.call(ada, 'PATCH', `/transcripts/${meeting?.id}/sync-scope`, { newScope: 'audio' })
  answer()
  await run
  expect(await listCloud()).toMatchObject([{ shotsAt: [0.5] }])
})

test('a recording that went up as text gets its sound and its video when its level is raised', async () => {
  const { db, ada, add, sync, startLegs, detailOf, listCloud, ...rest } = await setUp()
  add()
  setSyncScope(db, asUserId(ada.id), ID, 'text')
  await sync.flushOnce()
  await startLegs().flushOnce()
  expect(await listCloud()).toEqual([{ fileName: ID, video: null, shotsAt: [] }])

  const resourceId = findSyncedTranscriptIdForStagingId(db, asUserId(ada.id), ID) ?? ''
  const flip = { resourceType: 'transcript' as const, resourceId, fromScope: 'text', toScope: 'everything' }
  changeLevels(db, asUserId(ada.id), [flip as never])
  await sync.flushOnce()
  await startLegs().flushOnce()
  expect(await listCloud()).toMatchObject([{ video: expect.stringMatching(/^http/), shotsAt: [0.5, 1.25] }])
  expect(await rest.soundOf((await detailOf(resourceId)).mediaId)).toBeTruthy()
})

/** A film that is a recording of its own. At the level `audio`, the cloud has only its sound. */
async function setUpFilm(level: SyncLevel = 'audio') {
  const { db, ada, sync, startLegs, ...rest } = await setUp()
  const path = join(getUserDataDir(), 'offline-staging', `${ID}.mp4`)
  const row = { staging_audio_path: path, sync_scope: level, source_filename: 'Harbour.mp4' } as const
  const screenshots = [{ id: 's1', file: `${ID}.shot-s1.png`, atSec: 1, width: 64, height: 64 }]
  addLocalRecording(db, getUserDataDir(), ada.id, { clientStagingId: ID, title: 'Harbour', screenshots }, row)
  const film = ['-f', 'lavfi', '-i', 'testsrc=size=64x64:rate=5:duration=2', '-f', 'lavfi', '-i', 'sine=duration=2']
  execFileSync('ffmpeg', ['-v', 'error', ...film, path])
  execFileSync('ffmpeg', ['-v', 'error', '-i', path, '-frames:v', '1', join(dirname(path), `${ID}.shot-s1.png`)])
  await sync.flushOnce()
  const lookAgain = async () => {
    await sync.flushOnce()
    await startLegs().flushOnce()
  }
  return {
    ...{ ...rest, db, path, lookAgain },
    setLevel(toScope: SyncLevel) {
      const flip = { resourceType: 'transcript', resourceId: `local:${ID}`, fromScope: 'text', toScope } as const
      changeLevels(db, asUserId(ada.id), [{ ...flip, localStagingId: ID }])
      return lookAgain()
    },
  }
}

test('an imported film of which the cloud has only the sound follows once its level is raised, as it is', async () => {
  const { cloud, path, setLevel, listCloud } = await setUpFilm()
  expect(await listCloud()).toMatchObject([{ video: null }])
  await setLevel('everything')
  const [{ video, shotsAt } = { video: null }] = await listCloud()
  expect(shotsAt).toEqual([1])
  expect(hashOf(await (await fetch(video ?? '')).bytes())).toBe(hashOf(readFileSync(path)))

  const uploads = cloud.requestsTo('/upload/complete').length
  await setLevel('audio')
  await setLevel('everything')
  expect([uploads, cloud.requestsTo('/upload/complete').length, (await listCloud()).length]).toEqual([2, 2, 1])
})

test('the screenshots of a film that went up with its recording follow, and the film is not sent twice', async () => {
  const { cloud, lookAgain, listCloud } = await setUpFilm('everything')
  await lookAgain()
  expect(await listCloud()).toMatchObject([{ video: expect.stringMatching(/^http/), shotsAt: [1] }])
  expect(cloud.requestsTo('/upload/complete')).toHaveLength(1)
})

test('a level that is lowered while its recording is being settled reaches the video too', async () => {
  const { db, cloud, setLevel, lookAgain, listCloud } = await setUpFilm()
  const answer = cloud.fail({ kind: 'hang', method: 'GET', path: '/media/', skip: 1 })
  const raised = setLevel('everything')
  const reads = () => cloud.requestsTo('/media/').filter(({ method }) => method === 'GET').length
  await expect.poll(reads, SLOWLY).toBe(2)
  const lowered = setLevel('text')
  answer()
  await Promise.all([raised, lowered])
  await lookAgain()
  expect([getVideoLeg(db, ID), await listCloud()]).toMatchObject([null, [{ video: null }]])
})

test("nobody's video goes up with another person's token", async () => {
  const { db, cloud, ada, ben, add, sync, startLegs, results, listCloud } = await setUp()
  add()
  await sync.flushOnce()
  const answer = cloud.fail({ kind: 'hang', path: '/upload/start' })
  const legs = startLegs()
  const run = legs.flushOnce()
  await expect.poll(() => cloud.requestsTo('/upload/start').length, SLOWLY).toBe(2)
  const before = getVideoLeg(db, ID)
  signIn(cloud, ben)
  answer()
  await run
  await legs.flushOnce()
  expect([getVideoLeg(db, ID), results]).toEqual([before, []])

  signIn(cloud, ada)
  await legs.flushOnce()
  expect(await listCloud()).toMatchObject([{ video: expect.stringMatching(/^http/), shotsAt: [0.5, 1.25] }])
})

test('the person can cancel a video that waits, try again, and send the original', async () => {
  const { db, cloud, ada, precompressor, add, sync, startLegs, results, listCloud, control } = await setUp()
  const { videoBytes } = add()
  const act = (action: Parameters<typeof control>[0]['action']) => control({ clientStagingId: ID, action })
  const legs = startLegs()
  onTestFinished(serveVideoLeg(legs, precompressor))
  expect(await act('cancel')).toMatchObject({ code: 'NOT_FOUND' })
  await sync.flushOnce()
  expect(await act('cancel')).toEqual({ ok: true })
  expect(await listArrivedRecordings(db, asUserId(ada.id))).toMatchObject([
    { hasMoreToSend: false, hasUnsentVideo: true },
  ])
  expect(await act('cancel-prepare')).toMatchObject({ code: 'NOT_FOUND' })
  await legs.flushOnce()
  expect(await listCloud()).toMatchObject([{ video: null }])

  writeSetting(db, 'sync_video_quality', 'smallest')
  cloud.fail({ kind: 'status', status: 503, path: '/screenshot/', times: 1 })
  expect(await act('upload-original')).toEqual({ ok: true })
  await legs.flushOnce()
  expect(getVideoLeg(db, ID)).toMatchObject({ state: 'pending', retry_count: 1 })
  // A clock that was wrong has planned the next attempt.
  expect(listDueVideoLegs(db, asUserId(ada.id), Date.now() - DAY)).toHaveLength(1)
  expect(await act('cancel')).toMatchObject({ code: 'ALREADY_SENDING' })
  await legs.flushOnce()
  expect(await act('retry')).toMatchObject({ code: 'ALREADY_SENT' })
  const [{ video = null } = {}] = await listCloud()
  expect((await (await fetch(video ?? '')).arrayBuffer()).byteLength).toBe(videoBytes)
  expect(results.map(({ outcome }) => outcome)).toEqual(['failed', 'retry', 'done'])
})

test('a video that cannot be made smaller is told of after a restart too, and can go as it is', async () => {
  const { db, cloud, precompressor, add, sync, startLegs, results, listCloud, control } = await setUp()
  writeFileSync(add().videoPath, 'no film')
  await sync.flushOnce()
  await startLegs().flushOnce()
  const legs = startLegs()
  onTestFinished(serveVideoLeg(legs, precompressor))
  await legs.flushOnce()
  const failure = { clientStagingId: ID, outcome: 'failed', code: 'compress_failed' }
  expect(results).toMatchObject([failure, failure])

  // One picture is refused for good.
  cloud.fail({ kind: 'status', status: 413, path: '/screenshot/media/', times: 1 })
  expect(await control({ clientStagingId: ID, action: 'upload-original' })).toEqual({ ok: true })
  await legs.flushOnce()
  expect(getVideoLeg(db, ID)).toMatchObject({ state: 'done' })
  expect(await listCloud()).toMatchObject([{ video: expect.stringMatching(/^http/), shotsAt: [1.25] }])
})

test('a video stays here while its meeting is in the Trash of the cloud, or another computer has lowered its level', async () => {
  const { db, cloud, ada, add, sync, startLegs, results, ...rest } = await setUp()
  for (const id of ['trashed', 'leaving', 'lowered']) add(id)
  await sync.flushOnce()
  const { transcripts } = (await cloud.call<TranscriptsPage>(ada, 'GET', '/transcripts')).body
  const [trashed, leaving, lowered] = ['trashed', 'leaving', 'lowered'].map((name) =>
    transcripts.find(({ fileName }) => fileName === name),
  )
  const change = { resourceType: 'transcript', resourceId: lowered?.id, newScope: 'text' }
  await cloud.call(ada, 'PATCH', `/transcripts/${lowered?.id}/sync-scope`, change)
  await cloud.call(ada, 'DELETE', `/sessions/${trashed?.sessionId}`)

  const legs = startLegs()
  const answer = cloud.fail({ kind: 'hang', path: '/upload/start' })
  const run = legs.flushOnce()
  await expect.poll(() => cloud.requestsTo('/upload/start').length, SLOWLY).toBe(4)
  await cloud.call(ada, 'DELETE', `/sessions/${leaving?.sessionId}`)
  answer()
  await run
  expect(results).toMatchObject(Array(3).fill({ outcome: 'failed', code: 'withheld' }))
  await legs.flushOnce()
  const { sessions } = (await cloud.call<SessionsReply>(ada, 'GET', '/sessions')).body
  expect(sessions.map(({ name }) => name)).toEqual(['lowered'])
  const sent = countSent(cloud)
  await legs.flushOnce()
  expect(countSent(cloud)).toBe(sent)

  for (const meeting of [trashed, leaving]) await cloud.call(ada, 'POST', `/sessions/${meeting?.sessionId}/restore`)
  const list = (await cloud.call<TranscriptsPage>(ada, 'GET', '/transcripts')).body.transcripts
  upsertAndPruneTranscripts(db, asUserId(ada.id), list as never)
  await legs.flushOnce()
  const meetings = await rest.listCloud()
  const isWhole = { video: expect.stringMatching(/^http/), shotsAt: [0.5, 1.25] }
  expect(meetings.sort((a, b) => a.fileName.localeCompare(b.fileName))).toMatchObject([
    { fileName: 'leaving', ...isWhole },
    { fileName: 'lowered', video: null, shotsAt: [] },
    { fileName: 'trashed', ...isWhole },
  ])

  // Sent to the cloud once more, the recording is another one there.
  const leg = { clientStagingId: asStagingId('trashed'), userId: asUserId(ada.id), stagingJsonPath: '/x' }
  const { server_media_id: serverMediaId = '' } = getVideoLeg(db, leg.clientStagingId) ?? {}
  expect(enqueueVideoLeg(db, { ...leg, serverMediaId })).toBe(false)
  expect(enqueueVideoLeg(db, { ...leg, serverMediaId: 'another' })).toBe(true)
})
