/** What goes wrong while a screen records, in words. The person may be on any page, or in another application. */
import { desktop } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { dismissNotify, notify } from '@renderer/lib/notify'
import { isCapturingScreen } from '@renderer/lib/recording/screen-recording-store'
import { clockText } from '@shared/time/clock'
import { SECOND } from '@shared/time/durations'
import { create } from 'zustand'
import type { ScreenAudioSource, ScreenRecorderCallbacks } from '../recorder/types'
import { screenSessionWords } from './words'

interface ScreenWarning {
  title: string
  body?: string
  intent: 'warning' | 'error'
}

interface ScreenWarnings {
  noSound: ScreenWarning | null
  lostSound: ScreenWarning | null
  silentComputer: ScreenWarning | null
}

/** Each stays on the Screen tab while it holds, and the first two stay after the recording, until the next start. */
export const useScreenWarningsStore = create<ScreenWarnings>(() => ({
  noSound: null,
  lostSound: null,
  silentComputer: null,
}))

export function clearScreenWarnings(): void {
  useScreenWarningsStore.setState(useScreenWarningsStore.getInitialState())
}

type WarningCallbacks = Omit<ScreenRecorderCallbacks, 'onStateChange' | 'onDurationTick' | 'onAudioLevel' | 'onError'>

export const warningCallbacks: WarningCallbacks = {
  onBlackFrameWarning() {
    const { t } = getT(screenSessionWords)
    notify('warning', t('screenRecBlackTitle'), { body: t('screenRecBlackDescription'), duration: 12 * SECOND })
  },

  onWindowCaptureFallback({ reason, resolvedFrom, displayLabel, discardedVideoSeconds }) {
    const { t } = getT(screenSessionWords)
    const found = { 'window-rect': 'display', 'window-rect-approx': 'approx' }[resolvedFrom]
    const switched = t('screenRecWindowFallbackSwitched', {
      why: reason === 'black-frames' ? 'black' : 'unavailable',
      where: found ? `${found}${displayLabel ? '' : 'Unnamed'}` : 'primary',
      display: displayLabel,
    })
    const discarded = t('screenRecWindowFallbackDiscarded', { seconds: Math.round(discardedVideoSeconds) })
    const body = discardedVideoSeconds >= 1 ? `${switched} ${discarded}` : switched
    notify('warning', t('screenRecWindowFallbackTitle'), { body, duration: 15 * SECOND })
  },

  onMacEncoderBlackFallback({ videoStartLagSeconds }) {
    const { t } = getT(screenSessionWords)
    const lag = Math.max(1, Math.round(videoStartLagSeconds))
    notify('warning', t('screenRecSoftwareTitle'), {
      body: t('screenRecSoftwareDescription', { lag }),
      duration: 20 * SECOND,
    })
  },

  onResolutionNotHonoured({ captureHeight, requestedHeight, reason }) {
    const { t } = getT(screenSessionWords)
    const lines = { height: `${captureHeight}`, requested: `${requestedHeight}` }
    const key = reason === 'unknown-preset' ? 'screenRecResolutionUnknownPreset' : 'screenRecResolutionTooTall'
    notify('info', t('screenRecResolutionTitle', lines), { body: t(key, lines), duration: 8 * SECOND })
  },

  onAudioSourceDegraded({ captured, failed, silent }) {
    const { t } = getT(screenSessionWords)
    const lost = sourceWord(failed)
    const title = t('screenRecSourceLostTitle', { lost })
    // A microphone is recorded as soon as there is one.
    const body = silent
      ? t('screenRecNoAudioWarning', { lost })
      : captured.includes('system')
        ? t('screenRecMicrophoneGoneDescription')
        : t('screenRecSourceLostDescription', { kept: sourceWord(captured) })
    if (silent) useScreenWarningsStore.setState({ noSound: { title: body, intent: 'error' } })
    // The computer's sound does not come back by itself, so nothing takes its warning away.
    const id = failed.includes('microphone') ? LOST_SOURCE_TOAST : undefined
    // At the start, the person still looks at the Screen tab.
    if (isCapturingScreen()) alertEverywhere(silent ? 'error' : 'warning', title, body, id)
    else if (!silent) notify('warning', title, { body, duration: 12 * SECOND, id })
  },

  onAudioSourceRestored() {
    useScreenWarningsStore.setState({ noSound: null })
    dismissNotify(LOST_SOURCE_TOAST)
  },

  onAudioOutputHealth({ status, lostAtSeconds }) {
    const { t } = getT(screenSessionWords)
    const title = t('screenRecAudioLostTitle', { at: clockText(lostAtSeconds) })
    const body = t(LOST_SOUND_BODIES[status])
    useScreenWarningsStore.setState({ lostSound: { title, body, intent: status === 'failed' ? 'error' : 'warning' } })
    if (status === 'recovered') notify('warning', title, { body, duration: 15 * SECOND, id: LOST_SOUND_TOAST })
    else alertEverywhere('error', title, body, LOST_SOUND_TOAST)
  },

  onSystemAudioSilence({ status }) {
    const { t } = getT(screenSessionWords)
    if (status === 'restored') {
      useScreenWarningsStore.setState({ silentComputer: null })
      return
    }
    const [title, body] = [t('screenRecSystemSilentTitle'), t('screenRecSystemSilentBody')]
    useScreenWarningsStore.setState({ silentComputer: { title, body, intent: 'warning' } })
    alertEverywhere('warning', title, body)
  },
}

const LOST_SOURCE_TOAST = 'screen-source-lost'
const LOST_SOUND_TOAST = 'screen-sound-lost'
const LOST_SOUND_BODIES = {
  lost: 'screenRecAudioLostBody',
  recovered: 'screenRecAudioRecoveredBody',
  failed: 'screenRecAudioFailedBody',
} as const

/** Whoever records a screen is often looking at another application. */
function alertEverywhere(intent: ScreenWarning['intent'], title: string, body: string, id?: string): void {
  notify(intent, title, { body, duration: 20 * SECOND, id })
  desktop.notifications.show(title, body, { navigate: '/record?tab=screen' }).catch(() => {})
}

function sourceWord(sources: readonly ScreenAudioSource[]): ScreenAudioSource | 'both' {
  return sources.length > 1 ? 'both' : (sources[0] ?? 'microphone')
}
