import type { DevToolsSession } from '@node/browser/devtools'
import type { PausedRequest } from '@node/browser/protocol'

/** The browser captures without a question, and our script cannot guard frames that have a process of their own. */
const NO_SCREEN_CAPTURE = { name: 'Permissions-Policy', value: 'display-capture=()' }

interface NavigationRules {
  mayGoTo(url: string): boolean
  isForeign: boolean
}

/** Asks before each request of the main frame, redirects included. A refused one leaves the page as it is. */
export function guardNavigation(session: DevToolsSession, frameId: string, rules: NavigationRules): void {
  session.post('Fetch.enable', {
    patterns: ['Request', 'Response'].map((requestStage) => ({ resourceType: 'Document', requestStage })),
  })
  session.on('Fetch.requestPaused', (paused) => {
    const { requestId, responseStatusCode: responseCode, responseHeaders = [] } = paused
    const isMainFrame = paused.frameId === frameId
    if (isMainFrame && !mayGoOn(paused, rules.mayGoTo)) {
      session.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    } else if (isMainFrame && rules.isForeign && responseCode) {
      const headers = [...responseHeaders, NO_SCREEN_CAPTURE]
      session.post('Fetch.continueResponse', { requestId, responseCode, responseHeaders: headers })
    } else {
      session.post('Fetch.continueRequest', { requestId })
    }
  })
}

function mayGoOn(paused: PausedRequest, mayGoTo: (url: string) => boolean): boolean {
  const { request, responseStatusCode: status, responseErrorReason, responseHeaders } = paused
  if (!status && !responseErrorReason) return mayGoTo(request.url + (request.urlFragment ?? ''))

  // A redirect to another scheme becomes no request: the browser would offer to start a program for it.
  const isRedirect = status !== undefined && status >= 300 && status < 400
  const location = responseHeaders?.find(({ name }) => name.toLowerCase() === 'location')?.value
  if (!isRedirect || !location || !URL.canParse(location) || /^https?:/i.test(location)) return true
  mayGoTo(location)
  return false
}
