/*
 * Walks the invitation through its whole course against a fake cloud and a fake desktop: refused,
 * shown for a recording, turned down, brought back by a connect button, and closed at the end. One
 * render is kept and given new props, so the prompt store carries the dismissal and the engagement
 * from step to step. The order of the steps therefore matters.
 */
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ConnectButtons } from './ConnectButtons'
import { PromptGate } from './NextMeetingPrompt'

test('whoever has recorded a meeting is invited to connect a calendar, and told what comes next wherever they do', async () => {
  const cloud = fakeCloud()
  const { user } = await storeSession()
  useAuthStore.setState({ user, isInitialized: true })
  const connections = (connected: boolean) => json({ connections: [{ provider: 'google', connected }] })
  cloud.answer('GET /calendar/connections', connections(false))
  cloud.answer('GET /calendar/auth/google', json({ authUrl: 'https://calendar.test/consent' }))
  cloud.answer('GET /calendar/events', json({ events: [] }))
  cloud.answer('GET /onboarding/next-meeting-prompt?client=desktop&transcriptId=t-1', json({ show: true }))
  // Not a boolean, so the prompt has to take it as a no.
  cloud.answer('GET /onboarding/next-meeting-prompt', json({ show: 'yes' }))
  // The first press in a window also gives it the focus, and the connections would be read too early.
  await userEvent.click(document.body)
  const { rerender } = render(<PromptGate placement="desktop_home" />)
  const question = () => cloud.requestsOf('GET /onboarding/next-meeting-prompt').length
  // Waits for the request first; otherwise the heading would be missing merely because nothing had
  // been asked yet.
  await expect.poll(question).toBe(1)
  const offer = page.getByRole('heading', { name: 'Record your next meeting' })
  await expect.element(offer).not.toBeInTheDocument()

  rerender(<PromptGate placement="desktop_reader" transcriptId="t-1" />)
  await expect.element(offer).toBeVisible()
  await page.getByRole('button', { name: 'Not now' }).click()
  await expect.element(offer).not.toBeInTheDocument()
  // The gate renders nothing after "Not now", so the connect buttons are placed beside it to bring
  // it back.
  rerender(
    <>
      <ConnectButtons />
      <PromptGate placement="desktop_home" />
    </>,
  )
  await page.getByRole('button', { name: 'Google Calendar' }).click()
  // The calendar counts as connected only after the press, and the focus event stands for the
  // return from the browser.
  cloud.answer('GET /calendar/connections', connections(true))
  window.dispatchEvent(new Event('focus'))
  await expect.element(page.getByRole('heading', { name: 'Your calendar is connected' })).toBeVisible()
  await page.getByRole('button', { name: 'Remind me 5 minutes before' }).click()
  // This sentence replaces the one for reminders that are off, which shows that the offer was read
  // again.
  await expect
    .element(page.getByText('The reminder opens the meeting, ready to record.', { exact: true }))
    .toBeVisible()
  expect(fakeDesktop.settings.calendar_reminder_min).toBe('5')
  await page.getByRole('button', { name: 'Done' }).click()
  await expect.element(page.getByRole('heading')).not.toBeInTheDocument()
})
