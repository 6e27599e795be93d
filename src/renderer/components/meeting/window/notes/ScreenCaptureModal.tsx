import { Button } from '@renderer/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { commonWords, useT } from '@renderer/lib/i18n'
import type { Point, Rectangle } from '@shared/geometry'
import { type PointerEvent, useRef, useState } from 'react'
import { windowWords } from '../words'

/** In pixels of the picture. Anything smaller was a click. */
const MIN_REGION_PX = 20

interface ScreenCaptureModalProps {
  dataUrl: string
  /** With the chosen region, or with the whole picture when none was dragged. */
  onCapture(dataUrl: string): void
  onClose(): void
}

export function ScreenCaptureModal({ dataUrl, onCapture, onClose }: ScreenCaptureModalProps) {
  const { t } = useT(windowWords)
  const common = useT(commonWords)
  const picture = useRef<HTMLImageElement>(null)
  const dragStart = useRef<Point>({ x: 0, y: 0 })
  /** In shares of the picture's size. */
  const [region, setRegion] = useState<Rectangle | null>(null)

  function startDrag(event: PointerEvent): void {
    event.currentTarget.setPointerCapture(event.pointerId)
    dragStart.current = shareAt(event)
    setRegion(null)
  }

  function drag(event: PointerEvent): void {
    if (event.currentTarget.hasPointerCapture(event.pointerId)) setRegion(between(dragStart.current, shareAt(event)))
  }

  function confirm(): void {
    onCapture((region && picture.current && crop(picture.current, region)) || dataUrl)
    onClose()
  }

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="max-w-none">
        <DialogHeader>
          <DialogTitle>{t('screenshotTitle')}</DialogTitle>
          <DialogDescription>{t('screenshotHint')}</DialogDescription>
        </DialogHeader>
        <div
          className="relative mx-auto shrink-0 cursor-crosshair touch-none select-none overflow-hidden rounded-mark"
          onPointerDown={startDrag}
          onPointerMove={drag}
        >
          <img
            ref={picture}
            src={dataUrl}
            alt={t('screenshotPicture')}
            draggable={false}
            className="max-h-[calc(100vh-290px)]"
          />
          {region && (
            <div
              className="absolute shadow-[0_0_0_100vmax_var(--qv-scrim)] outline-2 outline-acc"
              style={{
                left: `${region.x * 100}%`,
                top: `${region.y * 100}%`,
                width: `${region.width * 100}%`,
                height: `${region.height * 100}%`,
              }}
            />
          )}
        </div>
        <DialogFooter>
          <Button onClick={onClose}>{common.t('cancel')}</Button>
          <Button autoFocus variant="main" onClick={confirm}>
            {t('screenshotAdd')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

function shareAt({ currentTarget, clientX, clientY }: PointerEvent): Point {
  const box = currentTarget.getBoundingClientRect()
  const inside = (share: number) => Math.min(1, Math.max(0, share))
  return { x: inside((clientX - box.left) / box.width), y: inside((clientY - box.top) / box.height) }
}

function between(a: Point, b: Point): Rectangle {
  return { x: Math.min(a.x, b.x), y: Math.min(a.y, b.y), width: Math.abs(a.x - b.x), height: Math.abs(a.y - b.y) }
}

function crop(picture: HTMLImageElement, region: Rectangle): string | null {
  const { naturalWidth, naturalHeight } = picture
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(region.width * naturalWidth)
  canvas.height = Math.round(region.height * naturalHeight)
  if (Math.min(canvas.width, canvas.height) < MIN_REGION_PX) return null
  canvas
    .getContext('2d')
    ?.drawImage(picture, -Math.round(region.x * naturalWidth), -Math.round(region.y * naturalHeight))
  return canvas.toDataURL('image/png')
}
