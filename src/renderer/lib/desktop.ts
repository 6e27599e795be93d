import type { DesktopAPI } from '@bridge/contract'
import { createDesktopAPI } from '@bridge/create-desktop-api'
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
}

/** The main process. In a page opened without the shell nothing is served and nothing is ever pushed. */
export const desktop: DesktopAPI =
  installed.desktopAPI ??
  createDesktopAPI({
    launchValues,
    request: (channel) => Promise.reject(new AppError(NO_HANDLER, `No desktop shell serves ${channel}`)),
    send: () => {},
    receive: () => {},
    nameFile: () => '',
    takeFile: () => undefined,
  })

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
