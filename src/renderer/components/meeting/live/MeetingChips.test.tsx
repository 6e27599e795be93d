/*
 * Renders the chips in a real browser, drives them through the shared meeting store and checks the
 * text, the focus and the requests that follow. The first test covers the chips for microphone and
 * engine, the second the collection picker against a faked cloud. Both reset the store when they
 * finish, since it outlives the rendered page.
 */
import { recordingManager } from '@renderer/lib/live/cloud/recording-manager'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { deferred } from '@shared/deferred'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { render } from '@test/pages/render'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { LiveChips } from './header/LiveChips'
import { MeetingEngineChip, MeetingMicChip } from './MeetingChips'

test('the chips follow the meeting, and tell the keyboard the full name of the microphone', async () => {
  onTestFinished(useMeetingStore.getState().reset)
  const { container } = render(
    <>
      <MeetingMicChip />
      <MeetingEngineChip />
    </>,
  )
  // Without a microphone label the first chip renders nothing, so the engine chip's word is all
  // the text there is.
  expect(container.textContent).toBe('Cloud')

  useMeetingStore.setState({ isOfflineMode: true, micDeviceLabel: 'Microphone (Shure MV6) (14ed:1026)' })
  await expect.poll(() => container.textContent).toBe('Mic: Shure MV6This computer')
  await userEvent.tab()
  await expect.element(page.getByRole('tooltip')).toHaveTextContent('Microphone (Shure MV6) (14ed:1026)')
})

test('a meeting can be put into a collection while it runs, and the cloud learns of it at once', async () => {
  onTestFinished(useMeetingStore.getState().reset)
  const cloud = fakeCloud()
  await storeSession()
  const listed = deferred<Response>()
  cloud.answer('GET /projects', () => listed.promise)
  // The answers are used in order: the first attempt fails with a 500 and must leave nothing
  // picked, the second succeeds.
  cloud.answer('POST /streaming/session/s1/collections', json({}, 500), json({ success: true }))
  vi.spyOn(recordingManager, 'getSessionId').mockReturnValue('s1')
  onTestFinished(() => void vi.restoreAllMocks())
  const picked = () => useMeetingStore.getState().startCollections.map(({ name }) => name)
  render(<LiveChips>{null}</LiveChips>)
  const add = page.getByRole('button', { name: 'Add to collection' })

  await add.click()
  // No new one is made of the name of one that is still to be listed.
  await userEvent.keyboard('bri{Enter}')
  listed.resolve(Response.json({ projects: [{ id: 'bridge', name: 'Bridge', slug: 'bridge', aliases: [] }] }))
  const bridge = page.getByRole('button', { name: 'Bridge' })
  await expect.element(bridge).toBeVisible()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toBeVisible()
  expect(picked()).toEqual([])
  await userEvent.keyboard('{Enter}')
  await expect.poll(picked).toEqual(['Bridge'])
  // Index 1 is the second attempt, as the failed one was recorded too.
  expect(await cloud.requestsOf('POST')[1]?.json()).toEqual({ projectId: 'bridge', on: true })

  // Offline, Enter takes the collection off again in the store alone: the count of POST requests
  // stays at 2.
  useMeetingStore.setState({ isOfflineMode: true })
  await userEvent.keyboard('{Enter}{Escape}')
  await expect.element(add).toHaveFocus()
  expect([picked(), cloud.requestsOf('POST').length]).toEqual([[], 2])

  // The reply is held back so that the meeting can change from m1 to m2 while the request is under
  // way. Its late success must not put the collection into m2.
  let reply = (_response: Response) => {}
  const late = new Promise<Response>((resolve) => {
    reply = resolve
  })
  cloud.answer('POST /streaming/session/s1/collections', () => late)
  useMeetingStore.setState({ isOfflineMode: false, meetingSessionId: 'm1' })
  await add.click()
  await bridge.click()
  await expect.element(bridge).toHaveAttribute('aria-busy')
  useMeetingStore.setState({ meetingSessionId: 'm2' })
  reply(Response.json({ success: true }))
  await expect.element(bridge).not.toHaveAttribute('aria-busy')
  expect(picked()).toEqual([])
})
