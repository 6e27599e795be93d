import { Button } from '@renderer/components/ui/Button'
import { QuestionDialog } from '@renderer/components/ui/QuestionDialog'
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
    <QuestionDialog
      title={t('enhanceFailedTitle')}
      description={`${t('enhanceFailedSafe')} ${friendlyError}`}
      onOpenChange={keepRaw}
    >
      <Button variant="ghost" onClick={() => onChoice('save_as_is')}>
        {t('enhanceFailedSaveAsIs')}
      </Button>
      <Button onClick={keepRaw}>{t('enhanceFailedKeepRaw')}</Button>
      <Button autoFocus variant="main" onClick={() => onChoice('retry')}>
        {t('enhanceFailedRetry')}
      </Button>
    </QuestionDialog>
  )
}
