import { desktop, logFailure } from '@renderer/lib/desktop'
import { commonWords, getT } from '@renderer/lib/i18n'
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

/** Most systems cut a title off after some words. */
export function tellSentenceOutside(text: string): void {
  tellOutside(getT(commonWords).t('productName'), text)
}

/** Tells outside, too, what a banner says for longer than a moment. Null while it says nothing. */
export function useToldOutside(text: string | null): void {
  useEffect(() => {
    if (text === null) return
    const timer = setTimeout(() => tellSentenceOutside(text), PASSING_MS)
    return () => clearTimeout(timer)
  }, [text])
}
