/*
 * Shows one strip that follows the save of a meeting. Save events pass through nextBannerState
 * into a single state, and timers and the online signal move that state as well. useContent then
 * turns it, together with the route and the meeting store, into the props of the strip or into
 * null. A retry closes the strip before it calls the save service, so what shows afterwards comes
 * from later events.
 */
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { isUnder } from '@renderer/lib/navigation/paths'
import { useNow } from '@renderer/lib/use-now'
import { saveEvents } from '@renderer/meeting/save/events'
import { AUDIO_DEMOTED_TIMEOUT, describeFailedSave, RECOVERY_ENHANCE_ERROR } from '@renderer/meeting/save/outcome'
import { MAX_FINALIZE_ATTEMPTS } from '@renderer/meeting/save/rows'
import { useMeetingPageCount } from '@renderer/meeting/state/meeting-page'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { MINUTE, SECOND } from '@shared/time/durations'
import { Check, PenLine, Save } from 'lucide-react'
import { type ComponentProps, useEffect, useState } from 'react'
import { useLocation } from 'react-router'
import { INITIAL_STATE, nextBannerState, type SaveBannerState } from './save-banner-state'
import { saveBannerWords } from './save-words'

/**
 * Counted from the last new state object, not from the start of the upload, because the timer
 * effect depends on the whole state.
 */
export const UPLOAD_STUCK_THRESHOLD_MS = 3 * MINUTE
const AUTO_DISMISS_MS = 5 * SECOND

const MEETING_PATHS = ['/record', '/meeting-notes']

/** Follows a meeting's save wherever the person has gone since Stop. */
export function SaveProgressBanner() {
  const [state, setState] = useState(INITIAL_STATE)
  // The updater form hands over the newest state, so one subscription is enough for the life of
  // the banner. What on() returns serves as the cleanup.
  useEffect(() => saveEvents.on('save-event', (event) => setState((before) => nextBannerState(before, event))), [])
  // Going from offline to uploading also starts the three minutes towards stuck. In another phase
  // the same object is returned, so React sees no change and a running timer is left alone.
  useEffect(() => {
    // The save then goes on by itself, and tells only of its end.
    const onReachable = () =>
      setState((before) => (before.phase === 'offline' ? { ...before, phase: 'uploading' } : before))
    desktop.auth.onAuthOnlineConfirmed(onReachable)
    return () => desktop.auth.offAuthOnlineConfirmed(onReachable)
  }, [])
  useEffect(() => {
    const { phase, sessionId } = state
    // Hands back the cleanup that stops the timer. As the effect runs again on each new state, a
    // late timer cannot overwrite a phase that came after it was set.
    const after = (ms: number, next: SaveBannerState) => {
      const timer = setTimeout(() => setState(next), ms)
      return () => clearTimeout(timer)
    }
    // The phases not named in this effect have no timer: they stay until an event, the online
    // signal or a dismissal changes them.
    if (phase === 'uploading' || phase === 'retrying')
      return after(UPLOAD_STUCK_THRESHOLD_MS, { phase: 'stuck', sessionId })
    if (phase === 'saved' || phase === 'nothing-recorded') return after(AUTO_DISMISS_MS, INITIAL_STATE)
  }, [state])

  const dismiss = () => setState(INITIAL_STATE)
  const content = useContent(state, () => {
    // Dismissing comes first, so that it cannot wipe out a state the retry brings. The id is still
    // the right one afterwards, since state here is the value of the render that drew the button.
    dismiss()
    void handleManualRetry(state.sessionId).catch(logFailure('[SaveProgressBanner] manual retry failed:'))
  })
  return content && <NotificationBanner variant="strip" {...content} onDismiss={dismiss} />
}

function useContent(state: SaveBannerState, onRetry: () => void): ComponentProps<typeof NotificationBanner> | null {
  const { t } = useT(saveBannerWords)
  const { pathname } = useLocation()
  const hasFailedInWindow = useMeetingStore((it) => it.meetingSessionId === state.sessionId && it.status === 'error')
  const hasOtherMeeting = useMeetingStore(
    (it) => it.meetingSessionId !== null && it.meetingSessionId !== state.sessionId,
  )
  const isMeetingShown = useMeetingPageCount() > 0
  // Both must hold: the same failure still gets its strip when no meeting page is mounted.
  if (hasFailedInWindow && isMeetingShown) return null

  // The pages of a meeting and of a recording show the progress of a save themselves.
  const isProgressShown = isUnder(pathname, ...MEETING_PATHS, '/transcript') || pathname.startsWith('/transcripts/')
  // Only uploading, notes and saved go through this helper. The other visible phases show their
  // strip on those pages too.
  const progress = (icon: typeof Save, title: string) =>
    isProgressShown ? null : { intent: 'info' as const, icon, title }
  // There is no default, so under strict null checks a new phase without a case fails to compile.
  switch (state.phase) {
    case 'hidden':
      return null
    case 'uploading':
      return progress(Save, t('saveBannerUploading'))
    case 'notes':
      return progress(PenLine, t('saveBannerNotes'))
    case 'saved':
      return progress(Check, t('saveBannerSaved'))
    case 'nothing-recorded':
      return { intent: 'info', title: t('saveBannerNothingRecorded') }
    case 'no-words':
      return { intent: 'warning', title: t('saveBannerNoWordsTitle'), body: t('saveBannerNoWordsBody') }
    case 'stuck':
      return { intent: 'warning', title: t('saveBannerStuckTitle'), body: t('saveBannerStuckBody') }
    case 'offline':
      return { intent: 'warning', title: t('saveBannerNotYet'), body: t('saveBannerOffline') }
    case 'retrying':
      return { intent: 'warning', title: t('saveBannerNotYet'), body: <Countdown {...state} /> }
    case 'upload-failed': {
      const action = { label: t('saveBannerRetryNow'), onClick: onRetry }
      // Matched by its beginning, so the error may carry more text after the constant.
      if (state.error.startsWith(RECOVERY_ENHANCE_ERROR)) {
        // Nothing is lost, and beside another meeting it would seem to be about that one.
        if (hasOtherMeeting) return null
        const [title, body] = [t('meetingDialogEnhanceFailedTitle'), t('meetingDialogEnhanceFailedSaved')]
        return { intent: 'warning', title, body, action }
      }
      const body = state.error === AUDIO_DEMOTED_TIMEOUT ? t('saveBannerNoAnswer') : describeFailedSave(state.error)
      return { intent: 'error', title: t('meetingAppSaveFailedTitle'), body, action }
    }
  }
}

/** A screen reader is not told every second. */
function Countdown({ attempt, nextAttemptAt }: { attempt: number; nextAttemptAt: number }) {
  const { t } = useT(saveBannerWords)
  // The result is not used: the call is there to render again as the seconds pass.
  useNow(SECOND)
  // Rounded up, so 2400 ms left reads as 3 seconds. At zero or below, the words without a
  // countdown take over.
  const seconds = Math.ceil((nextAttemptAt - Date.now()) / SECOND)
  const values = { seconds, attempt: attempt + 1, total: MAX_FINALIZE_ATTEMPTS }
  return (
    <span aria-live="off" className="text-warn tabular-nums">
      {t(seconds > 0 ? 'saveBannerRetryingIn' : 'saveBannerRetrying', values)}
    </span>
  )
}

/**
 * The service is imported only on a retry. If the import fails, this promise rejects, so the
 * caller logs that in the same way as a failed retry.
 */
async function handleManualRetry(sessionId: string): Promise<void> {
  const { meetingSaveService } = await import('@renderer/meeting/save/service')
  await meetingSaveService.manualRetry(sessionId)
}
