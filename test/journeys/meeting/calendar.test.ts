import { listStoredEvents, setConnection, storeEvent } from '@cloud/areas/calendar/events'
import { HOUR, type Milliseconds, SECOND } from '@shared/time/durations'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { startSoundServer } from '@test/fixtures/sound-server'
import { expect, test } from 'vitest'
import { expectCapturing, stopButton } from '../support/meeting-steps'
import { follow } from '../support/own-browser'
import { launchReady } from '../support/transcription-steps'

const SLOW = { timeout: 90_000 }

test('a calendar is connected in the browser, and a meeting of it that moves records itself once, at its new time', async () => {
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  const { app, page, cloud, account } = await launchReady({
    env: sound.env,
    models: { embedding: null, llm: null },
    prepare: ({ cloud, account }) => void seedTranscripts(cloud, account, [{}]),
  })
  const { store } = cloud.service
  const comeBack = () => page.evaluate(() => void window.dispatchEvent(new Event('focus')))
  const meetingRows = () => page.evaluate(() => desktopAPI.meetingSessions.list())

  await page.locator('[data-nav=calendar]').click()
  const provider = await follow(app, 'button', 'Google Calendar')
  await provider.getByRole('button', { name: 'Allow' }).click()
  await provider.getByLabel('Title').fill('Harbour bridge')
  // Today, so that it is on screen, also when that time has passed.
  await provider.getByLabel('Day', { exact: true }).fill(new Date().toLocaleDateString('sv'))
  await provider.getByLabel('From').fill('12:00')
  await provider.getByLabel('To', { exact: true }).fill('13:00')
  await provider.getByLabel('Every week').check()
  await provider.getByRole('button', { name: 'Add the meeting' }).click()
  await provider.getByRole('heading', { name: 'Harbour bridge' }).waitFor()
  await comeBack()
  await page.getByRole('button', { name: /^Harbour bridge/ }).click()

  const [event] = listStoredEvents(store, account.id, 'google')
  if (!event) throw new Error('The provider has no meeting')
  const moveTo = (startsAt: Milliseconds) =>
    storeEvent(store, account.id, 'google', { ...event, startsAt, endsAt: startsAt + HOUR })
  moveTo(Date.now() + 40 * SECOND)
  await page.getByRole('switch', { name: 'Every meeting of the series' }).click()
  const countdown = page.getByText('“Harbour bridge” is about to be recorded on this computer')
  await countdown.waitFor()
  const startsAt = Date.now() + 45 * SECOND
  moveTo(startsAt)
  await countdown.waitFor({ state: 'detached' })
  expect(await meetingRows()).toEqual([])
  await expectCapturing(page)
  const [row] = await meetingRows()
  expect(row).toMatchObject({ title: 'Harbour bridge', detection_method: 'calendar', processing_scope: 'local' })
  expect(row?.started_at).toBeGreaterThanOrEqual(startsAt)
  await stopButton(page).click()
  await expect.poll(meetingRows, SLOW).toMatchObject([{ status: 'completed' }])

  await page.reload()
  setConnection(store, account.id, { provider: 'google', isValid: false, mayRead: true })
  await comeBack()
  await page.locator('[data-nav=home]').click()
  await page.getByRole('link', { name: 'Connect again' }).waitFor()
  await page.locator('[data-nav=calendar]').click()
  await page.getByRole('button', { name: 'Connect again' }).waitFor()
  expect(await page.getByText('No more meetings today').count()).toBe(0)
  expect(await meetingRows()).toHaveLength(1)
})
