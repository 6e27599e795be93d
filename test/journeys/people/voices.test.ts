/*
 * Records voices on the People page almost wholly by keyboard, once for the user's own profile in
 * the cloud and once for a guest whose voice stays on this computer. Sound goes in through the
 * fake microphone, and the results are checked in the cloud's stored files, the local database and
 * the count of captures. Each test ends by taking the voice back and finding nothing left. Many
 * keys go to whatever has the focus, so the steps depend on the app moving it to the next control.
 */
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { selectAll } from '@main/database/statements'
import { VOICE_PROFILES_PATH } from '@shared/cloud/voices'
import { storedFiles } from '@test/fixtures/cloud/stored-files'
import { speak, speech, testModels } from '@test/fixtures/engines'
import { startSoundServer } from '@test/fixtures/sound-server'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { expectFocused } from '../support/page-steps'
import { launchReady } from '../support/transcription-steps'

test('by keyboard somebody agrees, records their voice, hears it and deletes it', async () => {
  const sound = await startSoundServer()
  const { page, cloud } = await launchSignedIn({ env: sound.env })
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await page.evaluate(() => location.assign('#/people?you=1'))
  await button('Set up your voice').press('Enter')
  await page.getByRole('checkbox', { name: 'I agree' }).press('Space')
  // Ticking the box alone must not open the microphone.
  expect(await sound.countCaptures()).toBe(0)
  await button('Agree and go on').press('Enter')
  await button('Start').press('Enter')
  await button('Stop').waitFor()
  // Pressed without naming a button: the focus has to have moved to Stop by itself.
  await page.keyboard.press('Enter')
  await page.getByText('That was too short').waitFor()
  await expect.poll(sound.countCaptures).toBe(0)
  // A recording that was too short must not have been sent, so the single file expected later
  // comes from the second attempt.
  expect(cloud.requestsTo(VOICE_PROFILES_PATH).filter(({ method }) => method !== 'GET')).toEqual([])
  // Not awaited, because the speech has to go on while the recording is started and timed.
  void sound.microphone.play(speech.people.path)
  await page.keyboard.press('Enter')
  // At least 12 seconds: a busy computer does not draw every one.
  await page.getByText(/^0:(1[2-9]|[2-5]\d)$/).waitFor()
  await page.keyboard.press('Enter')
  await expectFocused(page).toBe('Save')
  await page.keyboard.press('Enter')
  await page.getByText('1 sample of your voice').waitFor()
  await expect.poll(sound.countCaptures).toBe(0)
  // Takes the first stored file and requires that there is no other.
  const [sample = '', ...others] = storedFiles(cloud)
  expect(others).toEqual([])
  // Asks for the codec and the container as bare values, one to a line, so the answer can be
  // compared as plain text.
  const question = ['-v', 'error', '-show_entries', 'stream=codec_name:format=format_name', '-of', 'default=nw=1:nk=1']
  const kind = execFileSync('ffprobe', [...question, join(cloud.dataDir, 'objects', sample)], { encoding: 'utf8' })
  expect(kind).toBe('opus\nmatroska,webm\n')

  await button('Play Computer').press('Enter')
  await button('Stop playing').waitFor()
  await button('Remove Computer').press('Enter')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).press('Enter')
  await page.getByText('Quorvel does not know your voice yet').waitFor()
  expect(storedFiles(cloud)).toEqual([])
})

test('somebody in the room says yes, keeps their voice on this computer alone, and takes it back', async () => {
  const sound = await startSoundServer()
  const { page, cloud, db } = await launchReady({
    env: sound.env,
    models: { speech: testModels.whisperNotes, llm: null },
  })
  // Speaks the sentences into one file in a single synthetic voice and plays it, so the consent
  // and the sample sound like the same person.
  const say = (...sentences: string[]) => {
    const file = join(temporaryFolder(), 'said.wav')
    speak(
      sentences.map((text) => ({ voice: 'slt', text })),
      file,
    )
    return sound.microphone.play(file)
  }
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await page.evaluate(() => location.assign('#/people'))
  await button('Add a person').press('Enter')
  await page.keyboard.type('Anna')
  await page.getByRole('button', { name: /^Record now/ }).press('Enter')
  await page.getByRole('radio', { name: 'For the names in my notes' }).press('Space')
  await page.getByRole('checkbox').press('Space')
  // The guest must not speak before the app says that it is listening, or the consent could go
  // unheard.
  await page.getByText('Say no, or nothing').waitFor({ timeout: 90_000 })
  await say('I agree.')
  await page.getByText('Thanks, Anna!').waitFor({ timeout: 90_000 })
  await say(
    'Good morning everyone.',
    'Welcome to the meeting.',
    'The next topic is the website.',
    'We agreed to finish the contract next month.',
    'Peter, can you review the plan?',
    'The budget is almost done.',
    'Thank you everyone.',
    'See you next week.',
  )
  await page.getByText('The voice is kept only on this computer.').waitFor({ timeout: 90_000 })
  const keptNames = () => selectAll(db, 'SELECT name FROM local_in_person_voices')
  expect(keptNames()).toEqual([{ name: 'Anna' }])
  // The microphone has to be free once the voice is kept, even before anyone decides about Undo.
  await expect.poll(sound.countCaptures).toBe(0)
  await button('Undo').press('Enter')
  await page.getByText('Anna removed. Nothing was kept.').waitFor()
  // Undo must leave nothing in either place: no local voice and no file in the cloud.
  expect([keptNames(), storedFiles(cloud)]).toEqual([[], []])
})
