import type { DevToolsSession } from '@node/browser/devtools'

/**
 * The page script makes the browser ask before a document goes. When it goes for a reload we say yes; otherwise the
 * person is closing the window, and we say no and let the window decide.
 */
export function catchCloseRequests(session: DevToolsSession, frameId: string, onCloseRequest: () => void): void {
  let isNavigating = false
  const note = (frame: string, navigating: boolean) => {
    if (frame === frameId) isNavigating = navigating
  }
  session.on('Page.frameRequestedNavigation', (event) => note(event.frameId, event.reason === 'reload'))
  session.on('Page.frameStartedNavigating', (event) => note(event.frameId, !/sameDocument/i.test(event.navigationType)))
  session.on('Page.frameNavigated', ({ frame }) => note(frame.id, false))
  session.on('Page.frameStoppedLoading', (event) => note(event.frameId, false))

  session.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type !== 'beforeunload') return
    session.post('Page.handleJavaScriptDialog', { accept: isNavigating })
    if (!isNavigating) onCloseRequest()
  })
}
