import { storedFiles } from '@test/fixtures/cloud/stored-files'
import { speech } from '@test/fixtures/engines'
import { startSoundServer } from '@test/fixtures/sound-server'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'

test('by keyboard somebody agrees, records their voice, hears it and deletes it', async () => {
  const sound = await startSoundServer()
  const { page, cloud } = await launchSignedIn({ env: sound.env })
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await page.evaluate(() => location.assign('#/people?you=1'))
  await button('Set up your voice').press('Enter')
  await page.getByRole('checkbox', { name: 'I agree' }).press('Space')
  expect(await sound.countCaptures()).toBe(0)
  await button('Agree and go on').press('Enter')
  void sound.microphone.play(speech.people.path)
  await button('Start').press('Enter')
  await page.getByText('0:12').waitFor()
  await page.keyboard.press('Enter')
  await button('Save').waitFor()
  await page.keyboard.press('Enter')
  await page.getByText('1 sample of your voice').waitFor()
  expect(await sound.countCaptures()).toBe(0)
  expect(storedFiles(cloud)).toHaveLength(1)

  await button('Play Computer').press('Enter')
  await button('Stop playing').waitFor()
  await button('Remove Computer').press('Enter')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).press('Enter')
  await page.getByText('Quorvel does not know your voice yet').waitFor()
  expect(storedFiles(cloud)).toEqual([])
})
