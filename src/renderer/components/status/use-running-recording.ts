import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { useRecordingState } from '@renderer/lib/recording/use-recording-state'
import { statusWords } from './words'

/** What is being recorded, in this window or another, and the way back to it. Null when nothing is. */
export function useRunningRecording() {
  const { t } = useT(statusWords)
  const goTo = useGoTo()
  const { kind, paused = false } = useRecordingState()
  if (kind === 'none') return null
  return {
    paused,
    text: paused ? t('recordingPillPaused') : t('recordingPill', { kind }),
    async bringForward() {
      const panel = kind === 'screen' ? null : await desktop.notes.focusPanel().catch(() => null)
      if (!panel?.focused) goTo(`/record?tab=${kind}`)
    },
  }
}
