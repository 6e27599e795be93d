/*
 * Lets the user frame a part of a picture and hands it over as a PNG data URL. The frame is kept
 * in pixels of the picture: `pointOf` turns screen positions into them, `dragCrop` works out the
 * new frame, and `frameStyle` turns it into percentages for display. A pointer drag lives in a ref
 * from press to release, while an arrow key makes one complete small drag. Nothing is cut until
 * the user confirms; then `cutOut` draws the framed part on a canvas.
 */
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { commonWords, useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { Point, Rectangle, Size } from '@shared/geometry'
import { type KeyboardEvent, type PointerEvent, useRef, useState } from 'react'
import { type DragMode, dragCrop, HANDLES, isInside, MIN_CROP_SIZE } from './crop-rect'
import { cropWords } from './words'

interface ImageCropperProps {
  imageSrc: string
  imageWidth: number
  imageHeight: number
  /** The parent sets the width. Otherwise the picture stands in a frame of 16 by 9. */
  fitAspect?: boolean
  /** In place of "Crop", where the whole picture will do as well: its button then has the focus. */
  confirmLabel?: string
  /**
   * `width` and `height` are those of the PNG, in whole pixels.
   */
  onCrop(picture: { dataUrl: string; width: number; height: number }): void
  onCancel(): void
}

/**
 * What a drag needs from its beginning: the point where it was pressed and the frame as it was
 * then.
 */
interface Drag {
  mode: DragMode
  from: Point
  start: Rectangle
}

/** Arrow keys move by a hundredth of the picture, and with Shift by one pixel. */
const KEY_STEPS = 100

/**
 * Each pair of positions puts the button's top left corner on a point of the frame, and its
 * negative margin of half its size then centres it there. `left-full` and `top-full` are the right
 * and bottom edges.
 */
const HANDLE_CLASSES = {
  nw: 'top-0 left-0 cursor-nwse-resize',
  n: 'top-0 left-1/2 cursor-ns-resize',
  ne: 'top-0 left-full cursor-nesw-resize',
  e: 'top-1/2 left-full cursor-ew-resize',
  se: 'top-full left-full cursor-nwse-resize',
  s: 'top-full left-1/2 cursor-ns-resize',
  sw: 'top-full left-0 cursor-nesw-resize',
  w: 'top-1/2 left-0 cursor-ew-resize',
}

/** Picks a part of a picture, by mouse, pen or keyboard. */
export function ImageCropper({
  imageSrc,
  imageWidth,
  imageHeight,
  fitAspect = false,
  confirmLabel,
  onCrop,
  onCancel,
}: ImageCropperProps) {
  const { t } = useT(cropWords)
  const common = useT(commonWords)
  const image = { width: imageWidth, height: imageHeight }
  const whole = { x: 0, y: 0, ...image }
  // The start value counts only at the first render, so a parent that shows another picture has to
  // mount the cropper anew, for example with a `key`.
  const [rect, setRect] = useState<Rectangle>(whole)
  // A ref, since the handlers need the current drag at once and nothing on screen depends on it.
  const drag = useRef<Drag>({ mode: 'none', from: { x: 0, y: 0 }, start: whole })
  const area = useRef<HTMLElement>(null)
  const picture = useRef<HTMLImageElement>(null)
  // Comparing sizes is enough: a frame inside the picture that is as large as the picture can only
  // start at 0, 0.
  const isWhole = rect.width === imageWidth && rect.height === imageHeight

  // For a picture 400 pixels wide that is shown 800 wide, a pointer 200 from the left edge is at x
  // = 100. The result can lie outside the picture during a drag; `dragCrop` limits it.
  function pointOf({ clientX, clientY }: PointerEvent): Point {
    const box = area.current?.getBoundingClientRect() ?? new DOMRect(0, 0, 1, 1)
    return {
      x: ((clientX - box.left) / box.width) * imageWidth,
      y: ((clientY - box.top) / box.height) * imageHeight,
    }
  }

  function onPointerDown(event: PointerEvent<HTMLElement>) {
    if (event.button !== 0) return
    const from = pointOf(event)
    // The dot inside a handle ignores the pointer, so the target is the button that carries
    // `data-handle`. Anywhere else `find` gives undefined.
    const handle = HANDLES.find((each) => each === (event.target as HTMLElement).dataset.handle)
    // There is nowhere to move a frame round the whole picture, so a drag inside it draws a new one.
    const mode = handle ?? (isInside(rect, from) && !isWhole ? 'move' : 'create')
    drag.current = { mode, from, start: rect }
    // With the capture, moves and the release still arrive here when the pointer leaves the
    // picture.
    event.currentTarget.setPointerCapture(event.pointerId)
  }

  function onPointerMove(event: PointerEvent) {
    const { mode, start, from } = drag.current
    // Always counted from the start of the drag, not from the last frame. A pointer that
    // overshoots the edge and comes back therefore finds the frame where it would have been
    // without the detour.
    if (mode !== 'none') setRect(dragCrop(mode, start, from, pointOf(event), image))
  }

  function onPointerUp() {
    // `mode` is copied before it is reset, because the check below still needs it. Without the
    // reset, the frame would follow the pointer after the release. A cancelled pointer ends up
    // here too.
    const { mode, start } = drag.current
    drag.current.mode = 'none'
    // A click draws nothing.
    if (mode === 'create' && (rect.width < MIN_CROP_SIZE || rect.height < MIN_CROP_SIZE)) setRect(start)
  }

  function onKeyDown(event: KeyboardEvent, mode: DragMode) {
    // 4 pixels for a picture 400 wide. For one 30 wide, 0.3 rounds to 0, so the least step is 1.
    // Up and down use the same step.
    const step = event.shiftKey ? 1 : Math.max(1, Math.round(imageWidth / KEY_STEPS))
    const by = { ArrowLeft: [-step, 0], ArrowRight: [step, 0], ArrowUp: [0, -step], ArrowDown: [0, step] }[event.key]
    // Other keys keep their usual effect, such as Tab to the next handle.
    if (!by) return
    event.preventDefault()
    event.stopPropagation()
    const [x = 0, y = 0] = by
    // The key counts as a drag from 0, 0 by the step, on top of the current frame. That works for
    // 'move' and the handles, which use only the distance; 'create' would take the points as
    // places in the picture.
    setRect(dragCrop(mode, rect, { x: 0, y: 0 }, { x, y }, image))
  }

  // The catch covers the canvas and also an `onCrop` that throws; the cropper stays as it is, and
  // the user can try again.
  function confirm() {
    try {
      if (picture.current) onCrop(cutOut(picture.current, rect, image))
    } catch (error) {
      console.error('[ImageCropper] the picture could not be cropped:', error)
      notify('error', t('cropFailed'))
    }
  }

  const percent = (part: number, all: number) => `${(part / all) * 100}%`
  // A picture at least as wide as 16 by 9 fills the frame's width, a narrower one its height, so
  // neither sticks out.
  const isWide = imageWidth / imageHeight >= 16 / 9
  return (
    <div className="flex min-w-0 flex-col gap-3">
      <div className={cn('p-2', !fitAspect && 'grid aspect-video place-items-center')}>
        {/* Left is left also where the text runs the other way. */}
        <section
          ref={area}
          dir="ltr"
          aria-label={t('cropLabel')}
          className={cn('relative cursor-crosshair touch-none select-none', fitAspect || isWide ? 'w-full' : 'h-full')}
          style={{ aspectRatio: `${imageWidth} / ${imageHeight}` }}
          onPointerDown={onPointerDown}
          onPointerMove={onPointerMove}
          onPointerUp={onPointerUp}
          onPointerCancel={onPointerUp}
        >
          <img ref={picture} src={imageSrc} alt="" draggable={false} className="size-full rounded-mark" />
          <div className="pointer-events-none absolute inset-0 overflow-hidden rounded-mark">
            <div className="absolute shadow-[0_0_0_9999px_var(--qv-scrim)]" style={frameStyle()} />
          </div>
          <div className="absolute" style={frameStyle()}>
            <button
              type="button"
              aria-label={t('cropMove')}
              className={cn('absolute inset-0 ring-2 ring-knob', !isWhole && 'cursor-move')}
              onKeyDown={(event) => onKeyDown(event, 'move')}
            />
            {HANDLES.map((handle) => (
              <button
                key={handle}
                type="button"
                data-handle={handle}
                aria-label={t('cropHandle', { side: handle })}
                className={cn('absolute -m-3.5 grid size-7 place-items-center rounded-round', HANDLE_CLASSES[handle])}
                onKeyDown={(event) => onKeyDown(event, handle)}
              >
                <span className="pointer-events-none size-3 rounded-round bg-acc ring-2 ring-knob" />
              </button>
            ))}
          </div>
        </section>
      </div>
      <div className="flex flex-wrap items-center justify-end gap-2">
        <span role="status" className="me-auto text-small text-tx2 tabular-nums">
          {t('cropSize', { width: Math.round(rect.width), height: Math.round(rect.height) })}
        </span>
        <Button variant="ghost" disabled={isWhole} onClick={() => setRect(whole)}>
          {t('cropReset')}
        </Button>
        <Button onClick={onCancel}>{common.t('cancel')}</Button>
        <Button variant="main" autoFocus={confirmLabel !== undefined} onClick={confirm}>
          {confirmLabel ?? t('cropConfirm')}
        </Button>
      </div>
    </div>
  )

  // Shared by the shade and the frame with its handles, so that they coincide. Percentages follow
  // the picture when its size on screen changes, without measuring.
  function frameStyle() {
    return {
      left: percent(rect.x, imageWidth),
      top: percent(rect.y, imageHeight),
      width: percent(rect.width, imageWidth),
      height: percent(rect.height, imageHeight),
    }
  }
}

/**
 * The file behind `picture` may have other dimensions than the ones given in `image`. If it is 800
 * wide and `image` says 400, a frame of 100 at x = 100 reads 200 pixels from x = 200 and writes
 * them 100 wide.
 */
function cutOut(picture: HTMLImageElement, rect: Rectangle, image: Size) {
  // A canvas without width or height gives no usable PNG, hence at least 1.
  const width = Math.max(1, Math.round(rect.width))
  const height = Math.max(1, Math.round(rect.height))
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d')
  if (!context) throw new Error('no 2d context')
  const [scaleX, scaleY] = [picture.naturalWidth / image.width, picture.naturalHeight / image.height]
  const [x, y] = [Math.round(rect.x), Math.round(rect.y)]
  context.drawImage(picture, x * scaleX, y * scaleY, width * scaleX, height * scaleY, 0, 0, width, height)
  return { dataUrl: canvas.toDataURL('image/png'), width, height }
}
