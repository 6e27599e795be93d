import { useFocusAfter } from '@renderer/components/page/use-focus-after'
import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { hardDeleteDiscard, undoDiscard } from '@renderer/meeting/session/discard'
import { SECOND } from '@shared/time/durations'
import { useState } from 'react'
import { PageToast } from '../notices/PageToast'
import { windowWords } from '../words'

const UNDO_TIMEOUT_MS = 5 * SECOND

/** Mounted above the routed page: whoever goes on elsewhere meanwhile still wants the recording deleted. */
export function DiscardUndoToast() {
  const { t } = useT(windowWords)
  const [isDecided, setIsDecided] = useState(false)
  useFocusAfter()
  const decide = (act: () => Promise<void>) => () => {
    setIsDecided(true)
    void act()
  }
  if (isDecided) return null
  return (
    <PageToast message={t('exitDiscarded')} timeoutMs={UNDO_TIMEOUT_MS} onTimeout={decide(hardDeleteDiscard)}>
      <Button autoFocus size="sm" onClick={decide(undoDiscard)}>
        {t('exitUndo')}
      </Button>
    </PageToast>
  )
}
