/** A meeting is killed while it records, and brought back by the banner. */
import { execFileSync } from 'node:child_process'
import { existsSync, readdirSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { writeSetting } from '@main/database/settings'
import { selectValue } from '@main/database/statements'
import { listAllForUser } from '@main/database/sync/pending-sync'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import type { TranscriptReply, TranscriptsPage } from '@shared/cloud/transcripts'
import { asUserId } from '@shared/ids'
import { sentence } from '@test/fixtures/sentence'
import { startSoundServer } from '@test/fixtures/sound-server'
import { waitUntil } from '@test/fixtures/wait-until'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchApp } from '../support/launch-app'
import {
  expectCapturing,
  heardWords,
  openReaderTab,
  openRecoverPage,
  openStartScreen,
  ownNotes,
  readNotes,
  startButton,
  startMeeting,
  typeNote,
} from '../support/meeting-steps'
import { launchReady, watchJobs } from '../support/transcription-steps'

const SLOW = { timeout: 120_000 }

const TITLE = 'Zebra review'
const NEXT_TITLE = 'Harbour walk'
const LINES = ['Order the larch', 'Ask the carpenter']
const LEADER = /when the leader arrives/i
/** Typed into the live transcript. */
const CORRECTION = 'Zanzibar'
/**
 * Converts between file size and seconds: 320,000 bytes after the header are 10 seconds of sound.
 */
const BYTES_PER_SECOND = 32_000

const banner = (page: Page) => page.getByRole('region', { name: /recordings? to recover/ })

/** A picture of one pixel, followed by enough for 20 MB. */
async function pasteLargePicture(page: Page): Promise<void> {
  // The function runs in the page and cannot reach the test's variables, so it builds the picture
  // there.
  await page.locator('.tiptap').evaluate((editor) => {
    const pixel = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
    const bytes = Uint8Array.from(atob(pixel), (letter) => letter.charCodeAt(0))
    const clipboardData = new DataTransfer()
    // The zeros come after a complete picture, so it still decodes to a width of one pixel.
    // expectWholeMeeting looks for that width after the recovery.
    clipboardData.items.add(new File([bytes, new Uint8Array(20_000_000)], 'board.png', { type: 'image/png' }))
    editor.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  })
}

/** Returns the restarted application with its banner open. */
async function crashDuringMeeting(engine: 'local' | 'cloud') {
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  const { app, page, ...launched } = await launchReady({ env: sound.env, models: { llm: null } })
  writeSetting(launched.db, 'offline_default_sync_level', 'local')
  writeSetting(launched.db, 'local_live_preview', 'on')
  await startMeeting(page, { engine })
  await page.getByLabel('Meeting title').fill(TITLE)
  await page.locator('.tiptap').click()
  await page.keyboard.type(LINES.join('\n'))
  await sound.microphone.play(sentence('leader'))
  // Before the sentence, the noise may already have been taken for a word.
  const turn = page.locator('[data-turn-index]').filter({ hasText: /conference|begin|leader|arrives/i })
  // The click also does the waiting: it has up to two minutes for the first matching turn to
  // appear.
  await turn.first().click({ button: 'right', ...SLOW })
  await page.getByRole('menuitem', { name: "Edit this one turn's speaker" }).click()
  await page.getByLabel('This turn only').fill('Robin')
  await page.keyboard.press('Enter')
  await turn.first().press('F2')
  // Moves the caret behind the recognised words, so the correction is added to them and replaces
  // nothing.
  await page.getByLabel('Correct the text').press('End')
  await page.keyboard.type(` ${CORRECTION}`)
  await page.keyboard.press('Enter')

  // The ids are read while the recording runs, since the session id is part of the sound file's
  // name and the meeting id is the key to the stored notes.
  const { meetingSessionId = '', sessionId = '' } = await page.evaluate(() => desktopAPI.recording.getState())
  // Joins what is stored of the meeting into one text with the title on its first line, so that a
  // single pattern can check it. It runs in the page and gets the id as its argument.
  const readBackups = async (id: string) => {
    const { meeting, notes, transcript } = desktopAPI
    const title = (await meeting.getRecoverContext(id))?.title
    return [title, (await notes.load(id))?.raw_content, await transcript.loadTurns(id)].join('\n')
  }
  // The title has to come first and the note lines after it in their order. The lookahead checks
  // for the correction without moving on, so the correction and the name may follow in either
  // order.
  const stored = new RegExp(`^${TITLE}\\n${LINES.join('[^]*')}(?=[^]*${CORRECTION})[^]*Robin`)
  // The kill must wait for this. Whatever had not reached the database by then would be missing
  // afterwards for a reason the test is not about.
  await expect.poll(() => page.evaluate(readBackups, meetingSessionId), SLOW).toMatch(stored)
  const folder = join(app.userDataDir, 'recordings')
  const wav = join(folder, `active-${sessionId}.wav`)
  // Measured while the recording goes on, so it is a lower bound for the length of the recovered
  // sound.
  const recordedSec = (statSync(wav).size - WAV_HEADER_BYTES) / BYTES_PER_SECOND
  await pasteLargePicture(page)
  // The picture is waited for separately because the pattern above was met before it was pasted.
  const isPictureStored = () => selectValue(launched.db, 'SELECT 1 FROM meeting_note_pictures') === 1
  await waitUntil('the picture on the disk', isPictureStored, SLOW.timeout)
  await app.kill()

  // Starting on the same computer gives the new application the files and database that the killed
  // one left behind.
  const { app: nextApp, page: next } = await launchApp(launched.computer)
  await openRecoverPage(next, { count: 1 })
  await banner(next).getByText(TITLE).waitFor()
  // The database, the cloud and the account of the first launch are handed on, next to the new
  // application and page.
  return { ...launched, app: nextApp, page: next, folder, wav, recordedSec }
}

