/*
 * Calls the hooks that follow background work and its notices, and draws nothing but the toasts.
 * Whether the live captions are open decides where the toasts stand and sets an attribute on the
 * root element.
 */
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { useMainProcessNotices } from '@renderer/lib/activity/use-main-process-notices'
import { useTranscriptionNotices } from '@renderer/lib/activity/use-transcription-notices'
import { useWorkMirrors } from '@renderer/lib/activity/use-work-mirrors'
import { useLibraryRefresh } from '@renderer/lib/library/use-library-refresh'
import { useLiveCaptions } from '@renderer/lib/live/use-live-captions'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { useUpdateAfterMeetingOffer } from '@renderer/lib/updates/update-offer'
import { useEffect } from 'react'
import { Toasts } from './Toasts'

/** Mounted once in the main window: the toasts, and what keeps the mirrors of running work current. */
export function ActivityHosts() {
  // Null while nobody is signed in, and passed on as such.
  const userId = useAuthStore((auth) => auth.user?.id ?? null)
  useWorkMirrors(userId)
  useLibraryRefresh()
  useUpdateAfterMeetingOffer()
  useTranscriptionNotices(userId)
  useMainProcessNotices(useGoTo())
  const { open: hasCaptions } = useLiveCaptions()
  // The second argument sets or removes the attribute outright, so a repeated run with the same
  // value changes nothing.
  useEffect(() => {
    // Dialogs go by it, too.
    document.documentElement.toggleAttribute('data-captions-open', hasCaptions)
  }, [hasCaptions])
  return <Toasts isAtTop={hasCaptions} />
}
