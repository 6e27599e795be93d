/*
 * Answers a message box of the running application: it finds the box's window by address, waits
 * for the message, presses the named button and returns once the window has closed.
 */
import type { RunningApp } from './running-app'

export async function answerDialog(app: RunningApp, message: string, button: string): Promise<void> {
  const dialog = await app.findPage((url) => url.includes('message-box'))
  await dialog.getByText(message).waitFor()
  // The window may close before the click returns.
  const click = dialog.getByRole('button', { name: button, exact: true }).click()
  await Promise.all([dialog.waitForEvent('close'), click.catch(() => {})])
}
