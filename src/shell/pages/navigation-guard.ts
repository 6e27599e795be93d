import type { DevToolsSession } from '@node/browser/devtools'
import type { PausedRequest } from '@node/browser/protocol'

/** Asks before each request of the main frame, redirects included. A refused one leaves the page as it is. */
export function guardNavigation(session: DevToolsSession, frameId: string, mayGoTo: (url: string) => boolean): void {
  session.post('Fetch.enable', {
    patterns: ['Request', 'Response'].map((requestStage) => ({ resourceType: 'Document', requestStage })),
  })
  session.on('Fetch.requestPaused', (paused) => {
    const { requestId } = paused
    if (paused.frameId !== frameId || mayGoOn(paused, mayGoTo)) session.post('Fetch.continueRequest', { requestId })
    else session.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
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
