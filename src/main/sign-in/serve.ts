import { auth, type OAuthBuildChannel } from '@bridge/namespaces/auth'
import * as schemas from '@bridge/schemas/auth'
import { getCloudAddresses, isLoopback } from '@main/cloud/addresses'
import { withPageTicket } from '@main/cloud/page-ticket'
import { successReply } from '@main/replies'
import { serve } from '@main/serve'
import { setCurrentAccessToken, setCurrentUserId } from '@main/session'
import { getShell } from '@main/shell'
import { getMainWindow } from '@main/window/main-window'
import { createLogger } from '@node/log'
import { AppError, errorMessage } from '@shared/errors'
import type { ShellWindow } from '@shell/api'
import * as z from 'zod'
import {
  endAttempt,
  fieldsOf,
  getOpenAttempt,
  openAttempt,
  receiveCallbackAddress,
  type SignInOutcome,
} from './attempt'
import { startOAuthCallbackServer } from './callback-server'
import { getOfflineAuthState } from './offline-grace'
import { cacheToken, clearCachedToken } from './token-cache'

const log = createLogger('OAuth')

export function startSignIn(): void {
  serve(auth, {
    setCurrentUser: { args: [z.string().nullable().catch(null)], run: (_, userId) => setCurrentUserId(userId) },
    setToken: {
      args: [schemas.accessToken.nullable().catch(null)],
      run: successReply(async (_, request) => {
        const token = request?.token || null
        setCurrentAccessToken(token)
        await cacheToken(token, request?.expiresAt ?? null)
      }),
    },
    clearCachedToken,
    getOfflineState: successReply(async () => ({ state: await getOfflineAuthState() })),
    getOAuthRedirectUrl: async () => ({ ...(await startAttempt()), build: getOAuthBuildChannel() }),
    openOAuth: {
      args: [z.string()],
      run: successReply(async (_, url) => getShell().outside.openUrl(await withPageTicket(parseSignInAddress(url)))),
    },
    startInAppAuth: {
      args: [z.string()],
      run: successReply(
        async (_, url) => {
          const outcome = await openInAppAuth(getMainWindow(), await withPageTicket(parseSignInAddress(url)))
          if (!outcome) return { success: false, cancelled: true }
          return 'error' in outcome ? { success: false, ...outcome } : outcome
        },
        (error) => ({ error: errorMessage(error) || 'Authentication failed' }),
      ),
    },
  })
}

/** The link is only the fallback: a browser asks before it opens one, and that question often goes unanswered. */
async function startAttempt(): Promise<{ url: string; isLocalhost: boolean }> {
  try {
    const { redirectUrl } = await startOAuthCallbackServer()
    log.info('Using localhost redirect:', redirectUrl.origin + redirectUrl.pathname)
    return { url: redirectUrl.href, isLocalhost: true }
  } catch (error) {
    log.error('auth:get-oauth-redirect-url failed:', error)
    return { url: openAttempt('quorvel://auth/callback').redirectUrl.href, isLocalhost: false }
  }
}

function getOAuthBuildChannel(): OAuthBuildChannel {
  const { isWindowsStore, isMacAppStore } = getShell().app
  return isWindowsStore || isMacAppStore ? 'store' : 'installer'
}

/** Plain http only on this computer: in development, or for the cloud service that runs here. */
function parseSignInAddress(text: string): string {
  const url = URL.parse(text)
  if (url?.protocol === 'https:') return url.href
  const isOnThisComputer = url?.protocol === 'http:' && isLoopback(url)
  if (isOnThisComputer && (!getShell().app.isPackaged || url.origin === getCloudAddresses().webUrl)) return url.href
  throw new AppError('BAD_INPUT', 'A sign-in address must begin with https')
}

/**
 * Runs the open attempt in a window of our own, for builds that may not leave the application. Null when the person
 * closes the window, or the attempt ends without an outcome.
 */
function openInAppAuth(parent: ShellWindow | null, url: string): Promise<SignInOutcome | null> {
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
