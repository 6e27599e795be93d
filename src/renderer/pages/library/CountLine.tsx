import { useT } from '@renderer/lib/i18n'
import type { Transcript } from '@renderer/lib/library/entries'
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
  const local = recordings.length - inCloud.length
  const count = inCloud.filter(({ status }) => status === 'completed').length
  const failed = inCloud.filter(({ status }) => status === 'failed').length
  const withoutRow = view.title === PLACES.all.label ? sessions.filter(isAwaitingTranscript).length : 0
  const coming = inCloud.length - count - failed + withoutRow

  function finished() {
    if (count === 0) return local > 0 && t('libraryCountLocal', { count: local })
    return local > 0 ? t('libraryCountWithLocal', { count, local }) : t('libraryCount', { count })
  }

  const line = joinLine(
    finished(),
    coming > 0 && t('libraryTranscribing', { count: coming }),
    failed > 0 && t('libraryFailedCount', { count: failed }),
  )
  return <span className="block min-h-5 tabular-nums">{isProvisional ? t('libraryCounting') : line}</span>
}
