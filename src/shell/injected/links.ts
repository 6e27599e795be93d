import { afterThePage } from './after-the-page'
import { PAGE_ORIGIN, type Signal } from './protocol'

/**
 * Stops what would open a window, or leave for where the window may not go. The main process guards every
 * request as well, but an address with a scheme such as `mailto:` never becomes one.
 */
export function guardLinks(signal: Signal, isOwn: boolean): void {
  const openOutside = (url = '') => {
    // No other browser can reach our own pages.
    if (!url.startsWith(`${PAGE_ORIGIN}/`)) signal({ kind: 'open-link', url })
  }

  window.open = (url) => {
    if (url) openOutside(new URL(url, location.href).href)
    return null
  }

  for (const name of ['click', 'auxclick'] as const) {
    afterThePage(name, asksForWindow, (event) => {
      event.preventDefault()
      openOutside(linkOf(event)?.href)
    })
  }

  navigation.addEventListener('navigate', (event) => {
    const { url } = event.destination
    const mayLoad = isOwn ? url.startsWith(`${PAGE_ORIGIN}/`) : /^https?:/.test(url)
    if (mayLoad || isDataDownload(event)) return
    event.preventDefault()
    signal({ kind: 'leave', url })
  })
}

function isDataDownload({ downloadRequest, destination }: NavigateEvent): boolean {
  return downloadRequest !== null && /^(blob|data):/.test(destination.url)
}

function linkOf(event: Event): HTMLAnchorElement | undefined {
  return event
    .composedPath()
    .find((node): node is HTMLAnchorElement => node instanceof HTMLAnchorElement && !!node.href)
}

function asksForWindow(event: MouseEvent): boolean {
  const link = linkOf(event)
  if (!link || link.hasAttribute('download') || event.button > 1) return false
  return link.target === '_blank' || event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
}
