/*
 * Shows the stored screenshots one at a time in a dialog, where they can be zoomed, cropped and
 * deleted. The shown one is remembered by id, and its position is looked up at each render, so the
 * count and the neighbours follow the list in the store. While cropping, the cropper takes the
 * place of the zoom stage and the controls; its picture goes to useCropping, which changes the
 * screenshot, keeps one step to undo and then resets the zoom. Deleting asks in a dialog of its
 * own, and then leads to a neighbour or closes the viewer.
 */
import { ImageCropper } from '@renderer/components/crop/ImageCropper'
import { Button } from '@renderer/components/ui/Button'
import { Dialog, DialogContent, DialogTitle } from '@renderer/components/ui/Dialog'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { type ScreenshotItem, useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import {
  type CropUndo,
  cropScreenshot,
  type PictureData,
  screenshotSrc,
  undoCrop,
} from '@renderer/lib/screen/shots/picture'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { clockText } from '@shared/time/clock'
import { SECOND } from '@shared/time/durations'
import { ChevronLeft, ChevronRight, Crop, Trash2, Undo2, ZoomIn, ZoomOut } from 'lucide-react'
import { useState } from 'react'
import { DeleteShotDialog } from './DeleteShotDialog'
import { ShotPicture } from './ShotPicture'
import { useZoom } from './use-zoom'
import { shotWords } from './words'

interface ScreenshotViewerProps {
  sessionId: string
  /** The screenshot that it opens on. */
  screenshotId: string
  onClose(): void
}

/** The screenshots in the store, one at a time and as large as the window lets them be. */
export function ScreenshotViewer({ sessionId, screenshotId, onClose }: ScreenshotViewerProps) {
  const { t } = useT(shotWords)
  const screenshots = useScreenRecordingStore((recording) => recording.screenshots)
  // The prop gives the first value only. From then on the viewer itself decides what is shown.
  const [shownId, setShownId] = useState(screenshotId)
  const [isCropping, setCropping] = useState(false)
  const [isDeleting, setDeleting] = useState(false)
  const zoom = useZoom()
  const { resetZoom } = zoom
  const { crop, undoOf, isBusy } = useCropping(sessionId, resetZoom)
  // Gives -1 when the screenshot has left the list. The entry at -1 is undefined, and the viewer
  // then renders nothing.
  const index = screenshots.findIndex(({ id }) => id === shownId)
  const screenshot = screenshots[index]

  // Does nothing for a position outside the list, so the arrow keys need no check at either end.
  // The zoom goes back to fitted, as its offsets were made for the picture before.
  function show(position: number) {
    const next = screenshots[position]
    if (!next) return
    setShownId(next.id)
    resetZoom()
  }

  // On the window: a button that has just been disabled keeps the focus, but gets no more keys.
  useWindowEvent('keydown', (event) => {
    // The cropper and the delete question have their own use for keys. Combinations such as Ctrl
    // and minus are left to the browser.
    if (isCropping || isDeleting || event.ctrlKey || event.metaKey || event.altKey) return
    // Where text runs from right to left, the next screenshot lies to the left: ArrowLeft then
    // shows index - (-1), which is index + 1.
    const forward = getComputedStyle(document.documentElement).direction === 'rtl' ? -1 : 1
    // The equals sign zooms in as well, because on many keyboards it shares its key with plus and
    // needs no Shift.
    const keys: Record<string, () => void> = {
      ArrowLeft: () => show(index - forward),
      ArrowRight: () => show(index + forward),
      '+': zoom.zoomIn,
      '=': zoom.zoomIn,
      '-': zoom.zoomOut,
      '0': resetZoom,
      Delete: () => setDeleting(true),
    }
    const act = keys[event.key]
    // A key that is not in the table keeps its normal effect, such as Tab or Escape.
    if (!act) return
    event.preventDefault()
    act()
  })

  // Stands after the hooks, since React needs them to run in the same order at each render.
  if (!screenshot) return null

  // Called from the delete dialog with the list of the render it was opened in, which still holds
  // the deleted screenshot. So index + 1 is the one after it, and index - 1 the one before. Of a
  // and b, deleting b finds nothing after it and shows a; with no neighbour left, the viewer
  // closes.
  function showNeighbour() {
    const neighbour = screenshots[index + 1] ?? screenshots[index - 1]
    if (neighbour) setShownId(neighbour.id)
    else onClose()
  }

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent
        aria-describedby={undefined}
        className="h-full max-w-300 gap-3 p-5"
        onEscapeKeyDown={(event) => {
          // Escape leaves the cropping first. Without preventDefault it would close the whole
          // viewer.
          if (!isCropping) return
          event.preventDefault()
          setCropping(false)
        }}
      >
        <DialogTitle className="flex flex-wrap items-baseline gap-x-3 text-ui tabular-nums">
          {t('shotAt', { time: clockText(screenshot.timestamp / SECOND) })}
          <span className="text-small text-tx2">
            {t('shotViewerCount', { index: index + 1, count: screenshots.length })}
          </span>
        </DialogTitle>
        {isCropping ? (
          <CropStage
            screenshot={screenshot}
            onCrop={(picture) => {
              // The cropper closes before the crop is stored. Meanwhile isBusy disables the
              // controls that would change the picture again. Errors are handled in useCropping,
              // so the promise can be dropped.
              setCropping(false)
              void crop(screenshot, picture)
            }}
            onCancel={() => setCropping(false)}
          />
        ) : (
          <>
            <ZoomStage screenshot={screenshot} zoom={zoom} />
            <ViewerControls
              zoom={zoom}
              isBusy={isBusy}
              onPrevious={index > 0 && (() => show(index - 1))}
              onNext={index < screenshots.length - 1 && (() => show(index + 1))}
              onCrop={() => setCropping(true)}
              onUndoCrop={undoOf(screenshot)}
              onDelete={() => setDeleting(true)}
            />
          </>
        )}
        <DeleteShotDialog
          sessionId={sessionId}
          screenshotId={screenshot.id}
          open={isDeleting}
          onOpenChange={setDeleting}
          onDeleted={showNeighbour}
        />
      </DialogContent>
    </Dialog>
  )
}

