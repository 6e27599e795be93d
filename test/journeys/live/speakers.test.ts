/** Who speaks in a live meeting, from the microphone to the lines on screen. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { upsertModelState } from '@main/database/models/model-states'
import { writeSetting } from '@main/database/settings'
import { readWavLayout, sliceWav } from '@node/speech/wav-file'
import { LIVE_SPEAKER_MODEL_CAMPPLUS } from '@shared/live-speakers/params'
import { speech, testModels } from '@test/fixtures/engines'
import { writeModelsSource } from '@test/fixtures/models-source'
import { startSoundServer } from '@test/fixtures/sound-server'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { waitUntil } from '@test/fixtures/wait-until'
import { expect, test } from 'vitest'
import { loadPageModules } from '../support/load-page-modules'
import { startMeeting } from '../support/meeting-steps'
import { launchReady } from '../support/transcription-steps'

const SLOW = { timeout: 120_000 }

/** A computer that tells voices apart. `play` has its microphone hear this stretch, in seconds. */
async function launchWithVoices(options: Parameters<typeof launchReady>[0] = {}) {
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  // The options come last and replace these fields whole. A caller that passes env loses the
  // microphone, and one that passes models has to repeat the null for llm.
  const launched = await launchReady({ env: sound.env, models: { llm: null }, ...options })
  const file_path = testModels.embeddingPeople
  upsertModelState(launched.db, { model_id: LIVE_SPEAKER_MODEL_CAMPPLUS, state: 'ready', file_path })
  expect(await launched.page.evaluate(() => desktopAPI.offline.speakers.download())).toEqual({ ok: true })
  // Every stretch is written to this same path, so one play has to be awaited before the next
  // begins.
  const file = join(temporaryFolder(), 'speech.wav')
  async function play(from: number, to: number): Promise<void> {
    await sliceWav(speech.people.path, from, to, file)
    await sound.microphone.play(file)
  }
  return { ...launched, play }
}

test('two voices get a letter each, a killed worker costs no word, and a short sample gives a voice its name', async () => {
  const { app, page, db, play } = await launchWithVoices({ controlled: true })
  writeSetting(db, 'local_live_preview', 'on')
  await startMeeting(page, { engine: 'local' })
  await loadPageModules(page)
  // Asks the store again until a turn contains the text. If several do, the earliest in the list
  // is returned, so the words looked for should belong to one stretch of the sound.
  const turnWith = (text: string) =>
    waitUntil(
      `the words "${text}"`,
      () =>
        page.evaluate(
          (text) => pageModules.useMeetingStore.getState().transcriptTurns.find((turn) => turn.text.includes(text)),
          text,
        ),
      SLOW.timeout,
    )
  // The first words are waited for below, so the sound starts only once the recorder runs.
  await waitUntil('the engine', () =>
    page.evaluate(() => pageModules.offlineRecordingManager.getState().status === 'recording'),
  )

  await play(0, 25.5)
  const [first, second, third] = [await turnWith('participant'), await turnWith('leisure'), await turnWith('folder')]
  // The third turn goes back to A after B has spoken, so a letter belongs to a voice and not to a
  // turn.
  expect([first.speaker, second.speaker, third.speaker]).toEqual(['A', 'B', 'A'])
  await page.getByText('Speaker B').first().waitFor()

  const [worker] = app.childPids(/live-speakers/)
  if (!worker) throw new Error('No worker hears the voices')
  // The sound goes on at once, before a new worker is looked for. The words "conference number"
  // have to arrive although the process that tells the voices apart has just been killed.
  process.kill(worker, 'SIGKILL')
  await play(30.5, 38)
  await turnWith('conference number')
  // Compares pids, since the killed worker might still be listed for a moment.
  await waitUntil('another worker', () => app.childPids(/live-speakers/).some((pid) => pid !== worker))

  await page.getByRole('button', { name: 'Voices' }).click()
  await page.getByRole('button', { name: /^Who’s here/ }).click()
  await page.getByText('Let one person talk').waitFor()
  // The 8.5 seconds of the sample are played only after the dialog has asked for them.
  await play(43, 51.5)
  await page.getByRole('checkbox', { name: 'This is me' }).click()
  await page.getByLabel('Their name').fill('John')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Done' }).click()
  await play(85.9, 91.5)
  // The poll below fetches the turn anew each time, because its letter can change, and then looks
  // up the name of the letter it has now.
  const nameOf = (label: string) =>
    page.evaluate((label) => pageModules.useMeetingStore.getState().speakerNames[label], label)
  // A voice that gets a letter of its own at first is known a moment later.
  await expect.poll(async () => nameOf((await turnWith('woman')).speaker ?? ''), SLOW).toBe('John')
})

test('in a cloud meeting, a voice that is known here has its name beside its words', async () => {
  const { page, play } = await launchWithVoices({ prepare: ({ cloud }) => writeModelsSource(cloud.modelsSource) })
  const { dataOffset } = await readWavLayout(speech.people.path)
  // Starts where the header says the samples begin, which need not be byte 44. At 32,000 bytes a
  // second, 16 kHz with two bytes a sample, this is ten seconds.
  const sample = readFileSync(speech.people.path).subarray(dataOffset, dataOffset + 10 * 32_000)
  const added = await page.evaluate(async (pcm) => {
    const { speakers } = desktopAPI.offline
    // The id of the measured sample links it to the person who is added. If measuring fails, false
    // comes back and the expectation below fails.
    const measured = await speakers.sample({ pcm })
    return measured.ok && speakers.addPerson(measured.sampleId, 'Robin')
  }, new Uint8Array(sample))
  expect(added).toMatchObject({ ok: true })
  await startMeeting(page, { engine: 'cloud' })
  // These 19 seconds begin with the ten that Robin was measured from, so the known voice is heard
  // first and another one after it.
  await play(0, 19)
  await page.getByRole('button', { name: /^Robin, .*participant/ }).waitFor(SLOW)
  // The microphone heard somebody else, which is the user.
  await page.getByRole('button', { name: /^Mara .*leisure/ }).waitFor(SLOW)
})
