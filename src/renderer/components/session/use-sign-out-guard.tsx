import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { useT } from '@renderer/lib/i18n'
import { type BlockingActivity, captureBlockingSignOut } from '@renderer/lib/recording/blocking-activity'
import { reattachToActiveMeeting } from '@renderer/meeting/state/active-meeting'
import { type ReactNode, useState } from 'react'
import { sessionWords } from './words'

type Navigate = (route: string) => unknown

const GO_TO: Record<BlockingActivity['kind'], string> = {
  meeting: '/record?tab=meeting',
  live: '/record?tab=live',
  screen: '/record?tab=screen',
}

interface SignOutGuard {
  /** Runs `signOut` and resolves true, or shows the dialog instead and resolves false. */
  guard(signOut: () => unknown): Promise<boolean>
  /** To be placed where it outlives the menu that asked. */
  dialog: ReactNode
}

export function useSignOutGuard(navigate: Navigate): SignOutGuard {
  const [activity, setActivity] = useState<BlockingActivity | null>(null)

  async function guard(signOut: () => unknown): Promise<boolean> {
    const blocking = await captureBlockingSignOut()
    setActivity(blocking)
    if (!blocking) await signOut()
    return !blocking
  }

  const dialog = activity && (
    <SignOutBlockedDialog
      activity={activity}
      onClose={() => setActivity(null)}
      onGo={() => {
        setActivity(null)
        void goTo(activity, navigate)
      }}
    />
  )
  return { guard, dialog }
}

async function goTo({ kind, state }: BlockingActivity, navigate: Navigate): Promise<void> {
  if (kind !== 'meeting' || state === 'saving') {
    navigate(GO_TO[kind])
    return
  }
  await reattachToActiveMeeting(navigate)
}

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

function SignOutBlockedDialog({ activity, onGo, onClose }: SignOutBlockedDialogProps) {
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