interface CropStageProps {
  screenshot: ScreenshotItem
  onCrop(picture: PictureData): void
  onCancel(): void
}

/**
 * The rest props are onCrop and onCancel. They go to the cropper under these names, so they have
 * to match its own.
 */
function CropStage({ screenshot, ...on }: CropStageProps) {
  const { width, height } = screenshot
  // Takes the full width, or less where the height is the limit, with 72px of it kept free. In a
  // space of 1000 by 600, a picture of 160 by 90 gets (600 - 72) * 16 / 9, about 939px.
  return (
    <div className="@container-size grid min-h-0 flex-1 place-items-center overflow-y-auto">
      <div style={{ width: `min(100cqw, (100cqh - 72px) * ${width / height})` }} className="min-w-60">
        <ImageCropper fitAspect imageSrc={screenshotSrc(screenshot)} imageWidth={width} imageHeight={height} {...on} />
      </div>
    </div>
  )
}

function ZoomStage({ screenshot, zoom }: { screenshot: ScreenshotItem; zoom: ReturnType<typeof useZoom> }) {
  const { width, height } = screenshot
  const { stage, view, handlers } = zoom
  // The stage has exactly the size of the fitted picture, because useZoom measures it for its
  // limits. The offset is counted from the top left corner, hence the origin and the fixed
  // direction. At scale 2 and x -480, the middle of a stage 960 wide stays in place: 480 * 2 - 480
  // = 480.
  return (
    <div className="@container-size grid min-h-0 flex-1 place-items-center rounded-control bg-muted">
      <div
        ref={stage}
        dir="ltr"
        data-zoom={view.scale}
        className="touch-none overflow-hidden rounded-control data-[zoom='1']:cursor-default cursor-grab"
        style={{ width: `min(100cqw, 100cqh * ${width / height})`, aspectRatio: `${width} / ${height}` }}
        {...handlers}
      >
        <ShotPicture
          screenshot={screenshot}
          className="size-full origin-top-left"
          style={{ transform: `translate(${view.x}px, ${view.y}px) scale(${view.scale})` }}
        />
      </div>
    </div>
  )
}

