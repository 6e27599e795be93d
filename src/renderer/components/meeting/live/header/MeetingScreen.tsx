import { SourceSelector } from '@renderer/components/screen-source/SourceSelector'
import { cn } from '@renderer/components/ui/cn'
import { Tooltip, TooltipContent, TooltipTrigger } from '@renderer/components/ui/Tooltip'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useRememberedToggle } from '@renderer/lib/screen/shots/preferences'
import { meetingScreenCapture } from '@renderer/meeting/screen/capture'
import { meetingVideoLinkFor } from '@renderer/meeting/screen/links'
import { useMeetingScreenLive } from '@renderer/meeting/screen/live-store'
import { useRecordedScreenText } from '@renderer/meeting/screen/source-text'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import type { ScreenCaptureSource } from '@shared/recordings/screen-session'
import { AppWindow, Camera, Check, Plus } from 'lucide-react'
import { useState } from 'react'
import { CHIP_CLASSES, Chip } from '../Chip'
import { liveWords } from '../words'
import { liveScreenChipState } from './screen-chip-state'

const CHIP_BUTTON_CLASSES = [CHIP_CLASSES, 'shrink-0 transition disabled:opacity-50']

/** The screen video beside the meeting, or the offer to record one. */
export function MeetingScreen() {
  const meetingSessionId = useMeetingStore((meeting) => meeting.meetingSessionId)
  const status = useMeetingStore((meeting) => meeting.status)
  const { live, startingFor } = useMeetingScreenLive()
  const state = liveScreenChipState({
    meetingSessionId,
    liveFor: live,
    startingFor,
    starting: startingFor !== null,
    status,
    hasVideoLink: meetingSessionId !== null && meetingVideoLinkFor(meetingSessionId) !== null,
  })
  if (state === 'video') return <RecordedScreen />
  return state === 'add' && meetingSessionId && <AddScreen meetingSessionId={meetingSessionId} />
}

function AddScreen({ meetingSessionId }: { meetingSessionId: string }) {
  const { t } = useT(liveWords)
  const [isPicking, setPicking] = useState(false)
  const { selectedSource, setSelectedSource } = useScreenRecordingStore()

  function add(source: ScreenCaptureSource) {
    setPicking(false)
    setSelectedSource(source)
    void meetingScreenCapture.startBeside(meetingSessionId, source)
  }

  return (
    <>
      <button
        type="button"
        aria-haspopup="dialog"
        className={cn(CHIP_BUTTON_CLASSES, 'border border-line2 border-dashed text-tx2 hover:bg-hover')}
        onClick={() => setPicking(true)}
      >
        <Plus className="size-3.5" />
        {t('liveAddScreen')}
      </button>
      <SourceSelector
        isOpen={isPicking}
        selectedSourceId={selectedSource?.id}
        onSelect={add}
        onClose={() => setPicking(false)}
      />
    </>
  )
}

/** Nothing here can stop, pause or change the meeting. */
function RecordedScreen() {
  const { t } = useT(liveWords)
  const text = useRecordedScreenText()
  const count = useMeetingScreenLive((screen) => screen.screenshotCount)
  const [isAuto, setAuto] = useRememberedToggle('auto')
  const [takeShot, isTakingShot] = useBusyAction(async () => {
    if (!(await meetingScreenCapture.captureScreenshot())) notify('warning', t('liveScreenshotFailed'))
  })

  function toggleAuto() {
    setAuto(!isAuto)
    meetingScreenCapture.setAutoShots(!isAuto)
  }

  return (
    <>
      <Chip icon={AppWindow} text={text} tooltip={t('liveScreenHint')} className="max-w-72" />
      <button
        type="button"
        disabled={isTakingShot}
        className={cn(CHIP_BUTTON_CLASSES, 'bg-fill hover:bg-fill2')}
        onClick={takeShot}
      >
        <Camera className="size-3.5" />
        {t('liveScreenshot')}
        {count > 0 && <span className="text-tx2 tabular-nums">{count}</span>}
      </button>
      <Tooltip>
        <TooltipTrigger asChild>
          <button
            type="button"
            aria-pressed={isAuto}
            className={cn(CHIP_BUTTON_CLASSES, isAuto ? 'bg-fill hover:bg-fill2' : 'text-tx2 hover:bg-hover')}
            onClick={toggleAuto}
          >
            {isAuto && <Check className="size-3.5" />}
            {t('liveAutoScreenshots')}
          </button>
        </TooltipTrigger>
        <TooltipContent>{t('liveAutoScreenshotsHint')}</TooltipContent>
      </Tooltip>
    </>
  )
}
