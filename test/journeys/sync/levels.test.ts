/*
 * Puts five recordings on one computer while the cloud is down, one for each of four levels and
 * one in the trash, and follows what leaves the computer. Failed syncs come first, then a kill in
 * the middle of the uploads, then a restart that has to finish them. The test's own database
 * connection shows which rows still wait, while the cloud's replies, stored files and request log
 * show what was sent. At the end each recording is played from this computer, whatever its level.
 */
import { execFile } from 'node:child_process'
import { copyFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { listAllForUser, markLocalRowTrashed } from '@main/database/sync/pending-sync'
import type { CloudScreenshot, TranscriptsPage } from '@shared/cloud/transcripts'
import type { Media } from '@shared/cloud/uploads'
import { asStagingId, asUserId } from '@shared/ids'
import { SYNC_LEVELS } from '@shared/recordings/levels'
import { storedFiles } from '@test/fixtures/cloud/stored-files'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { recordMeeting } from '@test/fixtures/recorded-meeting'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { launchApp, launchSignedIn } from '../support/launch-app'
import { userDataDirOf } from '../support/running-app'

const SLOWLY = { timeout: 90_000 }

/**
 * Finds the recording by its title in the full list and starts it. `exact` keeps the name "Play"
 * from also matching longer button names.
 */
async function playsFromHere(page: Page, name: string): Promise<void> {
  await page.locator('[data-nav=all]').click()
  await page.locator('[data-recording-list] a').getByText(name).click()
  await page.getByRole('button', { name: 'Play', exact: true }).click()
  const hasPlayed = () =>
    page.evaluate(() => {
      // A source on the page's own origin means that the sound is not streamed from a cloud
      // address, and a range in `played` means that playback really moved. Without a media element
      // the result is `undefined`, and the poll goes on.
      const media = document.querySelector<HTMLMediaElement>('audio, video')
      return media?.currentSrc.startsWith(location.origin) && media.played.length > 0
    })
  await expect.poll(hasPlayed, SLOWLY).toBe(true)
}

/**
 * Downloads the file and has `ffprobe` print one line per stream. A film that lists video before
 * audio gives `['audio', 'video']`, since sorting makes the order in the file irrelevant.
 */
async function listStreams(url = ''): Promise<string[]> {
  const path = join(temporaryFolder(), 'media')
  writeFileSync(path, await (await fetch(url)).bytes())
  const question = ['-v', 'error', '-show_entries', 'stream=codec_type', '-of', 'csv=p=0', path]
  return (await promisify(execFile)('ffprobe', question)).stdout.trim().split('\n').sort()
}

test('after an outage and a kill the cloud has what each level allows, and everything still plays here', async () => {
  const { app, page, cloud, account, computer } = await launchSignedIn()
  const userDataDir = userDataDirOf(computer.home)
  // A second connection beside the application's own, used to prepare rows and to read them later.
  // It is closed when the test ends, passed or failed.
  const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
  onTestFinished(() => void db.close())
  const rows = () => listAllForUser(db, asUserId(account.id))

  // The cloud goes down before any recording exists, so none can be uploaded while the rows are
  // being laid out.
  await cloud.stop()
  const { videoPath } = recordMeeting({ shotsAt: [0.5, 1, 1.25] })(db, userDataDir, account.id, 'everything')
  for (const name of ['local', 'text', 'audio', 'trashed']) {
    // A name that is not among the levels falls back to 'everything'. The trashed recording is
    // thus allowed the most, and it is the trash mark that has to hold it back.
    const level = SYNC_LEVELS.find((level) => level === name) ?? 'everything'
    const segments = [{ start: 0, end: 2, text: `The secret of ${name}.` }]
    const film = join(userDataDir, 'offline-staging', `${name}.webm`)
    const transcript = { clientStagingId: name, title: name, segments }
    addLocalRecording(db, userDataDir, account.id, transcript, { sync_scope: level, staging_audio_path: film })
    // The same film is given to all four, so what differs in the cloud later comes from the level
    // or the trash mark and not from the file.
    copyFileSync(videoPath, film)
  }
  markLocalRowTrashed(db, asUserId(account.id), asStagingId('trashed'))
  // Eight attempts in a row against a stopped cloud, each of which must answer that it failed.
  for (let drain = 0; drain < 8; drain++) {
    const reply = await page.evaluate(() => desktopAPI.offline.queue.syncToCloudNow('text' as never))
    expect(reply).toMatchObject({ ok: false })
  }
  // Five rows, the trashed one included, and none has used up a retry: an outage does not count
  // against a recording.
  expect(rows().map(({ retry_count }) => retry_count)).toEqual([0, 0, 0, 0, 0])

  await cloud.start()
  // The first completion is answered. Later ones are carried out by the cloud but get no answer,
  // so the application cannot know that they succeeded.
  cloud.fail({ kind: 'hang', path: '/upload/complete', skip: 1, afterWork: true })
  // The sound of one recording and the film of another may wait there together.
  await expect.poll(() => cloud.requestsTo('/upload/complete').length, SLOWLY).toBeGreaterThan(1)
  // Killed while those requests still hang. The restarted application must work out from its own
  // records what is left to send.
  await app.kill()
  cloud.clearFaults()
  const { page: restarted } = await launchApp(computer)

  const get = async <Reply>(path: string) => (await cloud.call<Reply>(account, 'GET', path)).body
  const list = async () => (await get<TranscriptsPage>('/transcripts')).transcripts
  const mediaIdOf = async (name: string) => (await list()).find(({ fileName }) => fileName === name)?.mediaId
  const listShots = async () =>
    (await get<{ screenshots: CloudScreenshot[] }>(`/screenshot/${await mediaIdOf('everything')}`)).screenshots
  // One screenshot for each entry of `shotsAt`. A repeated upload that stored them again would
  // give more than three.
  await expect.poll(listShots, SLOWLY).toHaveLength(3)
  // A row leaves the table once its recording is in the cloud, so the two that may not go are what
  // remains.
  await expect.poll(() => rows().map((row) => row.client_staging_id), SLOWLY).toEqual(['local', 'trashed'])
  // Each title equals its level, so a pair such as `['audio', 'audio']` checks in one go that the
  // recording arrived and at which level.
  const levels = (await list()).map(({ fileName, syncScope }) => [fileName, syncScope])
  expect(levels.sort()).toEqual(['audio', 'everything', 'text'].map((level) => [level, level]))
  const audio = await get<Media>(`/media/${await mediaIdOf('audio')}`)
  // The staged file was a film, yet at the level 'audio' the cloud holds a single sound stream and
  // no video.
  expect([audio.originalVideoUrl, await listStreams(audio.downloadUrl)]).toEqual([undefined, ['audio']])
  const whole = await get<Media>(`/media/${await mediaIdOf('everything')}`)
  expect(await listStreams(whole.originalVideoUrl)).toEqual(['audio', 'video'])
  // Two recordings with sound, one video and its screenshots.
  expect(storedFiles(cloud)).toHaveLength(6)
  // Shows that transcript texts do appear in the request log, without which the next check would
  // prove nothing.
  expect(JSON.stringify(cloud.requests)).toContain('The secret of text')
  expect(JSON.stringify(cloud.requests)).not.toMatch(/The secret of (local|trashed)/)

  // 'local' and 'text' have no sound in the cloud at all, and the other two must still use the
  // file on this computer.
  for (const name of ['local', 'text', 'audio', 'everything']) await playsFromHere(restarted, name)
  // Stopped before the row is restored, so the recording from the trash is played with no cloud to
  // fetch it from.
  await cloud.stop()
  await restarted.evaluate(() => desktopAPI.offline.queue.restoreLocalRow('trashed' as never))
  await playsFromHere(restarted, 'trashed')
})
