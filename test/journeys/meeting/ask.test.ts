/*
 * Asks questions beside a running meeting and follows where the words go and what comes back.
 * startQuietMeeting opens a cloud or local meeting with no consent given and no language model in
 * the service. The tests then change the service while it runs, through writeModelsSource for its
 * models and cloud.fail for one bad reply, and read the requests it recorded. Answers are looked
 * for at the end of the list, so a question has to be settled before the next one is asked.
 */
import { writeSetting } from '@main/database/settings'
import { formatSseBlock } from '@shared/cloud/event-stream'
import { toMilliseconds } from '@shared/time/durations'
import { writeModelsSource } from '@test/fixtures/models-source'
import { sentence } from '@test/fixtures/sentence'
import { startSoundServer } from '@test/fixtures/sound-server'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { loadPageModules } from '../support/load-page-modules'
import { heardWords, openReaderTab, startMeeting, stopButton } from '../support/meeting-steps'
import { launchReady } from '../support/transcription-steps'

const SLOW = { timeout: 90_000 }

const ASK = '/meetings/ask-stream'
const ANSWER = 'The budget is almost done, and Anna'
/**
 * Stands in the title of the local meeting and in its transcript, so any request that contains it
 * has carried something out of the meeting.
 */
const SECRET = 'Larchwood'
const TURN = { text: `We take ${SECRET}.`, startMs: toMilliseconds(0), endMs: toMilliseconds(1), isFinal: true }
/**
 * Holds a time that has to become a button, and an image written once as HTML and once as
 * Markdown, neither of which may be loaded.
 */
const MARKUP = 'At [0:01] <img src="https://example.com/a.png" onerror="alert(1)"> ![map](https://example.com/b.png)'

/**
 * Takes the last match, because older answers keep buttons of the same name and the newest answer
 * stands at the end.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last()
const lastAnswer = (page: Page) => page.getByRole('list', { name: 'Questions and answers' }).locator('> li').last()
const askWhatWasMissed = (page: Page) => button(page, 'What did I miss? (last 5 min)').click()

/**
 * The button to add an answer to the notes is the sign that it is complete. The text is read once,
 * without a retry, so it must not be read earlier.
 */
async function expectWholeAnswer(page: Page): Promise<void> {
  await lastAnswer(page).getByRole('button', { name: 'Add to notes' }).waitFor(SLOW)
  expect(await lastAnswer(page).textContent()).toContain(ANSWER)
}

/** Resolves when a moment of the transcript is pointed out, which lasts for a second. To be called before that. */
function momentIsShown(page: Page): Promise<void> {
  return page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        // Runs when the attribute changes and not at the start. Later calls do no harm, since a
        // promise resolves once.
        const look = () => document.querySelector('[data-utterance][data-highlight]') && resolve()
        new MutationObserver(look).observe(document.body, { attributeFilter: ['data-highlight'], subtree: true })
      }),
  )
}

async function startQuietMeeting(engine: 'cloud' | 'local') {
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  const launched = await launchReady({
    controlled: true,
    env: sound.env,
    models: { embedding: null },
    // With no language model in the service, the first question in the cloud has to fail. A test
    // that needs an answer writes the source again.
    prepare: ({ cloud }) => writeModelsSource(cloud.modelsSource, { llm: null, diarization: null }),
  })
  writeSetting(launched.db, 'local_live_preview', 'on')
  // After a no, the model on this computer would answer without asking.
  writeSetting(launched.db, 'ai_data_sharing_consent_user', '')
  await startMeeting(launched.page, { engine, title: engine === 'local' ? SECRET : undefined })
  return { ...launched, microphone: sound.microphone }
}

test('"What did I miss?" in a cloud meeting: from no model to an answer, through faults, and by the on-device model', async () => {
  const { page, cloud, microphone } = await startQuietMeeting('cloud')
  await microphone.play(sentence('leader'))
  // Waits for a turn of at least two words, so the question has a transcript to go with it.
  await page
    .locator('[data-turn-index]')
    .filter({ hasText: /\w+ \w+/ })
    .first()
    .waitFor(SLOW)
  await page.keyboard.press('Control+j')
  await askWhatWasMissed(page)
  await button(page, 'Allow').click()
  await lastAnswer(page).getByRole('alert').getByText('has no language model').waitFor(SLOW)

  // Leaving llm out, where it was null before, gives the service a language model. The same
  // question can then be tried again without a restart.
  writeModelsSource(cloud.modelsSource, { diarization: null })
  await button(page, 'Try again').click()
  await expectWholeAnswer(page)
  expect(cloud.requestsTo(ASK).at(-1)?.body).toMatchObject({ transcriptText: expect.stringMatching(/^\[0:\d\d\] \w/) })
  // Polled, since these requests may end after the answer is on screen. There are two in all,
  // although the question was tried twice.
  await expect.poll(() => cloud.requestsTo('/chat').map(({ status }) => status)).toEqual([200, 200])

  // Used up by one request, so the try after it meets the reply that is set up next.
  cloud.fail({ kind: 'status', status: 429, headers: { 'Retry-After': '12' }, path: ASK, times: 1 })
  await askWhatWasMissed(page)
  await lastAnswer(page).getByRole('alert').getByText('Ask again in 12 seconds').waitFor()

  // Built by hand as a stream of one chunk and an end, so the text of the answer is exactly
  // MARKUP.
  const body = formatSseBlock('chunk', { text: MARKUP }) + formatSseBlock('done', { model: 'm' })
  cloud.fail({ kind: 'nonsense', body, path: ASK, times: 1 })
  await button(page, 'Try again').click()
  await lastAnswer(page).getByText('<img src').waitFor()
  // The watcher is first in the list and so begins before the click. Started afterwards, it could
  // miss the highlight.
  await Promise.all([momentIsShown(page), button(page, '[0:01]').click()])
  await button(page, 'Add to notes').click()
  await page.locator('[contenteditable=true]').getByText('[~0:01]').waitFor({ state: 'attached' })
  expect(await page.locator('img[src*="example.com"]').count()).toBe(0)

  await page.getByRole('button', { name: /model.*Default/i }).click()
  await page.getByRole('menuitemradio', { name: /^This computer/ }).click()
  await askWhatWasMissed(page)
  await lastAnswer(page).getByText('On this computer').waitFor(SLOW)
  await expectWholeAnswer(page)
  // The four are the question without a model, its second try, the one refused with 429 and the
  // one answered with markup. The question to this computer adds none.
  expect(cloud.requestsTo(ASK)).toHaveLength(4)
})

