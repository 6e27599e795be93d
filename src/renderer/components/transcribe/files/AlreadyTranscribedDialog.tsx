import type { PriorCompletedJob } from '@bridge/namespaces/offline/hub'
import { Button } from '@renderer/components/ui/Button'
import { DialogClose } from '@renderer/components/ui/Dialog'
import { QuestionDialog } from '@renderer/components/ui/QuestionDialog'
import { formatDate } from '@renderer/lib/dates'
import { useEffectiveUiLanguage, useT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import { useNavigate } from 'react-router'
import { importWords } from '../words'

interface AlreadyTranscribedDialogProps {
  name: string
  prior: PriorCompletedJob
  onClose(): void
  onTranscribeAgain(): void
}

export function AlreadyTranscribedDialog({ name, prior, onClose, onTranscribeAgain }: AlreadyTranscribedDialogProps) {
  const { t } = useT(importWords)
  const navigate = useNavigate()
  const date = formatDate(prior.completedAt ?? prior.enqueuedAt, 'full', useEffectiveUiLanguage())
  return (
    <QuestionDialog
      title={t('uploadAlreadyTitle')}
      description={t('uploadAlreadyBody', { name, date })}
      onOpenChange={onClose}
    >
      <DialogClose asChild>
        <Button variant="ghost">{t('importCancel')}</Button>
      </DialogClose>
      <Button onClick={() => navigate(PLACES.all.href)}>{t('uploadAlreadyOpen')}</Button>
      <Button variant="main" onClick={onTranscribeAgain}>
        {t('uploadAgain')}
      </Button>
    </QuestionDialog>
  )
}
