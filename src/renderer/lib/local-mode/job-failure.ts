import { getT } from '@renderer/lib/i18n'
import { localModeWords } from './words'

/** What to tell the person about a failed transcription. Most failures arrive as a sentence with the way out. */
export function describeJobFailure(errorMessage: string | null): string {
  const { t } = getT(localModeWords)
  const text = errorMessage ?? ''
  if (text.startsWith('Audio file not found')) return t('localJobFileGone')
  if (text === 'app restarted during processing') return t('localJobCutShort')
  return /^[A-Z].*\.$/.test(text) ? text : t('localJobFailed')
}
