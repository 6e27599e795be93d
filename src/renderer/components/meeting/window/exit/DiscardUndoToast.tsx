import { Button } from '@renderer/components/ui/Button'
import { Spinner } from '@renderer/components/ui/Spinner'
import { useT } from '@renderer/lib/i18n'
import { SECOND } from '@shared/time/durations'
import { useState } from 'react'
import { PageToast } from '../notices/PageToast'
import { windowWords } from '../words'

const UNDO_TIMEOUT_MS = 5 * SECOND

interface DiscardUndoToastProps {
  onUndo(): unknown
  onHardDelete(): unknown
}

/** Calls exactly one of the two. */
export function DiscardUndoToast({ onUndo, onHardDelete }: DiscardUndoToastProps) {
  const { t } = useT(windowWords)
  const [isDecided, setIsDecided] = useState(false)
  const decide = (act: () => unknown) => () => {
    setIsDecided(true)
    act()
  }
  // The engine on this computer may take some seconds to stop.
  if (isDecided) return <Spinner className="m-auto text-tx2" />
  return (
    <PageToast message={t('exitDiscarded')} timeoutMs={UNDO_TIMEOUT_MS} onTimeout={decide(onHardDelete)}>
      <Button autoFocus size="sm" onClick={decide(onUndo)}>
        {t('exitUndo')}
      </Button>
    </PageToast>
  )
}
