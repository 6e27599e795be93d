import { execFileSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { execute } from '@main/database/statements'
import { getSyncRow } from '@main/database/sync/pending-sync'
import { ProbeCache } from '@main/media/probe'
import { serveMeetingVideo } from '@main/meeting/screen-video/serve'
import { asStagingId } from '@shared/ids'
import type { SyncLevel } from '@shared/recordings/levels'
import { ADA } from '@test/fixtures/database'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { addScreenRecording } from '@test/fixtures/screen-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, test } from 'vitest'
import { planCloudMedia } from './cloud-media'
import { serveLocalCopies } from './start'

const ID = asStagingId('talk')
const SOUND = ['-f', 'lavfi', '-i', 'sine=duration=2']
const PICTURE = ['-f', 'lavfi', '-i', 'testsrc=size=64x64:rate=5:duration=2']

/** A recording whose file holds these streams. */
function setUp(extension: string, ...streams: string[][]) {
  const stored = setUpStoredData()
  const { db, userDataDir } = stored
  const path = join(userDataDir, 'offline-staging', ID + extension)
  const row = { staging_audio_path: path, source_filename: 'Weekly sync.mp4' }
  addLocalRecording(db, userDataDir, ADA, { clientStagingId: ID }, row)
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...streams.flat(), path])
  function planAt(level: SyncLevel) {
    execute(db, 'UPDATE offline_pending_sync SET sync_scope = ?', level)
    const row = getSyncRow(db, `row-${ID}`)
    return row && planCloudMedia(db, row)
  }
  return { ...stored, path, planAt }
}

test.each([
  { extension: '.mp4', sent: 'Weekly sync.m4a' },
  { extension: '.webm', sent: 'Weekly sync.webm' },
  { extension: '.avi', sent: 'Weekly sync.m4a' },
])('of a $extension film only the sound leaves at the level audio', async ({ extension, sent }) => {
  const { path, planAt } = setUp(extension, SOUND, PICTURE)
  expect(await planAt('text')).toBeNull()
  expect(await planAt('everything')).toMatchObject({ filePath: path, videoKeptOnDevice: false })
  const plan = await planAt('audio')
  expect(plan).toMatchObject({ filename: sent, videoKeptOnDevice: true })
  const probed = await new ProbeCache().probe(plan?.filePath ?? '')
  expect(probed).toMatchObject({ hasAudio: true, hasVideo: false, duration: expect.closeTo(2, 0) })
  await plan?.cleanup()
  expect([existsSync(plan?.filePath ?? ''), existsSync(path)]).toEqual([false, true])
})

test('what each level would send is known before it is chosen', async () => {
  const { desktop, path } = setUp('.mp4', SOUND, PICTURE)
  serveLocalCopies()
  const recordingBytes = statSync(path).size
  expect(await desktop.offline.queue.cloudSyncSizes([ID, asStagingId('unknown')])).toMatchObject({
    ok: true,
    sizes: [{ clientStagingId: ID, recordingBytes, hasVideo: true, audioExact: false }],
  })
})

test('a silent film owes no sound', async () => {
  const { planAt } = setUp('.mp4', PICTURE)
  expect(await planAt('audio')).toBeNull()
})

test("a meeting's own sound is sent in place of its screen video", async () => {
  const { db, desktop, userDataDir, recordings, path, planAt } = setUp('.wav', SOUND)
  serveMeetingVideo({ recordings })
  addScreenRecording(db, userDataDir, { sessionId: 'screen', userId: ADA, duration: 2 })
  const video = { clientStagingId: ID, screenSessionId: 'screen' }
  expect(await desktop.offline.queue.attachMeetingVideo(video)).toMatchObject({ ok: true })
  expect(getSyncRow(db, `row-${ID}`)?.staging_audio_path).not.toBe(path)
  expect(await planAt('audio')).toMatchObject({ filePath: path, videoKeptOnDevice: true })
  expect(await planAt('everything')).toMatchObject({ filePath: path, videoKeptOnDevice: false })
})
