import { MicPreflightError } from '@renderer/lib/audio/microphone/preflight'
import { explainError, isDiskFull } from '@renderer/lib/errors'
import { getT } from '@renderer/lib/i18n'
import { localRecorderBusyReason, localStartErrorReason } from '@renderer/lib/live/device/local-start-error'
import type { StartEngine } from '@renderer/lib/local-mode/start-engine'
import { notify } from '@renderer/lib/notify'
import { errorCode, errorMessage } from '@shared/errors'
import type { StartProblem } from './start-screen-store'
import { startWords } from './words'

const DEVICE_CODES: unknown[] = ['no-audio-source', 'system-audio-unavailable']

/** The engine on this computer fails with codes and paths, which are for the log. Of the cloud's messages, sentences are shown. */
export function describeStartFailure(error: unknown, engine: StartEngine): StartProblem {
  const { t } = getT(startWords)
  const busyReason = localRecorderBusyReason(error)
  if (busyReason) return { title: busyReason }
  // The other engine would hear no more.
  if (error instanceof MicPreflightError || DEVICE_CODES.includes(errorCode(error))) {
    return { title: t('startFailed'), body: errorMessage(error) }
  }
  if (engine === 'local') {
    const body = isDiskFull(errorMessage(error)) ? explainError(error) : undefined
    return { title: t('startFailedLocal'), body, offer: 'cloud' }
  }
  return { title: t('startFailed'), body: explainError(error, 'streaming'), offer: 'local' }
}

/** Unlike a meeting's start screen, the live view also gives the reason of a failure on this computer. */
export function describeLiveStartFailure(error: unknown, engine: StartEngine): StartProblem {
  const problem = describeStartFailure(error, engine)
  if (engine === 'cloud') return problem
  return { ...problem, title: getT(startWords).t('startFailed'), body: localStartErrorReason(error) }
}

export const FAILURE_TOAST = 'meeting-start-failed'

/** For somebody who does not see the start screen, until the next start. */
export function tellOtherPages({ title, body }: StartProblem): void {
  notify('error', title, { id: FAILURE_TOAST, body, duration: Number.POSITIVE_INFINITY })
}
