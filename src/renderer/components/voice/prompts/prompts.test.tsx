/*
 * Runs the three voice prompts in a real browser page against a fake cloud and a fake desktop
 * bridge. The cases check who gets to see a prompt, that it does not return on a second mount, and
 * what is sent back to the service or the main process. Sign-in is done by writing to the auth
 * store, which is also how a change of user is played.
 */
import { type LocalVoiceSettings, offlineVoice } from '@bridge/namespaces/offline/voice'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { type CloudAnswer, fakeCloud, json, storeSession, unreachable } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { DeviceVoiceSamplePrompt } from './DeviceVoiceSamplePrompt'
import { LocalVoiceDefaultOnNotice, LocalVoiceOptInPrompt } from './LocalVoicePrompts'

const PROMPT = '/api/v1/voice-profiles/device-sample-prompt'

/** Each user is asked once, so every case has one of its own. */
async function signIn(userId: string) {
  await storeSession({ userId })
  useAuthStore.setState({ user: { id: userId } as never })
  // The store outlives a single test, so it is put back to its initial state; otherwise the next
  // case would begin with this user signed in.
  onTestFinished(() => useAuthStore.setState(useAuthStore.getInitialState()))
  return fakeCloud()
}

// A device class that is absent counts as this computer, while 'phone' does not. The 404 carries
// `show: true` on purpose: the status has to outweigh the body. A service that cannot be reached
// shows nothing either.
test.each<{ user: string; answer: CloudAnswer; isShown: boolean }>([
  { user: 'any', answer: json({ show: true }), isShown: true },
  { user: 'here', answer: json({ show: true, deviceClass: 'computer' }), isShown: true },
  { user: 'phone', answer: json({ show: true, deviceClass: 'phone' }), isShown: false },
  { user: 'old-service', answer: json({ show: true }, 404), isShown: false },
  { user: 'offline', answer: unreachable, isShown: false },
])('the card for a sample from this computer ($user): $isShown', async ({ user, answer, isShown }) => {
  const cloud = await signIn(user)
  cloud.answer(`GET ${PROMPT}`, answer)
  cloud.answer('GET /api/v1/voice-profiles', json({ enabled: true }))
  const first = render(<DeviceVoiceSamplePrompt />)
  // Waiting for the request makes sure that the prompt has really asked before the card is looked
  // for or the component is unmounted.
  await expect.poll(() => cloud.requestsOf(`GET ${PROMPT}`)).toHaveLength(1)
  const title = page.getByText('Add this computer’s microphone')
  if (isShown) await expect.element(title).toBeVisible()
  first.unmount()

  // It never comes back, and only a card that was seen is reported.
  render(<DeviceVoiceSamplePrompt />)
  await expect.element(title).not.toBeInTheDocument()
  // The poll may read the same requests several times, and a request body can be read just once,
  // hence the clone.
  const reports = () => Promise.all(cloud.requestsOf(`POST ${PROMPT}`).map((request) => request.clone().json()))
  await expect.poll(reports).toEqual(isShown ? [{ deviceClass: 'computer', outcome: 'shown' }] : [])
})

/**
 * The state in which the question is due: the voice is enrolled, but this computer has neither
 * been opted in nor had a choice made. The tests below change single fields of it.
 */
const ASKABLE: LocalVoiceSettings = {
  ...{ available: true, enrolled: true, optedIn: false, chosen: false, defaultOnNoticeDue: false },
  thresholds: null,
}

test('whether this computer may know the voice is asked once, of each user', async () => {
  fakeDesktop.handle(offlineVoice.status, () => ASKABLE)
  fakeDesktop.handle(offlineVoice.setOptIn, () => ASKABLE)
  const title = page.getByText('Should this computer know your voice?')
  await signIn('ada')
  const first = render(<LocalVoiceOptInPrompt />)
  await page.getByRole('button', { name: 'Yes' }).click()
  await expect.element(title).not.toBeInTheDocument()
  expect(fakeDesktop.callsOf(offlineVoice.setOptIn)).toEqual([[true]])
  first.unmount()

  // A new mount for the same user, after the answer, must stay empty. The user is then switched
  // while the component is mounted, which has to run its effect again and bring the question up
  // for 'bo'.
  const second = render(<LocalVoiceOptInPrompt />)
  await expect.element(title).not.toBeInTheDocument()
  useAuthStore.setState({ user: { id: 'bo' } as never })
  await expect.element(title).toBeVisible()
  second.unmount()

  // A choice made earlier is enough to keep the question away, even from a user who has not been
  // asked.
  fakeDesktop.handle(offlineVoice.status, () => ({ ...ASKABLE, chosen: true }))
  useAuthStore.setState({ user: { id: 'cy' } as never })
  render(<LocalVoiceOptInPrompt />)
  await expect.element(title).not.toBeInTheDocument()
})

test('the notice that this computer finds the voice is shown once, and tells the main process', async () => {
  fakeDesktop.handle(offlineVoice.status, () => ({ ...ASKABLE, optedIn: true, defaultOnNoticeDue: true }))
  fakeDesktop.handle(offlineVoice.defaultOnNoticeShown, () => {})
  await signIn('dee')
  render(<LocalVoiceDefaultOnNotice />)
  await page.getByRole('button', { name: 'Open your voice' }).click()
  await expect.element(page.getByText(/now finds your voice/)).not.toBeInTheDocument()
  // The button that opens the page was clicked, yet one report is expected, because it belongs to
  // the display and not to the click.
  expect(fakeDesktop.callsOf(offlineVoice.defaultOnNoticeShown)).toHaveLength(1)
})
