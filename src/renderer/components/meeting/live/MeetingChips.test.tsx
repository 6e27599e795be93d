import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { render } from '@test/pages/render'
import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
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
