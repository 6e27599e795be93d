import type { Translator } from '@renderer/lib/i18n'
import { copiesOf } from '@shared/recordings/copies'
import type { Transcript } from './entries'
import type { libraryWords } from './words'

/** "12 recordings, plus 2 only on this computer". Like the sidebar it counts the finished ones. Null for none. */
export function finishedCountLine(
  recordings: readonly Transcript[],
  t: Translator<typeof libraryWords>['t'],
): string | null {
  const inAccount = recordings.filter((recording) => copiesOf(recording).inAccount)
  const local = recordings.length - inAccount.length
  const count = inAccount.filter(({ status }) => status === 'completed').length
  if (count === 0) return local > 0 ? t('libraryCountLocal', { count: local }) : null
  return local > 0 ? t('libraryCountWithLocal', { count, local }) : t('libraryCount', { count })
}
