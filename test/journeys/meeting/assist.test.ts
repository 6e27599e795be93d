/*
 * Runs the helpers of a meeting twice over, first on this computer and then in the service, with
 * one language model file that gives the same answer to everything. The recorded requests tell the
 * two apart: none may have reached the service before the setting changes, and the cards shown
 * after the recording have to come from there. The transcript is put into the store by hand, while
 * the sound server supplies a microphone so that a real recording runs.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { INSTALLED_MODELS_FILE } from '@shared/cloud/local-service'
import { toMilliseconds } from '@shared/time/durations'
import { grantAiConsent } from '@test/fixtures/ai-consent'
import { writeLanguageModel } from '@test/fixtures/engines'
import { startSoundServer } from '@test/fixtures/sound-server'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { loadPageModules } from '../support/load-page-modules'
import { expectCapturing, startButton } from '../support/meeting-steps'
import { launchReady } from '../support/transcription-steps'

const SLOW = { timeout: 120_000 }

/** Each helper finds its own fields in it. */
const ANSWER = JSON.stringify({
  topics: [{ label: 'Railing' }],
  suggestions: [{ label: 'Price', kind: 'action', text: 'Ask the carpenter' }],
  scores: { clarity: 91 },
  headline: 'A clear meeting',
  feedback: ['Name a date'],
  decisions: [{ what: 'Larch', why: 'It lasts' }],
})

test('topics, suggestions and the cards are answered by the model, on this computer and in the service', async () => {
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  const llm = writeLanguageModel(ANSWER, join(temporaryFolder(), 'helpers.gguf'))
  // Both sides get the same model file, this computer through its models and the service through
  // the list in its data folder. The answers look alike, so only the requests show who gave them.
  const { app, db, cloud, account } = await launchReady({ controlled: true, env: sound.env, models: { llm } })
  grantAiConsent(db, account.id)
  writeFileSync(join(cloud.dataDir, INSTALLED_MODELS_FILE), JSON.stringify({ languageModel: llm }))
  // A path that matches adds the part that matched, such as "critique", and any other path adds
  // nothing, so the list keeps the order of the requests.
  const helpersAskedOfService = () =>
    cloud.requests.flatMap(({ path }) => /coverage-map|meetings\/suggestions|critique|why/.exec(path) ?? [])
  await app.control.openNotesPanel()
  const panel = await app.findPage((url) => url.includes('#/meeting-notes'))
  // The long wait is needed because several of these buttons appear only when the model has
  // answered.
  const click = (name: string | RegExp, role: 'button' | 'menuitem' = 'button') =>
    panel.getByRole(role, { name }).click(SLOW)
  await panel.getByRole('link', { name: 'Record a meeting' }).click()
  await startButton(panel).click()
  await expectCapturing(panel)
  await panel.waitForURL(/#\/meeting-notes/, SLOW)

  await loadPageModules(panel)
  // The function runs in the page, where the imports of the test do not exist, so the time is
  // worked out here and handed in.
  await panel.evaluate((start) => {
    const { appendTranscriptTurn } = pageModules.useMeetingStore.getState()
    for (const text of ['The oak went dark.', 'Larch lasts longer.', 'Then we take larch for the railing.']) {
      appendTranscriptTurn({ text, speaker: 'A', startMs: start, endMs: start, isFinal: true })
    }
  }, toMilliseconds(0))
  await click('How often to look for topics')
  await click('Look now', 'menuitem')
  await click('Add the heading “Railing”')
  await click(/^Suggest$/)
  await click('Ask the carpenter')
  // The s flag lets the dot cross line breaks. The heading has to come first and the suggestion
  // somewhere after it.
  await expect.poll(() => panel.locator('.tiptap').innerText()).toMatch(/^Railing.*Ask the carpenter/s)
  // Has to stand before the setting changes, since requests to the service are expected from then
  // on.
  expect(helpersAskedOfService()).toEqual([])

  // Set before the recording stops, so that the cards made after it are asked of the service.
  await panel.evaluate(() => desktopAPI.settings.set('offline_default_ai_model', 'cloud-default'))
  await click(/^Stop$/)
  await click('Stop & Enhance with AI', 'menuitem')
  // Only a recording under half a minute is asked about, and a busy computer takes longer to get here.
  await panel.addLocatorHandler(panel.getByRole('button', { name: 'Enhance anyway' }), (button) => button.click())
  await panel.getByText('A clear meeting', { exact: true }).click(SLOW)
  await click('Find them')
  await panel.getByText('It lasts', { exact: true }).waitFor(SLOW)
  // Looks at the last two alone, so requests of other helpers before them do not matter.
  expect(helpersAskedOfService().slice(-2)).toEqual(['critique', 'why'])
})
