/** A finished recording is done again from its page: on this computer, and in the cloud. */
import { copyFileSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { sliceWav } from '@node/speech/wav-file'
import type { FinalizedMeeting, MeetingSavedReply } from '@shared/cloud/meetings'
import { speech, testModels } from '@test/fixtures/engines'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { failOnPageErrors } from '../support/page-steps'
import { launchReady } from '../support/transcription-steps'

/**
 * Gives a recording with real sound a transcript that is plainly wrong, so that a new
 * transcription can be recognised by the wrong sentence going away. The first test does this on
 * this computer and then takes the result back; the second does it for a meeting in the cloud
 * while its page stays open. Both first wait for the wrong sentence to be shown, because its
 * absence would otherwise prove nothing.
 */
const MISHEARD = 'Something else entirely.'

/**
 * A locator is looked up again at every use, so one helper serves for waiting until the line
 * appears, until it is gone, and for counting it.
 */
const misheard = (page: Page) => page.locator('[data-reader-text-line]', { hasText: MISHEARD })

async function choose(page: Page, submenu: string, id: string) {
  // Starts from a closed menu: the first click opens it, the second its submenu, the third picks
  // the entry.
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.locator(`[data-menu-item=${submenu}]`).click()
  await page.locator(`[data-menu-item=${id}]`).click()
}

test('a misheard recording is transcribed again on this computer, and the earlier words come back', async () => {
  const { page } = await launchReady({
    models: { speech: testModels.whisperNotes, embedding: testModels.embeddingNotes, llm: null },
    prepare: ({ userDataDir, account }) => {
      const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      const { duration } = speech.meeting.truth
      // One segment covers the whole duration, so the wrong sentence is the entire transcript.
      const segments = [{ start: 0, end: duration, speaker: 'Speaker A', text: MISHEARD }]
      const talk = { clientStagingId: 'talk', title: 'Budget', durationSeconds: duration, segments }
      // The real talk is put where the recording expects its sound, which gives the second
      // transcription something to hear.
      copyFileSync(
        speech.meeting.path,
        addLocalRecording(db, userDataDir, account.id, talk, { sync_scope: 'local' }).audioPath,
      )
      db.close()
    },
  })
  // Set up before the first step, so the whole walk through the page is covered.
  failOnPageErrors(page)
  await page.locator('[data-nav=all]').click()
  await page.locator('[data-recording-list]').getByRole('link', { name: 'Budget' }).click()
  await misheard(page).waitFor()
  await choose(page, 'redo', 'redo-transcript')
  await page.getByRole('button', { name: 'Start' }).click()
  // This message confirms the start, and the next one the end. The long wait belongs to the end,
  // where the speech model has done its work.
  await page.getByText('Transcribing again. You can read on meanwhile.').waitFor()
  await page.getByText('The new transcript is here').waitFor({ timeout: 120_000 })
  // The pattern is case-sensitive, so the title "Budget" does not satisfy it and a word of the new
  // transcript must.
  await page
    .getByText(/budget/)
    .first()
    .waitFor()
  // count does not wait, so it is asked after the new words have been seen.
  expect(await misheard(page).count()).toBe(0)

  await choose(page, 'redo', 'redo-undo')
  await misheard(page).waitFor()
})

test('a live recording of the cloud gets a better transcript while it is open', async () => {
  const [duration, sound] = [18, join(temporaryFolder(), 'call.wav')]
  // Cuts the sound to its first 18 seconds, which keeps the work short. It has to be done before
  // the launch, because prepare reads the file.
  await sliceWav(speech.people.path, 0, duration, sound)
  const { page, cloud, account } = await launchSignedIn({
    prepare: async ({ cloud, account }) => {
      // The one segment ends at 18 * 1000 = 18000, as meetings count in milliseconds while
      // sliceWav was given 18.
      const meeting: FinalizedMeeting = {
        meetingSessionId: 'ms-1',
        title: 'Telephone',
        attendees: [],
        notes: '- Call back',
        segments: [{ start: 0, end: duration * 1000, text: MISHEARD, speaker: '0:A' }],
        speakerMap: { '0:A': 'Anna' },
        sources: {},
        templateId: null,
        projectId: null,
      }
      const form = new FormData()
      form.append('meeting', JSON.stringify(meeting))
      form.append('audio', new Blob([readFileSync(sound)], { type: 'audio/wav' }), 'a.wav')
      const headers = { Authorization: `Bearer ${cloud.signIn(account).access_token}` }
      const reply = await fetch(`${cloud.url}/api/v1/protected/meetings/finalizeMeetingNotes`, {
        method: 'POST',
        headers,
        body: form,
      })
      // A refused meeting fails here, and not later as a recording that is missing from the list.
      expect(((await reply.json()) as MeetingSavedReply).success).toBe(true)
    },
  })
  // The poll lasts until the meeting is completed. An array must also match in length, so exactly
  // one transcript may be there.
  await expect
    .poll(async () => (await cloud.call<{ transcripts: unknown[] }>(account, 'GET', '/transcripts')).body.transcripts)
    .toMatchObject([{ status: 'completed' }])
  await page.locator('[data-nav=all]').click()
  await page.locator('[data-recording-list]').getByRole('link', { name: 'Telephone' }).click()
  await page.getByRole('tab', { name: 'Transcript' }).click()
  await misheard(page).waitFor()
  await choose(page, 'transcript', 'improve-accuracy')
  await page.getByText('This takes about 1 min.').waitFor()
  await page.getByRole('button', { name: 'Start' }).click()
  // Closing the dialog leaves the work running, and the transcript behind it can be watched. More
  // than one button may answer to "Close", hence the last.
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).last().click()
  // There is no reload between the start and this wait, so the open page has to replace the
  // sentence by itself.
  await misheard(page).waitFor({ state: 'detached', timeout: 150_000 })
  // The name came with the posted meeting, so this shows that it outlives the change of
  // transcript.
  await page.getByText('Anna').first().waitFor()

  await page.getByRole('tab', { name: 'Notes' }).click()
  await page.getByRole('button', { name: 'Fill in from the meeting' }).waitFor()
})
