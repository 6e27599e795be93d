import { notifications } from '@bridge/namespaces/notifications'
import { onTestFinished, vi } from 'vitest'
import { fakeDesktop } from './fake-desktop'

/** The person is in another program, and hears of it in the system's notifications. Returns their titles. */
export function lookElsewhere(): () => string[] {
  const focus = vi.spyOn(document, 'hasFocus').mockReturnValue(false)
  onTestFinished(() => focus.mockRestore())
  fakeDesktop.handle(notifications.show, () => {})
  return () => fakeDesktop.callsOf(notifications.show).map(([title]) => title)
}
