import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { render } from '@test/pages/render'
import { expect, onTestFinished, test } from 'vitest'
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
  expect(container.textContent).toBe('Cloud')

  useMeetingStore.setState({ isOfflineMode: true, micDeviceLabel: 'Microphone (Shure MV6) (14ed:1026)' })
  await expect.poll(() => container.textContent).toBe('Mic: Shure MV6This computer')
  await userEvent.tab()
  await expect.element(page.getByRole('tooltip')).toHaveTextContent('Microphone (Shure MV6) (14ed:1026)')
})

test('a meeting that stays on this computer can be put into a collection while it runs', async () => {
  onTestFinished(useMeetingStore.getState().reset)
  const cloud = fakeCloud()
  await storeSession()
  cloud.answer('GET /projects', json({ projects: [{ id: 'bridge', name: 'Bridge', slug: 'bridge', aliases: [] }] }))
  render(<LiveChips>{null}</LiveChips>)
  const add = page.getByRole('button', { name: 'Add to collection' })
  expect(add.elements()).toEqual([])

  useMeetingStore.setState({ isOfflineMode: true })
  await add.click()
  await userEvent.keyboard('bridge{Enter}{Escape}')
  await expect.element(add).toHaveFocus()
  expect(useMeetingStore.getState().startCollections).toMatchObject([{ id: 'bridge', name: 'Bridge' }])
})
