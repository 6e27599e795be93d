import { auth, type OAuthBuildChannel } from '@bridge/namespaces/auth'
import { getCloudAddresses } from '@main/cloud/addresses'
import { createLogger } from '@main/log'
import { serve } from '@main/serve'
import { setCurrentAccessToken, setCurrentUserId } from '@main/session'
import { getShell } from '@main/shell'
import { getMainWindow } from '@main/window/main-window'
import { AppError, errorMessage } from '@shared/errors'
import { isNonEmptyText } from '@shared/json'
import type { IpcSuccessResult } from '@shared/results'
import { openAttempt } from './attempt'
import { startOAuthCallbackServer } from './callback-server'
import { openInAppAuth } from './in-app-window'
import { getOfflineAuthState } from './offline-grace'
import { cacheToken, clearCachedToken } from './token-cache'

const log = createLogger('OAuth')

const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '[::1]']

export function serveSignIn(): void {
  serve(auth, {
    setCurrentUser: (_caller, userId) => setCurrentUserId(isNonEmptyText(userId) ? userId : null),
    setToken: async (_caller, request) => {
      const token = isNonEmptyText(request?.token) ? request.token : null
      setCurrentAccessToken(token)
      await cacheToken(token, request?.expiresAt ?? null)
      return { success: true }
    },
    clearCachedToken,
    getOfflineState: () =>
      reportingFailure('auth:get-offline-state failed:', async () => ({
        success: true,
        state: await getOfflineAuthState(),
      })),
    getOAuthRedirectUrl: async () => ({ ...(await startAttempt()), build: getOAuthBuildChannel() }),
    openOAuth: (_caller, url) =>
      reportingFailure('auth:open-oauth failed:', async () => {
        await getShell().outside.openUrl(parseSignInAddress(url))
        return { success: true }
      }),
    startInAppAuth: (_caller, url) =>
      reportingFailure('[AuthWindow] IPC error:', async () => {
        const outcome = await openInAppAuth(getMainWindow(), parseSignInAddress(url))
        if (!outcome) return { success: false, cancelled: true }
        return 'error' in outcome ? { success: false, ...outcome } : { success: true, ...outcome }
      }),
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

async function reportingFailure<const Reply>(
  logLine: string,
  work: () => Promise<Reply>,
): Promise<Reply | Extract<IpcSuccessResult, { success: false }>> {
  try {
    return await work()
  } catch (error) {
    log.error(logLine, error)
    return { success: false, error: errorMessage(error) || 'Authentication failed' }
  }
}
