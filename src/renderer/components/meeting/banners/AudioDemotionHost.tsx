import { Button } from '@renderer/components/ui/Button'
import { QuestionDialog } from '@renderer/components/ui/QuestionDialog'
import { useT } from '@renderer/lib/i18n'
import { type AudioQuestion, confirmAudioDemotion, useAudioQuestions } from '@renderer/meeting/save/audio-questions'
import type { AudioDemotionChoice, AudioDemotionReason } from '@renderer/meeting/save/events'
import { useRef } from 'react'
import { saveBannerWords } from './save-words'

/** The one place that asks what becomes of a meeting whose sound was not found, on whatever page the person is. */
export function AudioDemotionHost() {
  const question = useAudioQuestions(({ pendingAudioDecisions }) => pendingAudioDecisions[0])
  if (!question) return null
  const { sessionId } = question
  return (
    <AudioDemotionModal
      key={sessionId}
      {...question}
      onChoice={(choice) => confirmAudioDemotion(sessionId, { choice })}
    />
  )
}

function copyForReason(reason: AudioDemotionReason) {
  const subject = reason === 'lookup_failed' ? 'meetingDialogAudioLookupFailed' : 'meetingDialogAudioLost'
  return { title: `${subject}Title`, body: `${subject}Body`, recoverLabel: `${subject}Recover` } as const
}

/** The question closes only with an answer. The focus starts on the one that gives nothing up. */
function AudioDemotionModal({
  title,
  reason,
  isRepeated,
  onChoice,
}: AudioQuestion & { onChoice(choice: AudioDemotionChoice['choice']): void }) {
  const { t } = useT(saveBannerWords)
  const copy = copyForReason(reason)
  const recover = useRef<HTMLButtonElement>(null)
  return (
    <QuestionDialog
      title={t(copy.title)}
      description={`${isRepeated ? `${t('meetingDialogAudioStillMissing')} ` : ''}${t(copy.body, { title })}`}
      className="max-w-135"
      onOpenAutoFocus={(event) => {
        event.preventDefault()
        recover.current?.focus()
      }}
    >
      <Button variant="danger" className="me-auto" onClick={() => onChoice('discard')}>
        {t('meetingDialogAudioDiscard')}
      </Button>
      <Button ref={recover} onClick={() => onChoice('recover')}>
        {t(copy.recoverLabel)}
      </Button>
      <Button variant="main" onClick={() => onChoice('transcript_only')}>
        {t('meetingDialogAudioTranscriptOnly')}
      </Button>
    </QuestionDialog>
  )
}
