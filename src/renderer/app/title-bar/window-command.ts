import { logFailure } from '@renderer/lib/desktop'

/** The window shows by itself what a command did, so there is nothing to wait for and a failure is only logged. */
export function commandWindow(request: Promise<unknown>): void {
  request.catch(logFailure('[TitleBar] the window did not follow:'))
}