/** Crops a screenshot, and takes the last crop back. */
function useCropping(sessionId: string, onChanged: () => void) {
  const { t } = useT(shotWords)
  // One step is kept. Another crop replaces it, and an undo clears it.
  const [undo, setUndo] = useState<CropUndo | null>(null)
  const [change, isBusy] = useBusyAction(async (work: () => Promise<CropUndo | null>) => {
    try {
      // Stored once the work has succeeded. After a failure the earlier step stays, so the undo
      // can be tried again.
      setUndo(await work())
      onChanged()
    } catch (error) {
      console.error('[ScreenshotViewer] the crop was not changed:', error)
      notify('error', t('shotViewerCropFailed'))
    }
  })
  // The undo belongs to one screenshot. On another one it is false, and it is offered again on
  // return, unless a different crop has replaced it.
  return {
    isBusy,
    crop: (screenshot: ScreenshotItem, picture: PictureData) =>
      change(() => cropScreenshot(sessionId, screenshot, picture)),
    /** False when there is nothing to take back. */
    undoOf: ({ id }: ScreenshotItem) =>
      undo?.id === id && (() => change(() => undoCrop(sessionId, undo).then(() => null))),
  }
}

/** An action that is `false` can't be done now. */
interface ViewerControlsProps {
  zoom: ReturnType<typeof useZoom>
  /**
   * A crop or an undo is still running. Zooming and moving between screenshots stay possible.
   */
  isBusy: boolean
  onPrevious: false | (() => void)
  onNext: false | (() => void)
  onCrop(): void
  onUndoCrop: false | (() => void)
  onDelete(): void
}

function ViewerControls({
  zoom: { view, zoomIn, zoomOut, resetZoom },
  isBusy,
  onPrevious,
  onNext,
  onCrop,
  onUndoCrop,
  onDelete,
}: ViewerControlsProps) {
  const { t } = useT(shotWords)
  // The fitted view is the smallest one, so there is nothing to zoom out of or to fit.
  const isFitted = view.scale === 1
  // Previous and next stay in their places when they can't be used, so the buttons don't shift
  // under the pointer; their false becomes undefined for onClick. Undo is left out entirely.
  return (
    <div className="flex flex-wrap items-center justify-center gap-x-6 gap-y-1">
      <div className="flex">
        <IconButton label={t('shotViewerPrevious')} disabled={!onPrevious} onClick={onPrevious || undefined}>
          <ChevronLeft className="rtl:-scale-x-100" />
        </IconButton>
        <IconButton label={t('shotViewerNext')} disabled={!onNext} onClick={onNext || undefined}>
          <ChevronRight className="rtl:-scale-x-100" />
        </IconButton>
      </div>
      <div className="flex">
        <IconButton label={t('shotViewerZoomOut')} shortcut="-" disabled={isFitted} onClick={zoomOut}>
          <ZoomOut />
        </IconButton>
        <IconButton label={t('shotViewerZoomIn')} shortcut="+" onClick={zoomIn}>
          <ZoomIn />
        </IconButton>
        <Button variant="ghost" disabled={isFitted} onClick={resetZoom}>
          {t('shotViewerFit')}
        </Button>
      </div>
      <div className="flex flex-wrap">
        <Button variant="ghost" disabled={isBusy} onClick={onCrop}>
          <Crop />
          {t('shotViewerCrop')}
        </Button>
        {onUndoCrop && (
          <Button variant="ghost" loading={isBusy} onClick={onUndoCrop}>
            <Undo2 className="rtl:-scale-x-100" />
            {t('shotViewerUndoCrop')}
          </Button>
        )}
        <Button variant="ghost" disabled={isBusy} onClick={onDelete}>
          <Trash2 />
          {t('shotViewerDelete')}
        </Button>
      </div>
    </div>
  )
}
