import type { PriorCompletedJob } from '@bridge/namespaces/offline/hub'
import { Button } from '@renderer/components/ui/Button'
import { DialogClose } from '@renderer/components/ui/Dialog'
import { QuestionDialog } from '@renderer/components/ui/QuestionDialog'
import { formatDate } from '@renderer/lib/dates'
import { useEffectiveUiLanguage, useT } from '@renderer/lib/i18n'
import { openRecording } from '@renderer/lib/navigation/open-recording'
import { PLACES } from '@renderer/lib/navigation/places'
import { useNavigate } from 'react-router'
import type { CloudDedupHit } from '../cloud/upload-media'
import { importWords } from '../words'
import { relativeTime } from './relative-time'

interface DuplicateUploadDialogProps {
  name: string
  hit: CloudDedupHit
  onClose(): void
  onUploadAgain(): void
}

/** Uploading again is never the first button, which has the focus. */
export function DuplicateUploadDialog({ name, hit, onClose, onUploadAgain }: DuplicateUploadDialogProps) {
  const { t } = useT(importWords)
  const navigate = useNavigate()
  const { possibleDuplicate, transcriptId, uploadedAt } = hit
  const when = relativeTime(uploadedAt, useEffectiveUiLanguage())
  const open = () => (transcriptId ? openRecording(navigate, transcriptId) : void navigate(PLACES.all.href))
  return (
    <QuestionDialog
      title={t(possibleDuplicate ? 'dedupTitle' : 'uploadAlreadyTitle')}
      description={t(when ? 'dedupBody' : 'dedupHeldBody', { name, when })}
      hideClose={!possibleDuplicate}
      onOpenChange={onClose}
    >
      {!possibleDuplicate && (
        <DialogClose asChild>
          <Button variant="ghost">{t('importCancel')}</Button>
        </DialogClose>
      )}
      <Button onClick={open}>{t(transcriptId ? 'dedupOpenTranscript' : 'uploadAlreadyOpen')}</Button>
      <DialogClose asChild>
        <Button variant="main" onClick={onUploadAgain}>
          {t(possibleDuplicate ? 'dedupUploadAgain' : 'uploadAgain')}
        </Button>
      </DialogClose>
    </QuestionDialog>
  )
}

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
