import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { useT } from '@renderer/lib/i18n'
import type { BlockingActivity } from '@renderer/lib/recording/blocking-activity'
import { sessionWords } from './words'

const MEETING_WORDS = {
  title: 'signOutBlockedMeetingTitle',
  recording: 'signOutBlockedMeetingRecording',
  paused: 'signOutBlockedMeetingPaused',
  saving: 'signOutBlockedMeetingSaving',
  go: 'signOutBlockedGoToMeeting',
} as const

const RECORDING_WORDS = {
  title: 'signOutBlockedRecordingTitle',
  recording: 'signOutBlockedRecording',
  paused: 'signOutBlockedRecording',
  saving: 'signOutBlockedRecordingSaving',
  go: 'signOutBlockedGoToRecording',
} as const

interface SignOutBlockedDialogProps {
  activity: BlockingActivity
  onGo: () => void
  onClose: () => void
}

export function SignOutBlockedDialog({ activity, onGo, onClose }: SignOutBlockedDialogProps) {
  const { t } = useT(sessionWords)
  const words = activity.kind === 'meeting' ? MEETING_WORDS : RECORDING_WORDS
  return (
    <ConfirmDialog
      open
      onOpenChange={onClose}
      title={t(words.title)}
      description={t(words[activity.state])}
      cancelText={t('signOutBlockedCancel')}
      confirmText={t(words.go)}
      onConfirm={onGo}
    />
  )
}
