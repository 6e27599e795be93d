import { Button } from '@renderer/components/ui/Button'
import { Tooltip, TooltipContent, TooltipTrigger } from '@renderer/components/ui/Tooltip'
import { useT } from '@renderer/lib/i18n'
import { useSystemAudioMissing } from '@renderer/meeting/capture/use-system-audio-missing'
import { setMeetingPaused } from '@renderer/meeting/session/capture-control'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import type { ExitChoice } from '@renderer/meeting/state/exit'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { Mic, Pause, Play, Volume2, VolumeX } from 'lucide-react'
import { LiveLevelMeter } from '../../live/header/LiveLevelMeter'
import { LiveTimer } from '../../live/header/LiveTimer'
import { liveWords } from '../../live/words'
import { useExpectsSystemAudio } from '../notices/use-expects-system-audio'
import { windowWords } from '../words'
import { ExitMenu } from './ExitMenu'

interface RecordingControlsProps {
  /** `hero` stands in a header that has its own clock and levels, and its Stop has no menu. */
  variant: 'hero' | 'dock'
  onStopMenuSelect(choice: ExitChoice): void
  /** Each rise opens the Stop menu. */
  openMenuRequest: number
}

export function RecordingControls({ variant, onStopMenuSelect, openMenuRequest }: RecordingControlsProps) {
  const { t } = useT(windowWords)
  const isPaused = useMeetingStore((meeting) => meeting.status === 'paused')
  const isStarting = useMeetingStore((meeting) => meeting.awaitingCapture)
  const isStopping = useMeetingSession((session) => session.stoppedAt !== null)

  return (
    <div className="flex items-center gap-2">
      {variant === 'dock' && <ClockAndLevels />}
      <SystemAudioIndicator />
      <Button disabled={isStarting || isStopping} onClick={() => setMeetingPaused(!isPaused)}>
        {isPaused ? <Play /> : <Pause />}
        {t(isPaused ? 'meetingControlsResume' : 'meetingControlsPause')}
      </Button>
      {variant === 'hero' ? (
        <Button variant="stop" onClick={() => onStopMenuSelect('enhance')}>
          {t('meetingControlsStop')}
        </Button>
      ) : (
        <ExitMenu onSelect={onStopMenuSelect} openRequest={openMenuRequest} disabled={isStopping}>
          <Button variant="stop">{t(isStopping ? 'meetingControlsStopping' : 'meetingControlsStop')}</Button>
        </ExitMenu>
      )}
    </div>
  )
}

function ClockAndLevels() {
  const { t } = useT(liveWords)
  const hasSystem = useExpectsSystemAudio()
  const isPaused = useMeetingStore((meeting) => meeting.status === 'paused')
  const duration = useMeetingStore((meeting) => meeting.duration)
  const micLevel = useMeetingStore((meeting) => meeting.micLevel)
  const systemLevel = useMeetingStore((meeting) => meeting.systemLevel)
  return (
    <div className="flex flex-1 items-center gap-4">
      <LiveTimer seconds={duration} paused={isPaused} className="text-title" />
      <LiveLevelMeter level={micLevel} label={t('liveMicLevel')} icon={Mic} />
      {hasSystem && <LiveLevelMeter level={systemLevel} label={t('liveSystemLevel')} icon={Volume2} />}
    </div>
  )
}

/** Only a sign, because the other side is also silent whenever this person talks for a while. */
function SystemAudioIndicator() {
  const { t } = useT(windowWords)
  if (!useSystemAudioMissing(useExpectsSystemAudio())) return null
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
