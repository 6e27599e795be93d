import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { useRecordingState } from '@renderer/lib/recording/use-recording-state'
import { SidebarPill } from '../SidebarPill'
import { statusWords } from '../words'

/** Leads back to the running recording. It never starts one. */
export function RecordingPill() {
  const { t } = useT(statusWords)
  const goTo = useGoTo()
  const { kind, paused } = useRecordingState()
  if (kind === 'none') return null

  async function bringForward() {
    const panel = kind === 'screen' ? null : await desktop.notes.focusPanel().catch(() => null)
    if (!panel?.focused) goTo(`/record?tab=${kind}`)
  }

  return (
    <SidebarPill
      tone={paused ? 'quiet' : 'live'}
      text={paused ? t('recordingPillPaused') : t('recordingPill', { kind })}
      onClick={bringForward}
    />
  )
}
