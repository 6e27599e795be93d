import { ImageCropper } from '@renderer/components/crop/ImageCropper'
import { DeleteShotDialog } from '@renderer/components/recording/shots/DeleteShotDialog'
import { shotWords } from '@renderer/components/recording/shots/words'
import { Button } from '@renderer/components/ui/Button'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { isFreeKey } from '@renderer/lib/media/player-keys'
import { notify } from '@renderer/lib/notify'
import { type ScreenshotItem, useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { cropScreenshot, imageFields, screenshotSrc } from '@renderer/lib/screen/shots/picture'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { minuteClock } from '@shared/time/clock'
import { SECOND } from '@shared/time/durations'
import { ChevronLeft, ChevronRight, Crop, Download, Trash2, Undo2 } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Picture } from './Picture'
import { saveScreenshot } from './save-files'
import { screenEditorWords } from './words'

interface ScreenshotStageProps {
  sessionId: string
  shot: ScreenshotItem | undefined
  isCropping: boolean
  onCropping(isCropping: boolean): void
  onView(id: string): void
}

/** One screenshot in the place of the video. */
export function ScreenshotStage({ sessionId, shot, isCropping, onCropping, onView }: ScreenshotStageProps) {
  const { t } = useT(screenEditorWords)
  const shots = useT(shotWords)
  const screenshots = useScreenRecordingStore((recording) => recording.screenshots)
  const [failedSrc, setFailedSrc] = useState<string | null>(null)
  const [isDeleting, setDeleting] = useState(false)
  const [change, isChanging] = useBusyAction(async (work: () => Promise<unknown>, failed: string) => {
    try {
      await work()
    } catch (error) {
      console.error(`[ScreenEditor] ${failed}:`, error)
      notify('error', t('screenShotCropFailed'))
    }
    onCropping(false)
  })
  const cropper = useRef<HTMLDivElement>(null)
  const cropButton = useRef<HTMLButtonElement>(null)
  const wasCropping = useRef(false)
  // The button that was pressed goes with the other controls, and takes the focus with it.
  useEffect(() => {
    if (wasCropping.current === isCropping) return
    wasCropping.current = isCropping
    const next = isCropping ? cropper.current?.querySelector('button') : cropButton.current
    next?.focus({ preventScroll: true })
  }, [isCropping])

  const index = screenshots.findIndex(({ id }) => id === shot?.id)
  const neighbour = (step: number) => screenshots[index + step]
  const view = (step: number) => {
    const next = neighbour(step)
    if (next) onView(next.id)
  }
  useWindowEvent('keydown', (event) => {
    if (!shot || isCropping || !isFreeKey(event)) return
    const forward = getComputedStyle(document.documentElement).direction === 'rtl' ? -1 : 1
    if (event.key === 'ArrowLeft') view(-forward)
    if (event.key === 'ArrowRight') view(forward)
    if (event.key === 'Delete') setDeleting(true)
  })
  if (!shot) {
    return (
      <EmptyState
        className="m-auto"
        title={t('screenEditorNoShots')}
        description={t('screenActionHintNoScreenshots')}
      />
    )
  }

  const src = screenshotSrc(shot)
  const aspect = shot.width / shot.height || 16 / 9
  if (isCropping) {
    return (
      // It has a row of buttons of its own.
      <div ref={cropper} className="mx-auto w-full" style={{ maxWidth: `calc((100cqh - 5rem) * ${aspect})` }}>
        <ImageCropper
          fitAspect
          imageSrc={src}
          imageWidth={shot.width}
          imageHeight={shot.height}
          onCrop={(crop) => void change(() => cropScreenshot(sessionId, shot, crop), 'Crop save failed')}
          onCancel={() => onCropping(false)}
        />
      </div>
    )
  }

  const time = minuteClock(shot.timestamp / SECOND)
  return (
    <>
      <Picture aspect={aspect}>
        {failedSrc === src ? (
          <p className="grid size-full place-items-center p-4 text-tx2">{t('screenShotMissing')}</p>
        ) : (
          <img
            src={src}
            alt={t('screenShotAt', { time })}
            draggable={false}
            className="absolute inset-0 size-full object-contain"
            onError={() => setFailedSrc(src)}
          />
        )}
      </Picture>
      <div className="flex min-h-10 flex-wrap items-center gap-2">
        <IconButton label={t('screenShotPrevious')} disabled={!neighbour(-1)} onClick={() => view(-1)}>
          <ChevronLeft className="rtl:-scale-x-100" />
        </IconButton>
        <IconButton label={t('screenShotNext')} disabled={!neighbour(1)} onClick={() => view(1)}>
          <ChevronRight className="rtl:-scale-x-100" />
        </IconButton>
        <span className="me-auto text-tx2 tabular-nums">{time}</span>
        {shot.isCropped && (
          <Button
            variant="ghost"
            loading={isChanging}
            onClick={() => void change(() => resetCrop(sessionId, shot), 'Crop reset failed')}
          >
            <Undo2 className="rtl:-scale-x-100" />
            {t('screenShotUncrop')}
          </Button>
        )}
        <Button ref={cropButton} variant="ghost" disabled={isChanging} onClick={() => onCropping(true)}>
          <Crop />
          {t('screenShotCrop')}
        </Button>
        <Button variant="ghost" onClick={() => void saveScreenshot(sessionId, shot)}>
          <Download />
          {t('screenShotSave')}
        </Button>
        <Button variant="ghost" disabled={isChanging} onClick={() => setDeleting(true)}>
          <Trash2 />
          {shots.t('shotViewerDelete')}
        </Button>
      </div>
      <DeleteShotDialog
        sessionId={sessionId}
        screenshotId={shot.id}
        open={isDeleting}
        onOpenChange={setDeleting}
        onDeleted={() => view(neighbour(1) ? 1 : -1)}
      />
    </>
  )
}

/** Back to the picture as it was taken, however often it was cropped. */
async function resetCrop(sessionId: string, shot: ScreenshotItem): Promise<void> {
  const whole = await desktop.recorder.resetScreenshotCrop(sessionId, shot.id)
  if (!whole.success) return
  useScreenRecordingStore.getState().updateScreenshot(shot.id, await imageFields(shot, whole, false))
}
