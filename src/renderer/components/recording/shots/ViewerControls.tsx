/*
 * Draws the row of buttons below a screenshot: moving to a neighbour, zooming, and changing or
 * deleting the picture. It holds no state. The zoom comes from useZoom, and the other actions are
 * callbacks whose value also says whether they can be used.
 */
import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import { ChevronLeft, ChevronRight, Crop, Trash2, Undo2, ZoomIn, ZoomOut } from 'lucide-react'
import type { useZoom } from './use-zoom'
import { shotWords } from './words'

/** An action that is `false` can't be done now. */
interface ViewerControlsProps {
  zoom: ReturnType<typeof useZoom>
  /**
   * Disables crop and delete and shows undo as loading, so that two changes of the same picture
   * don't overlap.
   */
  isBusy: boolean
  onPrevious: false | (() => void)
  onNext: false | (() => void)
  onCrop(): void
  /**
   * False removes the button, while a false onPrevious or onNext only disables its button.
   */
  onUndoCrop: false | (() => void)
  onDelete(): void
}

export function ViewerControls({
  zoom: { view, zoomIn, zoomOut, resetZoom },
  isBusy,
  onPrevious,
  onNext,
  onCrop,
  onUndoCrop,
  onDelete,
}: ViewerControlsProps) {
  const { t } = useT(shotWords)
  // Scale 1 is the whole picture fitted into its stage, where zooming out and fitting would change
  // nothing.
  const isFitted = view.scale === 1
  // The icons that point in a direction are mirrored for text that runs from right to left. A
  // disabled button gets undefined as its handler, since false is no valid one.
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
