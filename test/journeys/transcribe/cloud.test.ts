/*
 * Drives the window through transcription in the cloud and checks both what the page says and
 * which requests reached the test cloud. `cloud.fail` with a hang holds a matching request until
 * the returned function is called, which gives a test time to cancel, delete or reload in the
 * middle of an upload. Request counts are taken before a step and compared after it, so the order
 * of holding, counting, acting and releasing matters. The account's session list shows what a run
 * has left behind.
 */
import { execFileSync } from 'node:child_process'
import { copyFileSync, readdirSync, rmSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { sliceWav } from '@node/speech/wav-file'
import type { SessionsReply, WorkSession } from '@shared/cloud/sessions'
import type { Media } from '@shared/cloud/uploads'
import type { TestAccount, TestCloud } from '@test/fixtures/cloud'
import { speech } from '@test/fixtures/engines'
import { installYtdlp } from '@test/fixtures/installed-ytdlp'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { dropFiles, expectFocused, failOnPageErrors } from '../support/page-steps'
import { launchReady } from '../support/transcription-steps'

const MIB = 1024 * 1024
const TRANSCRIBED = { timeout: 240_000 }

/** A video whose header a player reads at once, however long the padding after it is. */
function makeVideo(path: string, bytes: number): void {
  // Cut to the 12 s that the picture lasts.
  const sound = ['-i', speech.people.path, '-t', '12']
  const picture = ['-f', 'lavfi', '-i', 'testsrc=s=320x180:r=5:d=12']
  // `+faststart` puts the index in front of the media data, where it is found without reading
  // through the padding.
  execFileSync('ffmpeg', ['-v', 'error', ...picture, ...sound, '-movflags', '+faststart', path])
  // An MP4 box starts with its length in four bytes and its type in four more, and readers skip
  // one of type `free`. The length includes these 8 bytes, so `bytes` must be at least 8 and fit
  // into 32 bits.
  const header = Buffer.from('\0\0\0\0free')
  header.writeUInt32BE(bytes)
  const { size } = statSync(path)
  writeFileSync(path, header, { flag: 'a' })
  // Growing a file this way fills it with zeros. `size` was taken before the header was added, so
  // the file ends exactly where the box does.
  truncateSync(path, size + bytes)
}

/**
 * Asks the cloud itself, not the page, so it also works while the page shows something else.
 */
async function waitForTranscript(cloud: TestCloud, account: TestAccount, name: string): Promise<WorkSession> {
  const find = async () =>
    (await cloud.call<SessionsReply>(account, 'GET', '/sessions')).body.sessions.find((each) => each.name === name)
  // Until the session exists the search gives undefined, which does not match, and the polling
  // goes on.
  await expect.poll(find, TRANSCRIBED).toMatchObject({ media_status: 'completed' })
  return (await find()) as WorkSession
}

/**
 * The text may stand anywhere in the row, so a row can be found by its status as well as by its
 * file name.
 */
const row = (page: Page, name: string) =>
  page.getByRole('list', { name: 'Files' }).getByRole('listitem').filter({ hasText: name })

test('a file whose upload is cancelled leaves nothing; one that vanishes meanwhile is chosen again, transcribed, and asks before it goes there once more', async () => {
  const path = join(temporaryFolder(), 'Interview.wav')
  copyFileSync(speech.people.path, path)
  // Much more than the connection holds by itself.
  truncateSync(path, 60 * MIB)
  const { page, cloud, account } = await launchSignedIn()
  const hangUpload = () => cloud.fail({ kind: 'hang', path: '/storage/', times: 1 })
  const listSessions = async () => (await cloud.call<SessionsReply>(account, 'GET', '/sessions')).body.sessions
  // Holding the storage request keeps the row in its uploading state until the test has cancelled
  // it.
  const releaseCancelled = hangUpload()
  await dropFiles(page, path)
  await expectFocused(page).toBe('Transcribe 1 file')
  await page.keyboard.press('Enter')
  await row(page, 'Interview.wav').getByText('Uploading audio').waitFor()
  // Cancelling sooner could hit a job that has not sent anything yet.
  await expect.poll(() => cloud.requestsTo('/storage/').length).toBeGreaterThan(0)
  // The session exists while the bytes are still under way, which gives its later absence a
  // meaning.
  expect(await listSessions()).toHaveLength(1)
  await row(page, 'Interview.wav').getByRole('button', { name: 'Cancel' }).click()
  await expect.poll(listSessions).toEqual([])
  // Released only once the session is gone, so the cancel cannot have waited for the held request.
  releaseCancelled()

  const release = hangUpload()
  // The cancelled upload is already in this count, so only a higher number proves that the retry
  // has sent something.
  const { length: cancelled } = cloud.requestsTo('/storage/')
  await row(page, 'Interview.wav').getByRole('button', { name: 'Retry' }).click()
  await row(page, 'Interview.wav').getByText('Uploading audio').waitFor()
  await expect.poll(() => cloud.requestsTo('/storage/').length).toBeGreaterThan(cancelled)
  // The file goes while its upload is held, and the application has to find that out when it
  // continues.
  rmSync(path)
  release()
  await page.getByText('This file was changed, moved or deleted.').waitFor(TRANSCRIBED)

  failOnPageErrors(page)
  // A shorter recording takes the place of the vanished file under the same path.
  await sliceWav(speech.people.path, 0, 18, path)
  await dropFiles(page, path)
  await expectFocused(page).toBe('Transcribe 1 file')
  // Choosing the same path again must reuse the failed row, not add a second.
  await expect.poll(() => row(page, 'Interview.wav').count()).toBe(1)
  await page.keyboard.press('Enter')
  await page.getByText('1 file is uploaded').waitFor()
  const { transcript_id } = await waitForTranscript(cloud, account, 'Interview')
  // Counted after the transcript is complete, so that any further storage request would come from
  // the question that follows.
  const { length: sent } = cloud.requestsTo('/storage/')

  await dropFiles(page, path)
  await expectFocused(page).toBe('Transcribe 1 file')
  await page.keyboard.press('Enter')
  await page.getByRole('alertdialog', { name: 'Upload this file again?' }).waitFor()
  await expectFocused(page).toBe('Open existing transcript')
  await page.keyboard.press('Escape')
  // Escape has only closed the question. The button in the row asks it again, with the focus on
  // the same harmless answer.
  await row(page, 'Already uploaded').getByRole('button', { name: 'Upload again' }).press('Enter')
  await expectFocused(page).toBe('Open existing transcript')
  expect(cloud.requestsTo('/storage/')).toHaveLength(sent)
  await page.keyboard.press('Enter')
  await expect.poll(() => page.url()).toContain(transcript_id ?? '?')
  await page.getByRole('heading', { level: 1, name: 'Interview' }).waitFor()

  // One that the cloud cannot transcribe is named, also after a reload. The first one ends the question above.
  await page.reload()
  await page.getByRole('heading', { level: 1, name: 'Interview' }).waitFor()
  // The name passes as sound, but the content is plain text, so the failure comes from the cloud
  // and not from the choice of files.
  const letter = join(temporaryFolder(), 'Letter.mp3')
  writeFileSync(letter, 'Dear Mara')
  // Status requests are held until after the reload, so the page cannot have learned of the
  // failure before it and has to ask again.
  const answer = cloud.fail({ kind: 'hang', path: '/status', times: 99 })
  await dropFiles(page, letter)
  await expectFocused(page).toBe('Transcribe 1 file')
  await page.keyboard.press('Enter')
  await page.getByText('1 file is uploaded').waitFor()
  await page.reload()
  answer()
  await page.getByText('Letter.mp3 was not transcribed').waitFor(TRANSCRIBED)
})

test('of a large video the words come first, another try sends only the picture, and the same file asks', async () => {
  const path = join(temporaryFolder(), 'Demo.mp4')
  makeVideo(path, 250 * MIB)
  const { app, page, cloud, account } = await launchReady({ models: { llm: null, embedding: null } })
  // The picture cannot even begin to upload, so a transcript that completes now rests on the sound
  // alone.
  const release = cloud.fail({ kind: 'hang', path: '/upload/original/start', times: 1 })
  // Two refusals cover the first attempt and the retry. The third attempt goes through.
  cloud.fail({ kind: 'status', status: 403, path: '/upload/original/complete', times: 2 })

  await dropFiles(page, path)
  await expectFocused(page).toBe('Transcribe 1 file')
  await page.getByRole('radio', { name: 'Cloud' }).click()
  await page.getByRole('button', { name: 'Transcribe 1 file' }).click()
  const { audio_media_id } = await waitForTranscript(cloud, account, 'Demo')
  // The temporary folder has to be empty already while the picture still waits.
  expect(readdirSync(join(app.userDataDir, 'temporary'))).toEqual([])
  release()

  const failure = page.getByText('The video did not finish uploading. Your transcript and audio are safe.')
  await failure.waitFor(TRANSCRIBED)
  await row(page, 'Demo.mp4').getByRole('button', { name: 'Retry' }).click()
  const refused = () => cloud.requestsTo('/upload/original/complete').map(({ status }) => status)
  // The second 403 shows that the retry really sent the picture to its end, not that the old
  // failure was still on the page.
  await expect.poll(refused, TRANSCRIBED).toEqual([403, 403])
  await failure.waitFor()

  // The failure has to outlast a reload, after which dropping the same file serves as the third
  // attempt.
  await page.reload()
  await failure.waitFor()
  await dropFiles(page, path)
  await expectFocused(page).toBe('Transcribe 1 file')
  await page.keyboard.press('Enter')
  await page.getByText('1 file is uploaded').waitFor(TRANSCRIBED)
  const { body } = await cloud.call<Media>(account, 'GET', `/media/${audio_media_id}`)
  // The picture has joined the media record that was made for the sound in the first attempt.
  expect(body.originalVideoUrl).toContain('.mp4')
  // Keeps the last two parts of each path. One that ends in `/upload/original/start` becomes
  // `original/start` and is not mistaken for the `upload/start` of the sound.
  const posts = cloud.requests
    .filter(({ method }) => method === 'POST')
    .map(({ path }) => path.split('/').slice(-2).join('/'))
  const once = ['upload/start', 'protected/transcribe']
  // The filter keeps order and duplicates, so equality means that over three attempts the sound
  // was started once and transcribed once.
  expect(posts.filter((path) => once.includes(path))).toEqual(once)

  const { length: sent } = cloud.requestsTo('/storage/')
  await dropFiles(page, path)
  await expectFocused(page).toBe('Transcribe 1 file')
  await page.keyboard.press('Enter')
  await page.getByRole('alertdialog', { name: 'Upload this file again?' }).waitFor(TRANSCRIBED)
  await page.keyboard.press('Escape')
  expect(cloud.requestsTo('/storage/')).toHaveLength(sent)
  // After the question is dismissed, the same row can still be transcribed on this computer.
  await page.getByRole('radio', { name: 'This computer' }).click()
  await page.getByRole('button', { name: 'Transcribe 1 file' }).click()
  await page.getByRole('button', { name: 'Open transcript' }).waitFor(TRANSCRIBED)
  expect(readdirSync(join(app.userDataDir, 'temporary'))).toEqual([])
})

/** Stands in for yt-dlp, which would need the network. */
const DOWNLOADER = `
for word; do case "$word" in dl-* | link-*) name=$(echo "$word" | sed 's/%.*/Why bridges hum/') ;; esac; done
echo "[download] Destination: $name.webm"
echo "[download]  50.0% of 1.00MiB at 1.00MiB/s ETA 00:01"
exec ffmpeg -v error -i '${speech.people.path}' -t 18 "$name.mp3"`

/**
 * Put in front of the downloader, this ends it with an error for any argument that contains
 * `youtube`. Other links fall through to the download.
 */
const REFUSED = `case "$*" in *youtube*) echo "ERROR: HTTP Error 403" >&2; exit 1 ;; esac`

test('a link is downloaded here, or by the cloud where this computer cannot; a late cancel leaves nothing of it', async () => {
  const programs = temporaryFolder()
  // This copy has no refusal in it, so the link that fails on this computer works in the cloud.
  // The mode makes it executable.
  writeFileSync(join(programs, 'yt-dlp'), `#!/bin/sh\n${DOWNLOADER}\n`, { mode: 0o755 })
  // The cloud service of a test runs in this process.
  vi.stubEnv('PATH', `${programs}:${process.env.PATH}`)
  // The changed `PATH` belongs to the whole process and would otherwise reach later tests.
  onTestFinished(() => void vi.unstubAllEnvs())
  const { app, page, cloud, account } = await launchSignedIn({
    prepare: ({ userDataDir }) => installYtdlp(userDataDir, `${REFUSED}${DOWNLOADER}`),
  })
  // The service refuses to complete what was cancelled, and to resume what has arrived whole during the reload.
  failOnPageErrors(page, /\/upload\/(complete|resume)$/)
  const main = page.getByRole('main')
  const openLink = async (link: string) => {
    await page.locator('[data-new-menu-trigger]').click()
    await page.getByRole('menuitem', { name: 'Paste a link' }).click()
    await main.getByRole('textbox').fill(link)
    await page.keyboard.press('Enter')
  }
  const listTemporary = () => readdirSync(join(app.userDataDir, 'temporary'))

  await openLink('https://youtube.com.example/bridges')
  await page.getByRole('button', { name: 'Import in the cloud' }).click(TRANSCRIBED)
  await page.getByRole('dialog').waitFor({ state: 'detached', ...TRANSCRIBED })
  const { id } = await waitForTranscript(cloud, account, 'Why bridges hum')
  // No upload was started from here, so the cloud has fetched the media itself.
  expect(cloud.requestsTo('/upload/start')).toEqual([])

  // This holds the step after the upload, which makes the cancel a late one: the sound has already
  // arrived.
  const transcribe = cloud.fail({ kind: 'hang', method: 'POST', path: '/transcribe', times: 1 })
  await openLink('https://talks.example/bridges')
  await main.getByText('Starting transcription').waitFor(TRANSCRIBED)
  await main.getByRole('button', { name: 'Cancel' }).click()
  const listSessions = async () =>
    (await cloud.call<SessionsReply>(account, 'GET', '/sessions')).body.sessions.map(({ id }) => id)
  // Only the session of the first link may remain.
  await expect.poll(listSessions).toEqual([id])
  transcribe()
  await expect.poll(listTemporary).toEqual([])
  expect(cloud.requestsTo('/upload/start')).toHaveLength(1)

  const store = cloud.fail({ kind: 'hang', path: '/storage/', times: 1 })
  const { length: stored } = cloud.requestsTo('/storage/')
  await openLink('https://talks.example/tunnels')
  await main.getByText('Uploading to Quorvel').waitFor(TRANSCRIBED)
  // A reload before the page knows the upload's id would begin another.
  await expect.poll(() => cloud.requestsTo('/storage/').length).toBeGreaterThan(stored)
  // The page leaves the upload view before it reloads, so the upload has to carry on without that
  // view and be found again on return.
  await page.evaluate(() => location.assign('#/transcripts'))
  await page.reload()
  await page.getByRole('heading', { level: 1, name: 'All recordings' }).waitFor()
  store()
  // The downloader gives each link the same title, so the imported recording and this one make
  // two.
  await expect.poll(() => main.getByText('Why bridges hum').count(), TRANSCRIBED).toBe(2)
  await page.evaluate(() => location.assign('#/upload'))
  await main.getByText('Uploaded', { exact: true }).waitFor(TRANSCRIBED)
  // One start belongs to the cancelled link and one to this. A third would mean that the reload
  // began the upload anew.
  expect(cloud.requestsTo('/upload/start')).toHaveLength(2)
  await expect.poll(listTemporary).toEqual([])
})
