import { getShell } from '@main/shell'
import type { ShellWindow } from '@shell/api'
import { endAttempt, fieldsOf, getOpenAttempt, receiveCallbackAddress, type SignInOutcome } from './attempt'

/**
 * Runs the open attempt in a window of our own, for builds that may not leave the application. Null when the person
 * closes the window, or the attempt ends without an outcome.
 */
export function openInAppAuth(parent: ShellWindow | null, url: string): Promise<SignInOutcome | null> {
  const attempt = getOpenAttempt()
  if (!attempt) return Promise.resolve({ error: 'No sign-in was started' })

  const window = getShell().windows.create({
    content: { url },
    bounds: { width: 520, height: 720 },
    parent: parent ?? undefined,
  })
  window.page.on('will-navigate', (event, address) => {
    const target = URL.parse(address)
    if (!target || !isSamePlace(target, attempt.redirectUrl)) return
    const fields = fieldsOf(target)
    // A form post has its fields in the body: it goes on to the loopback server, which delivers them here too.
    if (!['access_token', 'error', 'error_description'].some((name) => fields.has(name))) return
    event.preventDefault()
    receiveCallbackAddress(target)
  })

  void attempt.ended.then(() => window.destroy())
  return new Promise((resolve) => {
    attempt.deliver = resolve
    window.on('closed', () => {
      if (getOpenAttempt() === attempt) endAttempt()
      resolve(null)
    })
  })
}

function isSamePlace(a: URL, b: URL): boolean {
  return a.protocol === b.protocol && a.host === b.host && a.pathname === b.pathname
}
