/** A recording that is kept on this computer, and a private one of the cloud, are used all over while the network is watched. */
import { copyFileSync, truncateSync } from 'node:fs'
import { join } from 'node:path'
import { saveLocalEnrichment } from '@main/database/local/enrichment'
import { asStagingId } from '@shared/ids'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { speech, writeLanguageModel } from '@test/fixtures/engines'
import { addLocalRecording, meetingSegments } from '@test/fixtures/local-recording'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { RunningApp } from '../support/running-app'
import { launchReady } from '../support/transcription-steps'

/**
 * Uses a local recording and a private cloud recording in many ways and then searches the traffic
 * for words from them. The traffic is gathered in two places: the page's requests to addresses
 * outside the application, and the requests that the test cloud received. The local recording is
 * renamed, given a speaker's name, ticked off, annotated, exported and asked about; the private
 * one is asked about. Both lists are judged at the end, after the last step that could have sent
 * something.
 */
const ID = asStagingId(`oc1-${'5e'.repeat(16)}`)
/** The id, and a word each of what is said, named, typed and asked here. */
const SECRETS = /oc1-|zeppelin|airship|ottoline|gondola|propeller|we will send/i
/**
 * Holds one of the words in SECRETS, so a question that went out would be found as well.
 */
const QUESTION = 'Who pays for the propeller?'
/** A picture with such an address would carry the words away. */
const ANSWER = 'Robin pays for the zeppelin ![](https://pictures.invalid/?zeppelin).'

test('nothing of a recording that is kept here leaves this computer, whatever is done with it', async () => {
  // Set inside prepare, where the recording is seeded, and used for its address and for the last
  // check.
  let privateId = ''
  const llm = writeLanguageModel(ANSWER, join(temporaryFolder(), 'answer.gguf'))
  const { app, page, cloud, account, db } = await launchReady({
    models: { speech: null, embedding: null, llm },
    prepare({ cloud, account }) {
      const segments = [{ start: 0, end: 4000, speaker: 'A', text: 'The zeppelin needs a propeller.' }]
      privateId = seedTranscripts(cloud, account, [{ syncScope: 'private', segments }])[0]?.id ?? ''
    },
  })
  const talk = { clientStagingId: ID, title: 'Zeppelin', durationSeconds: 240, segments: meetingSegments(12) }
  // Added through the open database after the launch, and then reached by its address instead of
  // through the list.
  const { audioPath } = addLocalRecording(db, app.userDataDir, account.id, talk, { sync_scope: 'local' })
  // Real sound has to lie here first, so that shortening the file later is what spoils it.
  copyFileSync(speech.people.path, audioPath)
  const item = { action: 'Buy a propeller', owner: 'Robin', due: '' }
  // The summary is the same text as the model's answer, so its picture address is put before the
  // page in two places.
  saveLocalEnrichment(db, { stagingId: ID, summaryMarkdown: ANSWER, parsedActionItems: [item] })
  const asked: string[] = []
  // Listens before the first address is opened, so the requests of the steps below are caught.
  // Address and body are kept as one string for the search; requests to the application's own
  // address are left out, since they do not leave it.
  page.on('request', (request) => {
    if (!request.url().startsWith('http://app.localhost')) asked.push(`${request.url()} ${request.postData()}`)
  })

  await openAddress(page, `/transcripts/${ID}`)
  await page.getByRole('heading', { level: 1, name: 'Zeppelin' }).hover()
  await page.getByRole('button', { name: 'Rename' }).click()
  await page.getByRole('textbox', { name: 'Name of the recording' }).fill('Airship')
  await page.keyboard.press('Enter')
  // The new heading shows that the renaming went through before the speakers are touched.
  await page.getByRole('heading', { level: 1, name: 'Airship' }).waitFor()

  const speakers = page.getByRole('region', { name: 'Who spoke' })
  await speakers.getByPlaceholder('Name this speaker').first().fill('Ottoline')
  await page.keyboard.press('Enter')
  await speakers.getByText('Ottoline').waitFor()

  await page.getByRole('tab', { name: 'Action items' }).click()
  await page.getByRole('tabpanel').getByRole('checkbox').click()
  await page.getByRole('tab', { name: 'Notes' }).click()
  await page.getByRole('tabpanel').getByRole('textbox').click()
  await page.keyboard.type('Paint the gondola')

  // One format after the other, because each export opens a picker that has to close before the
  // next begins.
  for (const format of ['PDF', 'Word', 'Text', 'Markdown', 'SRT']) await exportAs(app, page, format)

  await openAddress(page, `/transcript/local/${ID}`, { askQuestion: QUESTION })
  await expectOneAnswer(page)
  // Twenty bytes are less than the 44 of a plain WAV header, so there is nothing left to play. The
  // chat must still show its answer after the reload.
  truncateSync(audioPath, 20)
  await page.reload()
  await page.getByText('The sound could not be played.').waitFor()
  await page.getByRole('tab', { name: 'Chat' }).click()
  await expectOneAnswer(page)

  await openAddress(page, `/transcripts/${privateId}`, { askQuestion: QUESTION })
  await expectOneAnswer(page)
  // A history entry keeps its state across a reload, so the question could be met there a second
  // time. The count that follows shows that it was not asked again.
  await page.reload()
  await page.getByRole('tab', { name: 'Chat' }).click()
  await expectOneAnswer(page)

  // Every request becomes one string that starts with its method. The search for words covers
  // path, query and body this way, and the check for GET needs just the beginning.
  const sent = cloud.requests.map(({ method, path, query, body }) => `${method} ${JSON.stringify([path, query, body])}`)
  expect([...asked, ...sent].filter((request) => SECRETS.test(request))).toEqual([])
  // Reading the private recording from the cloud is expected, so its id may appear in GET
  // requests. With any other method it counts as something sent.
  expect(sent.filter((request) => request.includes(privateId) && !request.startsWith('GET'))).toEqual([])
})

