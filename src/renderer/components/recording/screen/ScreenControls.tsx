import { LiveLevelMeter } from '@renderer/components/meeting/live/header/LiveLevelMeter'
import { LiveTimer } from '@renderer/components/meeting/live/header/LiveTimer'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { screenRecording } from '@renderer/lib/screen/session/screen-recording'
import { setLiveCommandHandler } from '@renderer/meeting/state/live-commands'
import { Camera, Pause, Play, Volume2 } from 'lucide-react'
import { useEffect } from 'react'
import { screenTabWords } from './words'

/** Clock, level and buttons stay in one row for as long as they fit, Stop last. */
export function ScreenControls() {
  const { t } = useT(screenTabWords)
  const isPaused = useScreenRecordingStore((recording) => recording.phase === 'paused')
  const name = useScreenRecordingStore((recording) => recording.selectedSource?.name ?? '')
  const [takeShot, isTakingShot] = useBusyAction(async () => {
    if (!(await screenRecording.takeScreenshot())) notify('warning', t('screenShotFailed'))
  })
  // The tray and the shortcut stop the recording through this page.
  useEffect(() => setLiveCommandHandler((command) => command === 'stop' && void screenRecording.stop()), [])

  return (
    <header className="flex flex-wrap items-center gap-x-4 gap-y-3">
      <div className="flex items-center gap-3">
        <Clock isPaused={isPaused} />
        <Level />
      </div>
      <p className="min-w-40 flex-1 text-tx2 @max-2xl:order-last @max-2xl:basis-full">
        {isPaused ? t('screenPausedLine') : <bdi className="line-clamp-1">{t('screenRecordingLine', { name })}</bdi>}
      </p>
      <div className="flex flex-wrap gap-2 @max-2xl:ms-auto">
        <Button loading={isTakingShot} onClick={takeShot}>
          <Camera />
          {t('screenShot')}
        </Button>
        <Button onClick={() => screenRecording.recorder[isPaused ? 'resume' : 'pause']()}>
          {isPaused ? <Play /> : <Pause />}
          {t(isPaused ? 'screenResume' : 'screenPause')}
        </Button>
        <Button autoFocus variant="stop" onClick={() => screenRecording.stop()}>
          {t('screenStop')}
        </Button>
      </div>
    </header>
  )
}

function Clock({ isPaused }: { isPaused: boolean }) {
  const seconds = useScreenRecordingStore((recording) => recording.duration)
  // The dot beats with the seconds, as an animation would be filmed 30 times a second.
  const beat = Math.floor(seconds) % 2 === 1 && 'motion-safe:opacity-60'
  return (
    <>
      <span className={cn('size-2.5 rounded-round', isPaused ? 'bg-tx3' : ['bg-rec', beat])} />
      <LiveTimer seconds={seconds} paused={isPaused} className="text-[2rem]/9" />
    </>
  )
}

function Level() {
  const { t } = useT(screenTabWords)
  const level = useScreenRecordingStore((recording) => recording.audioLevel)
  return <LiveLevelMeter level={level} label={t('screenLevel')} icon={Volume2} />
}