/**
 * Checks a recovered meeting in the window and on the disk. The defaults fit crashDuringMeeting; a
 * test that makes no correction or pastes no picture passes its own values.
 */
async function expectWholeMeeting(
  page: Page,
  folder: string,
  {
    inTranscript = ['Robin', CORRECTION],
    hasPicture = true,
  }: { inTranscript?: (string | RegExp)[]; hasPicture?: boolean } = {},
): Promise<void> {
  // The folder is read once, without polling, so the banner has to be gone first. Until then the
  // backups may still be in use.
  await banner(page).waitFor({ state: 'detached', ...SLOW })
  expect(readdirSync(folder)).toEqual([])
  await page.getByRole('button', { name: /to recover/ }).waitFor({ state: 'detached' })
  await page.locator('[data-nav=meetings]').click()
  await page.locator('[data-recording-list]').getByText(TITLE).click()
  for (const line of LINES) await readNotes(page, TITLE, line)
  const widths = () =>
    page.locator('[role=tabpanel] img').evaluateAll((all) => all.map((img) => (img as HTMLImageElement).naturalWidth))
  // An image that has not loaded yet reports a width of 0, hence the poll. The list of one also
  // rules out a second copy of the picture.
  if (hasPicture) await expect.poll(widths).toEqual([1])
  await openReaderTab(page, 'transcript')
  for (const text of inTranscript) await page.getByRole('tabpanel').getByText(text).first().waitFor(SLOW)
}

test('a meeting on this computer comes back with title, name, notes and sound, and nothing of it is sent', async () => {
  const { page, db, cloud, account, folder, wav, recordedSec } = await crashDuringMeeting('local')
  // Watching begins before the click, so the start of the job cannot be missed.
  const jobs = await watchJobs(page)
  await banner(page).getByRole('button', { name: 'Recover' }).click()
  await jobs.waitFor('the start of the job', ({ type }) => type === 'started')
  // The file is looked at first and the events afterwards. If it is gone because the job has
  // finished, the completed event is in the list read later. In the opposite order, a job ending
  // between the two reads would fail the test.
  const wasKept = existsSync(wav)
  expect(wasKept || (await jobs.events()).some(({ type }) => type === 'completed')).toBe(true)
  await expectWholeMeeting(page, folder)

  const [recording, ...others] = listAllForUser(db, asUserId(account.id))
  // The empty rest shows that the recovery made one recording and no duplicate.
  expect([recording?.sync_scope, others]).toEqual(['local', []])
  expect(recording?.duration_seconds).toBeGreaterThan(recordedSec - 1)
  // One second of tolerance is left for the end of the sound. With 10 seconds measured before the
  // kill, the file must be larger than 9 * 32,000 = 288,000 bytes.
  expect(statSync(recording?.staging_audio_path ?? '').size).toBeGreaterThan((recordedSec - 1) * BYTES_PER_SECOND)
  expect(
    cloud.requests.filter(({ path }) =>
      /meetings\/(fin|enh)|streaming\/session|upload|storage|local-record/.test(path),
    ),
  ).toEqual([])
  // The paths were checked above; this searches what the remaining requests carried for words from
  // the title, the notes, the speaker's name and the speech.
  expect(JSON.stringify(cloud.requests.map(({ query, body }) => [query, body]))).not.toMatch(/Zebra|larch|Robin|leader/)
})

