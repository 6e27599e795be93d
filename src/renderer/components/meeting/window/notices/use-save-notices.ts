import { saveEvents } from '@renderer/meeting/save/events'
import {
  showEnhancedSaveFailedToast,
  showEnhanceFailedToast,
  showStoredNotTranscribedToast,
} from '@renderer/meeting/save/notices'
import { isCurrentMeeting } from '@renderer/meeting/session/session-store'
import { followedSaveSessionIds } from '@renderer/meeting/state/meeting-page'
import { useEffect } from 'react'

/** The toasts of this meeting's save and of earlier ones that still run. A failed upload has the frame's banner. */
export function useSaveNotices(asksAfterFailedEnhancement: boolean): void {
  useEffect(
    () =>
      saveEvents.on('save-event', (event) => {
        if (!followedSaveSessionIds.has(event.sessionId)) return
        if (event.type === 'upload-stored') showStoredNotTranscribedToast()
        if (event.type === 'enhance-save-failed') showEnhancedSaveFailedToast()
        if (event.type !== 'enhance-failed') return
        const isAsked = asksAfterFailedEnhancement && isCurrentMeeting(event.sessionId) && !event.isFinal
        if (!isAsked) showEnhanceFailedToast(event)
      }),
    [asksAfterFailedEnhancement],
  )
}
