import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { useT } from '@renderer/lib/i18n'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { screenRecording } from '@renderer/lib/screen/session/screen-recording'
import { ScreenBanners } from './ScreenBanners'
import { ScreenControls } from './ScreenControls'
import { ScreenLivePreviewCard } from './ScreenLivePreviewCard'
import { ScreenSetup } from './ScreenSetup'
import { ScreenshotStrip } from './ScreenshotStrip'
import { screenTabWords } from './words'

/** Records a screen or a window. The recording itself goes on when the person leaves this tab. */
export function ScreenRecordingTab() {
  const phase = useScreenRecordingStore((recording) => recording.phase)
  const isRunning = phase === 'recording' || phase === 'paused'
  // Its page may take a moment to load, in which this one still shows.
  const isEditorOpening = phase === 'editing' && location.hash.startsWith('#/screen-editor')
  const isFinishing = phase === 'processing' || isEditorOpening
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

function Finishing() {
  const { t } = useT(screenTabWords)
  const percent = useScreenRecordingStore((recording) => recording.encodingProgress)
  return (
    <div className="flex flex-col gap-2 py-9">
      <h2 className="font-strong text-head">{t('screenFinishing')}</h2>
      <p className="text-tx2">{t('screenFinishingBody')}</p>
      <ProgressBar className="mt-3 max-w-115" label={t('screenFinishing')} value={percent || null} />
    </div>
  )
}