test('a cloud meeting comes back as one recording in the cloud, and notes typed before a meeting ran are kept for the next', async () => {
  const { app, page, db, cloud, account, computer, folder } = await crashDuringMeeting('cloud')
  await banner(page).getByRole('button', { name: 'Recover' }).click()
  await expectWholeMeeting(page, folder)
  // One request to finalize means the meeting was not sent twice, and the empty list means no
  // recording is left waiting on this computer.
  expect([cloud.requestsTo('finalizeMeetingNotes').length, listAllForUser(db, asUserId(account.id))]).toEqual([1, []])

  // What is typed while a meeting still connects goes on in the next one.
  const readTitles = () => desktopAPI.meetingSessions.list().then((all) => all.map(({ title }) => title))
  // Kept for comparison: the meeting that never gets to run must not be in the list after the
  // restart.
  const before = await page.evaluate(readTitles)
  // The request for a streaming session gets no answer, which holds the meeting at connecting
  // while the title and notes are typed.
  const answerAgain = cloud.fail({ kind: 'hang', path: '/streaming/session' })
  await openStartScreen(page)
  await startButton(page).click()
  await page.getByLabel('Meeting title').fill(NEXT_TITLE)
  await typeNote(page, LINES.join('\n'))
  // Title and notes are read under the id of the meeting that is still connecting, which shows
  // that they are stored before any recording runs.
  const readStored = async () => {
    const { meetingSessionId = '' } = await desktopAPI.recording.getState()
    const title = (await desktopAPI.meeting.getRecoverContext(meetingSessionId))?.title
    return `${title} ${(await desktopAPI.notes.load(meetingSessionId))?.raw_content}`
  }
  await expect.poll(() => page.evaluate(readStored), SLOW).toMatch(new RegExp(`^${NEXT_TITLE} ${LINES.join('[^]*')}`))
  await app.kill()
  // Released after the kill, so the application that was killed cannot receive the answer and
  // begin to record.
  answerAgain()

  const { page: next } = await launchApp(computer)
  await openStartScreen(next)
  await next.getByText('The notes you typed are kept for the next start.').waitFor()
  expect(await next.getByLabel('Title').inputValue()).toBe(NEXT_TITLE)
  expect(await next.evaluate(readTitles)).toEqual(before)
  await startButton(next).click()
  await expectCapturing(next)
  for (const line of LINES) await ownNotes(next).getByText(line).waitFor()
  // The list has the newest meeting first. One new entry with the typed title means the notes went
  // into this meeting and did not bring back the abandoned one as well.
  expect(await next.evaluate(readTitles)).toEqual([NEXT_TITLE, ...before])
})

test('a recording of which the browser alone has the sound, and one of unknown origin, reach the cloud when asked for', async () => {
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  const { app, page, cloud, account, computer } = await launchReady({ env: sound.env, models: { llm: null } })
  await startMeeting(page, { engine: 'cloud', title: TITLE })
  await typeNote(page, LINES.join('\n'))
  await sound.microphone.play(sentence('leader'))
  await heardWords(page).first().waitFor(SLOW)
  // A regular quit this time, and it is awaited, so the application is no longer writing when its
  // files are removed.
  await app.quit()
  const folder = join(app.userDataDir, 'recordings')
  for (const name of readdirSync(folder)) if (name.endsWith('.wav')) rmSync(join(folder, name))
  // The name has the form of a recording's backup, but no meeting was started under that session,
  // which is what makes its origin unknown. The -bitexact option keeps ffmpeg from writing a tag
  // of its own into the header.
  const toBackup = ['-ar', '16000', '-ac', '1', '-bitexact', join(folder, 'active-found.wav')]
  execFileSync('ffmpeg', ['-v', 'error', '-i', sentence('folder'), ...toBackup])

  const { page: next } = await launchApp(computer)
  await openRecoverPage(next, { count: 2 })
  const recover = async (title: string) => {
    // The exact match keeps a row with a longer name that contains the same word from being taken.
    const row = next.getByRole('listitem', { name: title, exact: true })
    await row.getByRole('button', { name: 'Recover' }).click()
    return row
  }
  await recover(TITLE)
  const found = await recover('Recording')
  await found.getByText('Where should it be transcribed?').waitFor()
  // Checked between the question and its answer: until a place is chosen, no request may mention
  // this recording.
  expect(JSON.stringify(cloud.requests)).not.toContain('Recovered recording')
  await found.getByRole('button', { name: 'Cloud' }).click()
  // No name or correction was entered and no picture pasted here, so the spoken words are what the
  // transcript is checked for.
  await expectWholeMeeting(next, folder, { inTranscript: [LEADER], hasPicture: false })

  const readTexts = async () => {
    const { transcripts } = (await cloud.call<TranscriptsPage>(account, 'GET', '/transcripts')).body
    // The list supplies the ids; the full text comes from a request for each transcript.
    const details = transcripts.map(({ id }) => cloud.call<TranscriptReply>(account, 'GET', `/transcripts/${id}`))
    // The two recordings can finish in either order, so the texts are sorted before they are
    // compared with a fixed list.
    return (await Promise.all(details)).map(({ body }) => body.transcript.fullText).sort()
  }
  await expect.poll(readTexts, SLOW).toEqual([expect.stringMatching(LEADER), expect.stringMatching(/which folder/i)])
})
