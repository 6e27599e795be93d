/** Tells the person that on-device AI could not run for a meeting on this computer, and that nothing left it. */
import { logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { LOCAL_MODE_SETTINGS } from '@renderer/lib/navigation/paths'
import { dismissNotify, notify } from '@renderer/lib/notify'
import { getDesktopSetting, onDesktopSettingChanged, setDesktopSetting } from '@renderer/lib/settings'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { isLiveLocalMeetingQuiet } from '@renderer/meeting/state/quiet-meeting'
import { classifyLocalAiFailureReason, LOCAL_AI_PAUSED_BY_RECORDING_HUMAN } from './failure-reason'
import { localAiWords } from './words'

const WARNING_ID = 'local-ai-unavailable'
const SETTINGS_NOTICE_ID = 'local-ai-unavailable-settings'
const DECLINED = 'local_mode_cloud_fallback_declined'

let warnedSessionId: string | null | undefined
/** Stay local holds for this run even when it could not be stored. */
let hasDeclinedInThisRun = false

onDesktopSettingChanged(DECLINED, (value) => {
  hasDeclinedInThisRun = value === 'true'
})

/** At most once for each meeting: the helpers that call it poll. `error` is a raw error or a classified reason. */
export function surfaceLocalAiUnavailable(error: string): void {
  const { isOfflineMode, meetingSessionId } = useMeetingStore.getState()
  if (!isOfflineMode || isLiveLocalMeetingQuiet() || warnedSessionId === meetingSessionId) return
  warnedSessionId = meetingSessionId

  const { t } = getT(localAiWords)
  const reason = classifyLocalAiFailureReason(error)
  const isPaused = reason === LOCAL_AI_PAUSED_BY_RECORDING_HUMAN
  const hasDeclined = hasDeclinedInThisRun || getDesktopSetting(DECLINED) === 'true'
  const unavailable = hasDeclined ? 'meetingAiUnavailableDeclinedBody' : 'meetingAiUnavailableBody'
  notify('warning', t(isPaused ? 'meetingAiPaused' : 'meetingAiUnavailable'), {
    id: WARNING_ID,
    body: t(isPaused ? 'meetingAiPausedBody' : unavailable, { reason }),
    cancel: { label: t('meetingAiKeepLocal'), onClick: dismissLocalAiUnavailableToast },
  })
  if (hasDeclined) return
  notify('info', t('meetingAiSettingsTitle'), {
    id: SETTINGS_NOTICE_ID,
    body: t('meetingAiSettingsBody'),
    action: { label: t('meetingAiOpenSettings'), onClick: openLocalModeSettings },
    cancel: { label: t('meetingAiStayLocal'), onClick: declineCloudFallbackPersistently },
  })
}

function dismissLocalAiUnavailableToast(): void {
  dismissNotify(WARNING_ID)
  dismissNotify(SETTINGS_NOTICE_ID)
}

/** Call it when a meeting begins or ends. */
export function resetForSession(meetingSessionId: string | null): void {
  dismissLocalAiUnavailableToast()
  if (meetingSessionId !== warnedSessionId) warnedSessionId = undefined
}

export function declineCloudFallbackPersistently(): void {
  hasDeclinedInThisRun = true
  setDesktopSetting(DECLINED, 'true').catch(logFailure('[local-ai-fallback-gate] persisting Stay local choice failed:'))
  dismissLocalAiUnavailableToast()
  const { t } = getT(localAiWords)
  notify('success', t('meetingAiStayingLocal'), { body: t('meetingAiStayingLocalBody') })
}

/** A toast stands outside the router. */
export function openLocalModeSettings(): void {
  location.hash = LOCAL_MODE_SETTINGS
}
