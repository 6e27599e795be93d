import { desktop, logFailure } from '@renderer/lib/desktop'
import { SECOND } from '@shared/time/durations'
import { useEffect } from 'react'

/** What goes by itself so soon is no news to somebody in a call. */
const PASSING_MS = 5 * SECOND

/** For somebody who is in another program. A click shows the window, at `navigate` if given. */
export function tellOutside(title: string, body = '', navigate?: string): void {
  if (document.hasFocus()) return
  const shown = desktop.notifications.show(title, body, { navigate })
  shown.catch(logFailure('[Notify] not told outside:'))
}

/** Tells outside, too, what a banner says for longer than a moment. Null while it says nothing. */
export function useToldOutside(title: string | null): void {
  useEffect(() => {
    if (title === null) return
    const timer = setTimeout(() => tellOutside(title), PASSING_MS)
    return () => clearTimeout(timer)
  }, [title])
}