/** As the command palette does, which hands a question over in the history's state. */
async function openAddress(page: Page, address: string, state?: { askQuestion: string }): Promise<void> {
  // The function runs inside the page and cannot see the variables out here, so both values are
  // handed in as an argument.
  await page.evaluate(
    ({ address, state }) => {
      history.pushState({ usr: state, key: address, idx: history.length }, '', `#${address}`)
      // pushState changes the address without raising popstate, so the event is dispatched by hand
      // for the page to notice the new entry.
      dispatchEvent(new PopStateEvent('popstate', { state: history.state }))
    },
    { address, state },
  )
}

async function exportAs(app: RunningApp, page: Page, format: string): Promise<void> {
  await page.getByRole('button', { name: 'Export', exact: true }).click()
  await page.getByRole('menuitem', { name: 'More formats and choices' }).click()
  await page
    .getByRole('dialog')
    .getByRole('button', { name: new RegExp(`^${format} `) })
    .click()
  await page.getByRole('button', { name: `Save as ${format}` }).click()
  const dialog = await app.findPage((url) => url.includes('picker'))
  const click = dialog.getByRole('button', { name: 'Save', exact: true }).click()
  // The click may reject when its page closes under it, so the close event decides whether the
  // saving went through.
  await Promise.all([dialog.waitForEvent('close'), click.catch(() => {})])
}

async function expectOneAnswer(page: Page): Promise<void> {
  const messages = page.getByRole('region', { name: 'Questions and answers' })
  // Counts question and answer afresh at each call, in that order.
  const counts = () => Promise.all([QUESTION, 'Robin pays for'].map((text) => messages.getByText(text).count()))
  await messages.getByText('Robin pays for').first().waitFor({ timeout: 90_000 })
  // By then it is stored. On the page it stands earlier.
  await messages.getByText('Answered', { exact: true }).waitFor({ state: 'attached' })
  // A question that was asked twice would give [2, 2] in the end, and a lost one [0, 1].
  await expect.poll(counts).toEqual([1, 1])
}
