/** Questions to the cloud and to this computer, with the real service, index and language model. */

import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { grantAiConsent } from '@test/fixtures/ai-consent'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { MODEL_ANSWER, testModels } from '@test/fixtures/engines'
import { addLocalRecording, meetingSegments } from '@test/fixtures/local-recording'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { signIn, signOut } from '../support/account-steps'
import { launchApp, launchSignedIn } from '../support/launch-app'
import { launchReady } from '../support/transcription-steps'

const SLOWLY = { timeout: 180_000 }
const SEND = '/messages/stream'

async function open(page: Page, path: string): Promise<void> {
  // Changing the hash moves within the loaded application; the page is not loaded anew.
  await page.evaluate((path) => {
    location.hash = path
  }, path)
}

async function ask(page: Page, question: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Your question' }).fill(question)
  await page.keyboard.press('Enter')
}

test('once cloud AI is blocked, an open chat sends no further question', async () => {
  const { page, cloud } = await launchSignedIn({
    prepare({ cloud, account, userDataDir }) {
      seedTranscripts(cloud, account, 3)
      const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      // Consent is written straight into the database, so that the first question goes out without
      // being asked about it.
      grantAiConsent(db, account.id)
      db.close()
    },
  })
  await open(page, '/ask')
  await ask(page, 'What did we promise Ewa?')
  await page.getByText('Written in the cloud').waitFor(SLOWLY)
  // Kept to return to the very same chat after the visit to the settings.
  const chat = new URL(page.url()).hash

  await open(page, '/settings?section=privacy')
  await page.getByRole('button', { name: 'Block', exact: true }).click()
  await page.locator('[data-ai-sharing=denied]').waitFor()
  await open(page, chat)
  await ask(page, 'And when?')
  // The question about consent comes up again in the open chat, and it is declined a second time
  // there.
  await page.locator('[data-ai-consent] [data-decision=denied]').click()
  await page.getByText('Cloud AI is off. Turn it on, or ask on this computer.').waitFor()
  // The exact list shows that 'And when?' did not reach the service at all, not merely that no
  // answer was displayed.
  expect(cloud.requestsTo(SEND).map(({ body }) => body)).toEqual([{ content: 'What did we promise Ewa?' }])
})

test('this computer answers without a network while it writes a summary, and keeps answer and hints for each person', async () => {
  const { app, page, cloud, account, computer } = await launchReady({
    models: { llm: testModels.slow, speech: null, embedding: null },
    prepare({ account, userDataDir }) {
      const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      // A long meeting together with the slow model gives the summary time to be still in progress
      // when the question is asked.
      const budget = { clientStagingId: 'budget', title: 'Budget', segments: meetingSegments(60) }
      // The other segments come from a shared helper. This sentence gives the question something
      // to find, and it is in 'Zoo', not in the recording being summarised.
      const said = { start: 75, end: 80, speaker: 'A', text: 'The okapi moves to the harbour on Friday.' }
      const zoo = { clientStagingId: 'zoo', title: 'Zoo', segments: [...meetingSegments(3), said] }
      for (const recording of [budget, zoo]) {
        addLocalRecording(db, userDataDir, account.id, recording, { sync_scope: 'local' })
      }
      db.close()
    },
  })
  const other = await cloud.createAccount({ name: 'Jonas Weber' })
  await open(page, '/ask?on=computer')
  await page.getByText('Searches 2 recordings on this computer.').waitFor()
  await page.getByRole('button', { name: 'Got it' }).click()
  // From here on everything must work without the service, until it is started again for the
  // change of person.
  await cloud.stop()

  // What the page shows as its answer while the summary is written.
  const shown = await page.evaluateHandle(() => {
    const texts = new Map<string, Set<string>>()
    desktopAPI.offline.transcribe.onLlmChunk(({ jobId }) => {
      const answer = document.querySelector('#page [aria-busy=true]')?.textContent ?? ''
      texts.set(jobId, (texts.get(jobId) ?? new Set()).add(answer))
    })
    return texts
  })
  await page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        // Listens before the summary is started, so that its first progress event cannot slip by.
        // Only then does the test ask its question.
        desktopAPI.offline.transcribe.onLlmQueueEvent(({ type }) => type === 'generation-progress' && resolve())
        void desktopAPI.offline.hub.rerunAutoEnrich('budget' as never)
      }),
  )
  await ask(page, 'When does the okapi move?')
  const source = page.getByRole('link', { name: /Zoo/ })
  await source.waitFor(SLOWLY)
  expect(await source.getAttribute('href')).toContain('/transcript/local/zoo?t=')
  // A Map keeps the order of insertion, and the summary was the first job to write, so the first
  // entry is its own.
  const [ofSummary] = await shown.evaluate((texts) => [...texts.values()].map((each) => [...each]))
  // Pieces of the summary arrive on the same channel as pieces of an answer. The page must not
  // show them as the reply to the question.
  expect(ofSummary?.join()).not.toContain(MODEL_ANSWER.slice(0, 20))

  await app.quit()
  // Same computer, new process: the chat in the list can come only from what was stored.
  const { page: restarted } = await launchApp(computer)
  await open(restarted, '/ask')
  await restarted.getByRole('link', { name: /When does the okapi move/ }).click()
  await restarted.getByText('Searched 2 recordings on this computer.').waitFor()

  // Signing out and in as somebody else needs the service again.
  await cloud.start()
  await signOut(restarted)
  await signIn(restarted, other)
  await open(restarted, '/ask?on=computer')
  // The recordings, the chats and the dismissed hint all belong to the first person. The second
  // one starts with none of them, and the same question finds nothing.
  await restarted.getByText('There are no recordings on this computer yet.').waitFor()
  await restarted.getByText('Your chats will be listed here.').waitFor()
  await restarted.getByRole('button', { name: 'Got it' }).waitFor()
  await ask(restarted, 'When does the okapi move?')
  await restarted.getByText('Nothing in the recordings on this computer says anything about that.').waitFor()

  await signOut(restarted)
  await signIn(restarted, account)
  await open(restarted, '/ask?on=computer')
  await restarted.getByText('Searches 2 recordings on this computer.').waitFor()
  await restarted.getByRole('link', { name: /When does the okapi move/ }).waitFor()
  // `count` looks once and does not wait. It is meaningful here because the chat list has already
  // appeared, so the page has been drawn.
  expect(await restarted.getByRole('button', { name: 'Got it' }).count()).toBe(0)
})
