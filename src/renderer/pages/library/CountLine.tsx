import { useT } from '@renderer/lib/i18n'
import type { Transcript } from '@renderer/lib/library/entries'
import { isAwaitingTranscript, useSessions } from '@renderer/lib/library/sessions'
import { PLACES } from '@renderer/lib/navigation/places'
import { joinLine } from '@renderer/lib/progress/progress-line'
import { isLocal, type ListView } from './views'

interface CountLineProps {
  view: ListView
  recordings: Transcript[]
  isProvisional: boolean
}

/** How many recordings the view holds. It keeps its room while it has nothing to say. */
export function CountLine({ view, recordings, isProvisional }: CountLineProps) {
  const { t } = useT('desktop')
  const sessions = useSessions().data ?? []
  const coming = view.title === PLACES.all.label ? sessions.filter(isAwaitingTranscript).length : 0
  const local = recordings.filter(isLocal).length
  const count = recordings.length - local

  function counted() {
    if (count === 0) return local > 0 && t('libraryCountLocal', { count: local })
    return local > 0 ? t('libraryCountWithLocal', { count, local }) : t('libraryCount', { count })
  }

  return (
    <span className="block min-h-5 tabular-nums">
      {isProvisional
        ? t('libraryCounting')
        : joinLine(counted(), coming > 0 && t('libraryTranscribing', { count: coming }))}
    </span>
  )
}
