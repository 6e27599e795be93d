import type { QueueJobView } from '@bridge/namespaces/offline/queue'
import { launchValues } from '@renderer/lib/desktop'
import { isSentence } from '@renderer/lib/errors'
import { getT } from '@renderer/lib/i18n'
import { localModeWords } from './words'

const CUT_SHORT = 'app restarted during processing'

/** Also true of a job that the end of the last run cut short: it is marked failed at the next start. */
export function failedInThisRun({ status, completedAt }: QueueJobView): boolean {
  return status === 'failed' && (completedAt ?? 0) >= launchValues.startedAt
}

export function wasCutShortByLastRun(job: QueueJobView): boolean {
  return job.errorMessage === CUT_SHORT && failedInThisRun(job)
}

/** What to tell the person about a failed transcription. Most failures arrive as a sentence with the way out. */
export function describeJobFailure(errorMessage: string | null): string {
  const { t } = getT(localModeWords)
  const text = errorMessage ?? ''
  if (text.startsWith('Audio file not found')) return t('localJobFileGone')
  if (text === CUT_SHORT) return t('localJobCutShort')
  return isSentence(text) ? text : t('localJobFailed')
}
