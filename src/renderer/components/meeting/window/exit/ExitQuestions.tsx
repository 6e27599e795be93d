import { Button } from '@renderer/components/ui/Button'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { QuestionDialog } from '@renderer/components/ui/QuestionDialog'
import { useT } from '@renderer/lib/i18n'
import { startDiscard } from '@renderer/meeting/session/discard'
import { confirmStopAndEnhance } from '@renderer/meeting/session/exit-choice'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { clockText } from '@shared/time/clock'
import { windowWords } from '../words'

interface QuestionProps {
  onCancel(): void
  onConfirm(): void
}

/** What an exit choice asks before it acts. The recording goes on meanwhile. */
export function ExitQuestions() {
  const question = useMeetingSession((session) => session.question)
  const close = () => useMeetingSession.setState({ question: null })
  if (!question) return null
  if (question.kind === 'discard') return <DiscardConfirmModal onCancel={close} onConfirm={startDiscard} />
  return <ShortRecordingConfirmModal onCancel={close} onConfirm={() => confirmStopAndEnhance(question.from)} />
}

function DiscardConfirmModal({ onCancel, onConfirm }: QuestionProps) {
  const { t } = useT(windowWords)
  const duration = clockText(useMeetingStore((meeting) => meeting.duration))
  return (
    <ConfirmDialog
      open
      variant="destructive"
      title={t('exitDiscardTitle')}
      description={t('exitDiscardBody', { duration })}
      cancelText={t('exitDiscardKeep')}
      confirmText={t('exitDiscardConfirm')}
      onOpenChange={onCancel}
      onConfirm={onConfirm}
    />
  )
}

/** Nothing is lost by confirming, so Enter does. */
function ShortRecordingConfirmModal({ onCancel, onConfirm }: QuestionProps) {
  const { t } = useT(windowWords)
  const duration = clockText(useMeetingStore((meeting) => meeting.duration))
  return (
    <QuestionDialog title={t('exitShortTitle')} description={t('exitShortBody', { duration })} onOpenChange={onCancel}>
      <Button onClick={onCancel}>{t('exitKeepRecording')}</Button>
      <Button autoFocus variant="main" onClick={onConfirm}>
        {t('exitShortConfirm')}
      </Button>
    </QuestionDialog>
  )
}
