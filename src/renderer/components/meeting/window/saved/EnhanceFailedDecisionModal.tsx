import { Button } from '@renderer/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { useT } from '@renderer/lib/i18n'
import type { EnhanceFailedChoice } from '@renderer/meeting/session/enhance-failure'
import { SECOND } from '@shared/time/durations'
import { useEffect, useEffectEvent } from 'react'
import { windowWords } from '../words'

const ANSWER_TIMEOUT_MS = 30 * SECOND

interface EnhanceFailedDecisionModalProps {
  friendlyError: string
  onChoice(choice: EnhanceFailedChoice): unknown
}

/** Escape, and no answer at all, keep the person's own notes. */
export function EnhanceFailedDecisionModal({ friendlyError, onChoice }: EnhanceFailedDecisionModalProps) {
  const { t } = useT(windowWords)
  const keepRaw = () => onChoice('keep_raw')
  const onTimeout = useEffectEvent(keepRaw)
  useEffect(() => {
    const timer = setTimeout(() => onTimeout(), ANSWER_TIMEOUT_MS)
    return () => clearTimeout(timer)
  }, [])

  return (
    <Dialog open onOpenChange={keepRaw}>
      <DialogContent role="alertdialog" hideClose>
        <DialogHeader>
          <DialogTitle>{t('enhanceFailedTitle')}</DialogTitle>
          <DialogDescription>
            {t('enhanceFailedSafe')} {friendlyError}
          </DialogDescription>
        </DialogHeader>
        <DialogFooter>
          <Button variant="ghost" onClick={() => onChoice('save_as_is')}>
            {t('enhanceFailedSaveAsIs')}
          </Button>
          <Button onClick={keepRaw}>{t('enhanceFailedKeepRaw')}</Button>
          <Button autoFocus variant="main" onClick={() => onChoice('retry')}>
            {t('enhanceFailedRetry')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
