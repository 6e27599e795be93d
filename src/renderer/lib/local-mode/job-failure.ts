import type { QueueJobView } from '@bridge/namespaces/offline/queue'
import { launchValues } from '@renderer/lib/desktop'
import { inOwnLanguage, sentenceIn } from '@renderer/lib/errors'
import { getT } from '@renderer/lib/i18n'
import { isWorthAnotherTry } from '@shared/failure-sentences'
import { CUT_SHORT, FILE_NOT_FOUND } from '@shared/failure-texts'
import type { IpcFailure } from '@shared/results'
import { localModeWords } from './words'

/** A failure stays listed until the application is closed, and one that is not the fault of its file until somebody acts on it. */
export function isFailureListed(job: QueueJobView): boolean {
  return job.status === 'failed' && ((isWorthAnotherTry(job.errorMessage) && job.canRetry) || endedInThisRun(job))
}

/** The end of the last run cut it short, or it found no speech model, perhaps at the start. */
export function mayHaveFailedUnheard(job: QueueJobView): boolean {
  return isWorthAnotherTry(job.errorMessage) && endedInThisRun(job)
}

/** Also true of a job that the end of the last run cut short: it is marked failed at the next start. */
function endedInThisRun({ completedAt }: QueueJobView): boolean {
  return (completedAt ?? 0) >= launchValues.startedAt
}

/** Why a transcription was not begun. When none can be, the main process says what to do, and then why. */
export function describeJobRefusal({ code, error }: Pick<IpcFailure<string>, 'code' | 'error'>): string {
  return code === 'LOCAL_ENGINE_UNAVAILABLE' ? inOwnLanguage(error) : describeJobFailure(error)
}

/** What to tell the person about a failed transcription. Most failures arrive as a sentence with the way out. */
export function describeJobFailure(errorMessage: string | null): string {
  const { t } = getT(localModeWords)
  const text = errorMessage ?? ''
  if (text.startsWith(FILE_NOT_FOUND)) return t('localJobFileGone')
  if (text === CUT_SHORT) return t('localJobCutShort')
  return sentenceIn(text) ?? t('localJobFailed')
}
