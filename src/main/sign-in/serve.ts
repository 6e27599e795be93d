import { auth, type OAuthBuildChannel } from '@bridge/namespaces/auth'
import * as schemas from '@bridge/schemas/auth'
import { getCloudAddresses } from '@main/cloud/addresses'
import { withPageTicket } from '@main/cloud/page-ticket'
import { successReply } from '@main/replies'
import { serve } from '@main/serve'
import { setCurrentAccessToken, setCurrentUserId } from '@main/session'
import { getShell } from '@main/shell'
import { getMainWindow } from '@main/window/main-window'
import { createLogger } from '@node/log'
import { AppError, errorMessage } from '@shared/errors'
import * as z from 'zod'
import { openAttempt } from './attempt'
import { startOAuthCallbackServer } from './callback-server'
import { openInAppAuth } from './in-app-window'
import { getOfflineAuthState } from './offline-grace'
import { cacheToken, clearCachedToken } from './token-cache'

const log = createLogger('OAuth')

const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '[::1]']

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
  const isLoopback = url?.protocol === 'http:' && LOOPBACK_HOSTS.includes(url.hostname)
  if (isLoopback && (!getShell().app.isPackaged || url.origin === getCloudAddresses().webUrl)) return url.href
  throw new AppError('BAD_INPUT', 'A sign-in address must begin with https')
}
