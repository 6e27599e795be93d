import { useT } from '@renderer/lib/i18n'
import type { Transcript } from '@renderer/lib/library/entries'
import { finishedCountLine } from '@renderer/lib/library/finished-count'
import { isAwaitingTranscript, useSessions } from '@renderer/lib/library/sessions'
import { PLACES } from '@renderer/lib/navigation/places'
import { joinLine } from '@renderer/lib/progress/progress-line'
import { isLocal, type ListView } from './views'
import { libraryPageWords } from './words'

interface CountLineProps {
  view: ListView
  recordings: Transcript[]
  isProvisional: boolean
}

/** How many recordings the view holds. Like the sidebar it counts the finished ones, and names the others apart. */
export function CountLine({ view, recordings, isProvisional }: CountLineProps) {
  const { t } = useT(libraryPageWords)
  const sessions = useSessions().data ?? []
  const inCloud = recordings.filter((recording) => !isLocal(recording))
  const count = inCloud.filter(({ status }) => status === 'completed').length
  const failed = inCloud.filter(({ status }) => status === 'failed').length
  const withoutRow = view.title === PLACES.all.label ? sessions.filter(isAwaitingTranscript).length : 0
  const coming = inCloud.length - count - failed + withoutRow

  const line = joinLine(
    finishedCountLine(recordings),
    coming > 0 && t('libraryTranscribing', { count: coming }),
    failed > 0 && t('libraryFailedCount', { count: failed }),
  )
  return <span className="block min-h-5 tabular-nums">{isProvisional ? t('libraryCounting') : line}</span>
}
