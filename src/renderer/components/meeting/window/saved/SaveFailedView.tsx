import { CopyButton } from '@renderer/components/markdown/CopyButton'
import { EnhancedNotesEditor } from '@renderer/components/notes/editors'
import { Card } from '@renderer/components/ui/Card'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { meetingSaveService } from '@renderer/meeting/save/service'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { getMeetingNotes } from '@renderer/meeting/state/notes'
import { RecoveryBanner } from '../../banners/recovery/RecoveryBanner'
import { windowWords } from '../words'
import { EndedMeeting } from './EndedMeeting'
import { NewMeetingButton } from './NewMeetingButton'

/** Says what is safe, and keeps the person's notes in sight. */
export function SaveFailedView() {
  const { t } = useT(windowWords)
  const errorMessage = useMeetingStore((meeting) => meeting.errorMessage)
  const canRetry = useMeetingSession((session) => session.canRetrySave)
  const notes = getMeetingNotes()

  return (
    <EndedMeeting actions={<NewMeetingButton />}>
      <div className="-mb-5">
        <NotificationBanner
          className="mb-5"
          intent="error"
          title={t('meetingAppNotSaved')}
          body={errorMessage}
          action={canRetry ? { label: t('meetingAppTryAgain'), onClick: retrySave } : undefined}
        />
        {/* A sound in which no words were heard can be transcribed anew. */}
        {!canRetry && <RecoveryBanner isStaying />}
      </div>
      {notes.trim() && (
        <Card>
          <div className="flex items-center justify-between">
            <h2 className="font-strong text-head">{t('meetingAppYourNotes')}</h2>
            <CopyButton markdown content={notes} tooltip={t('meetingAppCopyNotes')} />
          </div>
          <EnhancedNotesEditor readOnly content={notes} label={t('meetingAppYourNotes')} />
        </Card>
      )}
    </EndedMeeting>
  )
}

function retrySave(): void {
  const { meetingSessionId } = useMeetingStore.getState()
  if (meetingSessionId)
    meetingSaveService.manualRetry(meetingSessionId).catch(logFailure('[Meeting] The retry failed:'))
}