test("the recording's chat has no question that was deleted beside the meeting, and the answer that came after its end", async () => {
  const { page, cloud, microphone } = await startQuietMeeting('cloud')
  writeModelsSource(cloud.modelsSource, { diarization: null })
  await microphone.play(sentence('leader'))
  await heardWords(page).first().waitFor(SLOW)
  await page.keyboard.press('Control+j')
  await page.keyboard.type('Who is Anna?')
  await page.keyboard.press('Enter')
  await button(page, 'Allow').click()
  await expectWholeAnswer(page)
  await page.getByText('Who is Anna?').hover()
  await button(page, 'Delete question').click()
  await button(page, 'Delete answer').click()
  // The recording's chat is read from the service once, when it opens.
  const deletions = () => cloud.requestsTo('/meetings/chat/').map(({ status }) => status)
  await expect.poll(deletions).toEqual([200, 200])

  // Holds the answer back until release is called, so the recording can end while the question is
  // still open.
  const release = cloud.fail({ kind: 'hang', path: ASK, times: 1 })
  await page.keyboard.type('What does it cost?')
  await page.keyboard.press('Enter')
  await lastAnswer(page).getByText('Thinking...').waitFor()
  await stopButton(page).click()
  await page.getByText('Your question is still being answered.').waitFor(SLOW)
  await openReaderTab(page, 'chat')
  const chat = page.getByRole('region', { name: 'Questions and answers' })
  await chat.getByText('Thinking...').waitFor()
  // Released only when the recording's chat shows the open question, so the answer has to reach a
  // chat that is already on screen.
  release()
  await chat.getByText(ANSWER).waitFor(SLOW)
  // Picks the texts that end in a question mark. The deleted question would be found here too.
  expect(await chat.getByText(/\?$/).allInnerTexts()).toEqual(['What does it cost?'])
  expect(cloud.service.store.all('SELECT content FROM meeting_chat_messages')).toEqual([])
})

test('a meeting on this computer sends a question only after cloud AI is turned on for it', async () => {
  const { page, cloud } = await startQuietMeeting('local')
  await loadPageModules(page)
  // Put straight into the store, so the words are known exactly and do not depend on what an
  // engine hears.
  await page.evaluate((turn) => pageModules.useMeetingStore.getState().appendTranscriptTurn(turn), TURN)
  await page.locator('[data-turn-index]').getByText(SECRET).waitFor(SLOW)
  await page.keyboard.press('Control+j')
  // Searches the whole request as text, so the word counts wherever it stands, in the path as well
  // as in the body.
  const pathsThatHeard = () =>
    cloud.requests.filter((request) => JSON.stringify(request).includes(SECRET)).map(({ path }) => path)
  // The service has a model from here on, so the lack of requests below cannot come from the lack
  // of a model.
  writeModelsSource(cloud.modelsSource)
  await page.getByText('On-device AI answers when the recording ends').waitFor()
  await page.keyboard.type('What did I miss?')
  await page.keyboard.press('Enter')
  await lastAnswer(page).getByText('On-device AI answers when the recording ends').waitFor()
  expect([cloud.requestsTo('/meetings/'), pathsThatHeard()]).toEqual([[], []])

  await page.getByRole('switch', { name: 'Cloud AI for this meeting' }).click()
  await button(page, 'Allow').click()
  await page.getByRole('switch', { name: 'Cloud AI for this meeting', checked: true }).waitFor()
  await button(page, 'Try again').click()
  await expectWholeAnswer(page)
  expect(cloud.requestsTo('/chat')).toEqual([])
  // The set allows several requests, but all that carry the word have to go to this one path. None
  // went to the chat, even with cloud AI turned on.
  expect(new Set(pathsThatHeard())).toEqual(new Set([`/api/v1/protected${ASK}`]))
})
