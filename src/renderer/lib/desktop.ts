import type { DesktopAPI } from '@bridge/contract'
import type { BridgeGlobals } from '@bridge/install'
import { AppError, errorCode } from '@shared/errors'
import type { LaunchValues } from '@shared/launch-values'
import { NO_HANDLER } from '@shared/page-transport'
import { type IpcResult, NO_USER } from '@shared/results'

const installed = globalThis as Partial<BridgeGlobals>

export const launchValues: LaunchValues = installed.desktopLaunchValues ?? {
  platform: 'linux',
  appVersion: 'unknown',
  runId: 'no-shell',
  startedAt: Date.now(),
  systemLanguages: [...navigator.languages],
  cloud: { apiUrl: location.origin, webUrl: location.origin },
  crashReportsEnabled: true,
  isFrameless: false,
  canStayOnTop: false,
  hasOverlays: false,
  hasGlobalShortcuts: false,
}

/** The main process. */
export const desktop: DesktopAPI = installed.desktopAPI ?? createUnservedDesktop()

/**
 * For a page opened without the shell: nothing is served and nothing is ever pushed. It goes by the names of the
 * operations, because the contract is in the bridge script, and each page would load it a second time.
 */
export function createUnservedDesktop(): DesktopAPI {
  const entries: Record<string, unknown> = {
    platform: launchValues.platform,
    crashReportsEnabledAtLaunch: launchValues.crashReportsEnabled,
  }
  // Each is made once: an effect that depends on one runs again when it is another.
  const entryNamed = (name: string): unknown => {
    entries[name] ??= new Proxy(() => {}, {
      get: (_, child) => entryNamed(String(child)),
      apply() {
        if (/^(on[A-Z]|subscribe$)/.test(name)) return () => {}
        const refusal = Promise.reject(new AppError(NO_HANDLER, `No desktop shell serves ${name}`))
        // Nobody awaits a message that has no reply.
        refusal.catch(() => {})
        return refusal
      },
    })
    return entries[name]
  }
  return entryNamed('desktop') as DesktopAPI
}

/** True when a request failed only because nothing serves it here: show the neutral state, report nothing. */
export function isUnserved(error: unknown): boolean {
  return errorCode(error) === NO_HANDLER
}

/** The `catch` of a request whose failure only belongs in the log. */
export function logFailure(message: string): (error: unknown) => null {
  return (error) => {
    if (!isUnserved(error)) console.warn(message, error)
    return null
  }
}

/** What a read found: `nothing` where nobody is signed in or nothing serves it. Any other refusal is thrown. */
export async function answerOf<Answer>(
  request: Promise<IpcResult<Answer>>,
  failure: string,
  nothing: Answer,
): Promise<Answer> {
  const reply = await request.catch((error: unknown) => {
    if (isUnserved(error)) return NO_USER
    throw error
  })
  if (reply.ok) return reply
  if (reply.code === NO_USER.code) return nothing
  throw new Error(`${failure} (${reply.code})`)
}
