/*
 * Connects a calendar through the provider's page in the browser and follows what the application
 * makes of its meetings. In the first test an event is moved in the service's store while a
 * countdown runs, and the recording has to start once, at the new time. In the second, a recording
 * that already exists is matched with an event, and the guest becomes a person until the match is
 * undone. Both add the event on the provider's page first, since the application has nothing to
 * show or match before that.
 */
import { listStoredEvents, setConnection, storeEvent } from '@cloud/areas/calendar/events'
import { DAY, HOUR, MINUTE, type Milliseconds, SECOND } from '@shared/time/durations'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { startSoundServer } from '@test/fixtures/sound-server'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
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
  // Tells the page that its window has the focus again, as when somebody returns from the browser,
  // so the new event can show up without a reload.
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
  // Keeps all other fields of the event, so it is the same meeting at another time. The end moves
  // along and stays one hour after the start.
  const moveTo = (startsAt: Milliseconds) =>
    storeEvent(store, account.id, 'google', { ...event, startsAt, endsAt: startsAt + HOUR })
  // Near enough for the countdown to show as soon as the series is switched on.
  moveTo(Date.now() + 40 * SECOND)
  await page.getByRole('switch', { name: 'Every meeting of the series' }).click()
  const countdown = page.getByText('“Harbour bridge” is about to be recorded on this computer')
  await countdown.waitFor()
  // Kept in a variable, because the start of the recording is compared with it below. The move
  // happens while the countdown for the old time is on screen.
  const startsAt = Date.now() + 45 * SECOND
  moveTo(startsAt)
  await countdown.waitFor({ state: 'detached' })
  // The countdown is gone and nothing has been recorded for the old time.
  expect(await meetingRows()).toEqual([])
  await expectCapturing(page)
  const [row] = await meetingRows()
  expect(row).toMatchObject({ title: 'Harbour bridge', detection_method: 'calendar', processing_scope: 'local' })
  // A recording that began at the old time would have an earlier start and fail here.
  expect(row?.started_at).toBeGreaterThanOrEqual(startsAt)
  await stopButton(page).click()
  // The lengths of the lists have to agree too, so a second recording fails this as much as one
  // that never completes.
  await expect.poll(meetingRows, SLOW).toMatchObject([{ status: 'completed' }])

  // The connection stops being valid in the service, and after the reload both the home page and
  // the calendar have to offer to connect again.
  setConnection(store, account.id, { provider: 'google', isValid: false, mayRead: true })
  await page.reload()
  await page.locator('[data-nav=home]').click()
  await page.getByRole('link', { name: 'Connect again' }).waitFor()
  await page.locator('[data-nav=calendar]').click()
  await page.getByRole('button', { name: 'Connect again' }).waitFor()
  // With a calendar that cannot be read, the page must not claim that the day is empty.
  expect(await page.getByText('No more meetings today').count()).toBe(0)
  expect(await meetingRows()).toHaveLength(1)
})

test('a meeting that was recorded without its calendar gets its guests, who are then people and names for its voices', async () => {
  // Yesterday at ten, local time. The recording is dated 10:50 and the event added below runs from
  // 10:00 to 11:00, so the one falls inside the other.
  const ten = new Date(Date.now() - DAY).setHours(10, 0, 0, 0)
  const createdAt = new Date(ten + 50 * MINUTE).toISOString()
  const { app, page } = await launchSignedIn({
    prepare: ({ cloud, account }) => void seedTranscripts(cloud, account, [{ name: 'Talk', createdAt }]),
  })
  await page.locator('[data-nav=calendar]').click()
  const provider = await follow(app, 'button', 'Google Calendar')
  await provider.getByRole('button', { name: 'Allow' }).click()
  await provider.getByLabel('Title').fill('Harbour bridge')
  // The Swedish format writes a date as year, month and day with hyphens, which is what a date
  // field takes. It uses the local day, where toISOString could give the day before or after.
  await provider.getByLabel('Day', { exact: true }).fill(new Date(ten).toLocaleDateString('sv'))
  await provider.getByLabel('From').fill('10:00')
  await provider.getByLabel('To', { exact: true }).fill('11:00')
  await provider.getByLabel('Who is invited').fill('Ann Berg <ann@berg.example>')
  await provider.getByRole('button', { name: 'Add the meeting' }).click()
  await provider.getByRole('heading', { name: 'Harbour bridge' }).waitFor()

  await page.locator('[data-nav=people]').click()
  await page.getByRole('link', { name: /^Which meeting was it/ }).click()
  const yes = page.getByRole('dialog').getByRole('button', { name: 'Yes Harbour bridge' })
  const ann = page.getByRole('link', { name: 'Ann Berg', exact: true })
  await yes.click()
  // The toast lies outside the dialog, which stays open.
  await page.getByRole('button', { name: 'Undo', exact: true }).click()
  // Waits until the undo has reached the button, so the next click says yes anew and does not meet
  // the old state.
  await expect.poll(() => yes.getAttribute('aria-pressed')).toBe('false')
  await yes.click()
  await page.getByRole('button', { name: 'Done' }).click()
  await ann.click()
  await page.getByText('ann@berg.example').waitFor()

  // The guest of the matched event has to be offered as a name for the voices of the recording.
  await page.getByRole('link', { name: 'Talk', exact: true }).click()
  await page.getByRole('region', { name: 'Who spoke' }).getByRole('button', { name: 'Ann Berg' }).waitFor()

  await page.locator('[data-nav=people]').click()
  await page.getByRole('link', { name: 'Matched meetings' }).click()
  await page.getByRole('button', { name: 'Undo Talk' }).click()
  await page.getByRole('button', { name: 'Done' }).click()
  // Ann Berg became a person through this match alone, so she has to go when it is undone.
  await ann.waitFor({ state: 'detached' })
})
