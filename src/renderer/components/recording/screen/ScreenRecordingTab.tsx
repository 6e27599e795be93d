/*
 * Shows the Screen tab in the state the recording is in: setup before it, controls with
 * screenshots and live text during it, a progress notice while it is being finished. The phase in
 * the recording store drives the switch, and the buttons act on the shared screenRecording object,
 * which lives outside these components. Small components each select the values they show, so a
 * ticking clock or a moving level does not render the whole tab. Banners for problems stay mounted
 * in all phases.
 */
import { LiveLevelMeter } from '@renderer/components/meeting/live/header/LiveLevelMeter'
import { RecordingClock } from '@renderer/components/meeting/live/header/LiveTimer'
import { LiveCaptionsButton } from '@renderer/components/meeting/live/LiveCaptionsButton'
import { PreviewNotice } from '@renderer/components/meeting/live/PreviewNotice'
import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useT } from '@renderer/lib/i18n'
import { useLivePreviewPace } from '@renderer/lib/live/device/preview-pace'
import { notify } from '@renderer/lib/notify'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useScreenLivePreview } from '@renderer/lib/screen/preview/live-preview'
import { readLivePreviewMode } from '@renderer/lib/screen/preview/start-decision'
import { readDiskSpace } from '@renderer/lib/screen/session/disk-space'
import { screenRecording, useScreenStartStore } from '@renderer/lib/screen/session/screen-recording'
import { useScreenWarningsStore } from '@renderer/lib/screen/session/warnings'
import { useDesktopSettingsStore } from '@renderer/lib/settings'
import { setLiveCommandHandler } from '@renderer/meeting/state/live-commands'
import { clockText } from '@shared/time/clock'
import { SECOND } from '@shared/time/durations'
import { Camera, HardDrive, Pause, Play, Volume2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import { ScreenshotViewer } from '../shots/ScreenshotViewer'
import { ShotPicture } from '../shots/ShotPicture'
import { shotWords } from '../shots/words'
import { AutoShotsSwitch } from './AutoShotsSwitch'
import { LivePreviewLines } from './LivePreviewLines'
import { useScreenEngine } from './ScreenEngineChoice'
import { ScreenSetup } from './ScreenSetup'
import { screenTabWords } from './words'

/** Records a screen or a window. The recording itself goes on when the person leaves this tab. */
export function ScreenRecordingTab() {
  // Selects the phase alone, so the tab itself renders again when the phase changes and not with
  // each second of the clock.
  const phase = useScreenRecordingStore((recording) => recording.phase)
  const isRunning = phase === 'recording' || phase === 'paused'
  // Its page may take a moment to load, in which this one still shows.
  const isEditorOpening = phase === 'editing' && location.hash.startsWith('#/screen-editor')
  // The phase 'editing' alone is not enough. With the hash at '#/screen-editor' the progress
  // notice stays until the editor takes over, but a person who returns to this tab while a
  // finished recording is still held has another hash and gets the setup.
  const isFinishing = phase === 'processing' || isEditorOpening
  // At most one of the three main parts shows, because running and finishing exclude each other
  // and the setup needs both to be false. The banners stand outside these conditions, so a failed
  // start can be reported above the setup.
  return (
    <div className="@container flex flex-col gap-5">
      {isRunning && <ScreenControls />}
      <ScreenBanners />
      {isRunning && (
        <>
          <ScreenshotStrip sessionId={screenRecording.recorder.getSessionId() ?? ''} />
          <ScreenLivePreviewCard />
        </>
      )}
      {isFinishing && <Finishing />}
      {!isRunning && !isFinishing && <ScreenSetup />}
    </div>
  )
}

/**
 * The bar has no value because no progress is known here, only that the work goes on.
 */
function Finishing() {
  const { t } = useT(screenTabWords)
  return (
    <div className="flex flex-col gap-2 py-9">
      <h2 className="font-strong text-head">{t('screenFinishing')}</h2>
      <p className="text-tx2">{t('screenFinishingBody')}</p>
      <ProgressBar className="mt-3 max-w-115" label={t('screenFinishing')} value={null} />
    </div>
  )
}

/** Clock, level and buttons stay in one row for as long as they fit, Stop last. */
function ScreenControls() {
  // While these controls are mounted they answer the 'stop' command and ignore the others. The
  // handler is set once, which works because it calls the shared screenRecording object and uses
  // nothing from a render.
  const { t } = useT(screenTabWords)
  const isPaused = useScreenRecordingStore((recording) => recording.phase === 'paused')
  const name = useScreenRecordingStore((recording) => recording.selectedSource?.name ?? '')
  // A failed screenshot is reported by the result false, not by an exception, so the result has to
  // be checked. The busy flag shows on the button until the screenshot is done.
  const [takeShot, isTakingShot] = useBusyAction(async () => {
    if (!(await screenRecording.takeScreenshot())) notify('warning', t('screenShotFailed'))
  })
  // The tray and the shortcut stop the recording through this page.
  useEffect(() => setLiveCommandHandler((command) => command === 'stop' && void screenRecording.stop()), [])

  // Pause and resume share one button, and the method is called on the recorder itself so that it
  // keeps its `this`. Stop takes the focus when the controls appear, which is the moment the setup
  // with its own buttons leaves the page. In a narrow container the line with the source name
  // moves below the row, at full width.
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
        <LiveCaptionsButton look="button" />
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

/**
 * A component of its own so that the changing duration renders only the clock and not the buttons
 * beside it.
 */
function Clock({ isPaused }: { isPaused: boolean }) {
  const seconds = useScreenRecordingStore((recording) => recording.duration)
  return <RecordingClock seconds={seconds} paused={isPaused} className="text-[2rem]/9" />
}

/**
 * Kept apart for the same reason as the clock: the level changes often.
 */
function Level() {
  const { t } = useT(screenTabWords)
  const level = useScreenRecordingStore((recording) => recording.audioLevel)
  return <LiveLevelMeter level={level} label={t('screenLevel')} icon={Volume2} />
}

/** What is wrong with the recording, the most serious first. */
function ScreenBanners() {
  // The problem comes from the start store and stays until it is dismissed here or replaced there.
  // Dismissing sets it to null, which removes the banner.
  const problem = useScreenStartStore((start) => start.problem)
  const { noSound, lostSound, silentComputer } = useScreenWarningsStore()
  // The order of the array is the order on screen, and empty entries are skipped. The title serves
  // as the key, so two warnings shown together need different titles. The disk notice always
  // renders its element, so the wrapper hides itself when that is its only child and is empty;
  // otherwise it would still take up a gap in the column.
  return (
    <div className="flex flex-col gap-3 has-[>:only-child:empty]:hidden">
      {problem && (
        <NotificationBanner
          intent="error"
          title={problem}
          onDismiss={() => useScreenStartStore.setState({ problem: null })}
        />
      )}
      {[noSound, lostSound, silentComputer].map(
        (warning) => warning && <NotificationBanner key={warning.title} {...warning} />,
      )}
      <LowDiskNotice />
    </div>
  )
}

/**
 * Takes both the verdict and the number from the store, so the limit for "low" is not decided
 * here.
 */
function LowDiskNotice() {
  const { t, number } = useT(screenTabWords)
  const isLow = useScreenRecordingStore((recording) => recording.diskSpaceLow)
  const freeGB = useScreenRecordingStore((recording) => recording.diskSpaceFreeGB)
  // Asks for the free space once on mount. The result is not used here but arrives through the two
  // selectors above.
  useEffect(() => void readDiskSpace(), [])
  // The status element is there even without a text, because screen readers announce a change
  // inside a live region more reliably than a region that appears together with its text. An
  // unknown amount of free space is shown as 0.
  return (
    <div role="status" className="empty:hidden">
      {isLow && (
        <p className="flex gap-2 text-small">
          <HardDrive className="mt-0.5 size-3.5 shrink-0 text-warn" />
          {t('screenRecLowDisk', { free: number(freeGB ?? 0) })}
        </p>
      )}
    </div>
  )
}

/** The screenshots so far, the newest first. */
function ScreenshotStrip({ sessionId }: { sessionId: string }) {
  const { t } = useT(screenTabWords)
  const shots = useT(shotWords)
  // The store holds the screenshots in the order they were added, and the list below turns that
  // round.
  const screenshots = useScreenRecordingStore((recording) => recording.screenshots)
  // Holds an id and not a position, since each new screenshot moves the others one place along.
  const [openId, setOpenId] = useState<string | null>(null)
  // toReversed makes a copy; reverse would reorder the store's own array in place. Of the shots a,
  // b, c the list shows c, b, a. The timestamp is divided by SECOND because the clock text is made
  // from seconds. The viewer is mounted only while an id is set, and closing it sets the id back
  // to null.
  return (
    <section aria-label={shots.t('shotList')}>
      <div className="flex flex-wrap items-center justify-between gap-x-4">
        <h2 className="font-strong">{t('screenOptionAutoShots')}</h2>
        <AutoShotsSwitch />
      </div>
      {screenshots.length === 0 && <p className="text-small text-tx3">{t('screenShotsNone')}</p>}
      <ul className="-m-1 flex gap-3 overflow-x-auto p-1 pt-2 empty:hidden">
        {screenshots.toReversed().map((screenshot) => (
          <li key={screenshot.id} className="w-36 shrink-0">
            <button type="button" className="block w-full text-start" onClick={() => setOpenId(screenshot.id)}>
              <span className="block aspect-video overflow-hidden rounded-control bg-muted inset-ring inset-ring-line">
                <ShotPicture isSmall screenshot={screenshot} className="size-full object-contain" />
              </span>
              <span aria-hidden className="text-note text-tx2 tabular-nums">
                {clockText(screenshot.timestamp / SECOND)}
              </span>
            </button>
          </li>
        ))}
      </ul>
      {openId && <ScreenshotViewer sessionId={sessionId} screenshotId={openId} onClose={() => setOpenId(null)} />}
    </section>
  )
}

/** What is being said, when this computer will transcribe the recording. */
function ScreenLivePreviewCard() {
  const { t } = useT(screenTabWords)
  const { engine } = useScreenEngine()
  const isOff = useDesktopSettingsStore(({ values }) => readLivePreviewMode(values) === 'off')
  const status = useScreenLivePreview((preview) => preview.status)
  const isAside = useLivePreviewPace((pace) => pace.steppedAside)
  // These three cases show nothing at all, so they must be ruled out before the status texts
  // below.
  if (engine === 'cloud' || isOff || status === 'off') return null
  // Anything other than 'starting' that gets this far is described as unavailable.
  if (status !== 'live') {
    return (
      <p role="status" className="text-small text-tx2">
        {t(status === 'starting' ? 'screenLiveStarting' : 'screenLiveUnavailable')}
      </p>
    )
  }
  // A preview that stepped aside is still 'live', so its notice replaces the lines here and not
  // above.
  return (
    <Card className="flex flex-col gap-2">
      {isAside ? <PreviewNotice body={t('screenLiveAside')} /> : <LivePreviewLines />}
    </Card>
  )
}
