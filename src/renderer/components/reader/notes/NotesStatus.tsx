import { Button } from '@renderer/components/ui/Button'
import { logFailure } from '@renderer/lib/desktop'
import { commonWords, useT } from '@renderer/lib/i18n'
import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import type { AfterStopEntry } from '@renderer/meeting/after-stop/store'
import { WorkingHere } from '../Working'
import { readerNotesWords } from './words'

/** Says that the AI notes of a meeting that was just stopped are still to come, or offers another try. */
export function NotesStatus({ entry, detail }: { entry: AfterStopEntry; detail: RecordingDetail }) {
  const { t } = useT(readerNotesWords)
  const { notes, meetingSessionId } = entry
  if (notes === 'writing') {
    return (
      <WorkingHere of={detail} held={t('readerNotesAfterMeeting')}>
        {t('readerNotesWriting')}
      </WorkingHere>
    )
  }
  return notes === 'failed' && <NotesProblem text={t('readerNotesFailed')} onRetry={() => retry(meetingSessionId)} />
}

export function NotesProblem({ text, onRetry }: { text: string; onRetry(): void }) {
  const { t } = useT(commonWords)
  return (
    <p role="status" className="flex flex-wrap items-baseline gap-x-3 text-tx2">
      {text}
      <Button variant="link" onClick={() => onRetry()}>
        {t('tryAgain')}
      </Button>
    </p>
  )
}

function retry(meetingSessionId: string): void {
  import('@renderer/meeting/save/service')
    .then(({ meetingSaveService }) => meetingSaveService.retryEnhance(meetingSessionId))
    .catch(logFailure('[Reader] the notes were not asked for again:'))
}
