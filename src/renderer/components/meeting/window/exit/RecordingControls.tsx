import { Button } from '@renderer/components/ui/Button'
import { ToggleLabel } from '@renderer/components/ui/ToggleLabel'
import { Tooltip, TooltipContent, TooltipTrigger } from '@renderer/components/ui/Tooltip'
import { ariaShortcut, shortcutLabel } from '@renderer/lib/appearance/shortcut-labels'
import { useT } from '@renderer/lib/i18n'
import { useSystemAudioMissing } from '@renderer/meeting/capture/use-system-audio-missing'
import { setMeetingPaused } from '@renderer/meeting/session/capture-control'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import type { ExitChoice } from '@renderer/meeting/state/exit'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { Pause, Play, VolumeX } from 'lucide-react'
import { windowWords } from '../words'
import { ExitMenu } from './ExitMenu'

interface RecordingControlsProps {
  /** Without the menu, Stop acts at once. */
  hasStopMenu: boolean
  onStopMenuSelect(choice: ExitChoice): void
  /** Each rise opens the Stop menu. */
  openMenuRequest: number
}

export function RecordingControls({ hasStopMenu, onStopMenuSelect, openMenuRequest }: RecordingControlsProps) {
  const { t } = useT(windowWords)
  const isPaused = useMeetingStore((meeting) => meeting.status === 'paused')
  const isStarting = useMeetingStore((meeting) => meeting.awaitingCapture)
  const isStopping = useMeetingSession((session) => session.stoppedAt !== null)

  return (
    <div className="flex items-center gap-2">
      <SystemAudioIndicator />
      <Button
        className="@max-xl:px-2.5"
        disabled={isStarting || isStopping}
        onClick={() => setMeetingPaused(!isPaused)}
      >
        {isPaused ? <Play /> : <Pause />}
        <ToggleLabel
          isOn={isPaused}
          whenOff={t('meetingControlsPause')}
          whenOn={t('meetingControlsResume')}
          className="@max-xl:sr-only"
        />
      </Button>
      {hasStopMenu ? (
        <ExitMenu onSelect={onStopMenuSelect} openRequest={openMenuRequest} disabled={isStopping}>
          <Button variant="stop" className="@max-xl:px-3">
            {t(isStopping ? 'meetingControlsStopping' : 'meetingControlsStop')}
          </Button>
        </ExitMenu>
      ) : (
        <Tooltip>
          <TooltipTrigger asChild>
            <Button
              variant="stop"
              className="@max-xl:px-3"
              aria-keyshortcuts={ariaShortcut('Shift+Enter')}
              onClick={() => onStopMenuSelect('enhance')}
            >
              {t('meetingControlsStop')}
            </Button>
          </TooltipTrigger>
          <TooltipContent shortcut={shortcutLabel('Shift Enter')}>{t('meetingControlsStop')}</TooltipContent>
        </Tooltip>
      )}
    </div>
  )
}

/** Only a sign, because the other side is also silent whenever this person talks for a while. */
function SystemAudioIndicator() {
  const { t } = useT(windowWords)
  if (!useSystemAudioMissing()) return null
  return (
    <Tooltip>
      <TooltipTrigger
        aria-label={t('meetingControlsNoSystemAudio')}
        className="grid size-7 place-items-center rounded-chip"
      >
        <VolumeX className="text-warn" />
      </TooltipTrigger>
      <TooltipContent>{t('meetingControlsNoSystemAudio')}</TooltipContent>
    </Tooltip>
  )
}
