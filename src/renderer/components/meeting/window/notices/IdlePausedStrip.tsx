import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { playUrgentTone } from '@renderer/lib/audio/tones'
import { useT } from '@renderer/lib/i18n'
import type { CaptureState } from '@renderer/lib/live/capture-state'
import { readIdleThresholds } from '@renderer/lib/live/cloud/capture/idle-watch'
import { idleDialogMinutes } from '@renderer/lib/live/idle-decision'
import { useEffect } from 'react'
import { windowWords } from '../words'

interface IdlePausedStripProps {
  visible: boolean
  cause: CaptureState['idleCause']
  onResume(): void
}

/** A cloud recording pauses itself when nobody speaks. From then on nothing is recorded, hence the tone. */
export function IdlePausedStrip({ visible, cause, onResume }: IdlePausedStripProps) {
  const { t } = useT(windowWords)
  useEffect(() => void (visible && playUrgentTone()), [visible])
  if (!visible) return null
  return (
    <NotificationBanner
      intent="warning"
      variant="strip"
      title={t('meetingIdlePaused', idleDialogMinutes(readIdleThresholds()))}
      body={cause === 'no-sound' && t('meetingIdleNoSound')}
      action={{ label: t('meetingControlsResume'), onClick: onResume }}
    />
  )
}
