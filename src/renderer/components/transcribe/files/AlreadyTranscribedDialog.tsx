import type { PriorCompletedJob } from '@bridge/namespaces/offline/hub'
import { Button } from '@renderer/components/ui/Button'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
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
    <Dialog open onOpenChange={onClose}>
      <DialogContent role="alertdialog" hideClose>
        <DialogHeader>
          <DialogTitle>{t('uploadAlreadyTitle')}</DialogTitle>
          <DialogDescription className="wrap-anywhere">{t('uploadAlreadyBody', { name, date })}</DialogDescription>
        </DialogHeader>
        <DialogFooter>
          <DialogClose asChild>
            <Button variant="ghost">{t('importCancel')}</Button>
          </DialogClose>
          <Button onClick={() => navigate(PLACES.all.href)}>{t('uploadAlreadyOpen')}</Button>
          <Button variant="main" onClick={onTranscribeAgain}>
            {t('uploadAgain')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
