import { cn } from '@renderer/components/ui/cn'
import { type KeyboardEvent, type PointerEvent, useRef } from 'react'

interface ResizeHandleProps {
  label: string
  /** A vertical handle sizes the pane after it, a horizontal one the pane above it. */
  orientation: 'vertical' | 'horizontal'
  value: number
  min: number
  max: number
  step: number
  /** The step with Shift. */
  longStep: number
  /** How much one pixel of a drag changes the value. */
  perPixel(): number
  /** `isFinal` is false for the steps of a drag. The value may lie outside the bounds. */
  onChange(value: number, isFinal: boolean): void
}

export function ResizeHandle({ label, orientation, value, min, max, onChange, ...steps }: ResizeHandleProps) {
  const isVertical = orientation === 'vertical'
  const drag = useRef<{ from: number; value: number; hasMoved: boolean } | null>(null)
  const positionOf = (event: PointerEvent) => (isVertical ? event.clientX : event.clientY)
  /** 1 where moving right or down makes the pane larger. */
  const signAt = (handle: Element) => (isVertical && !handle.matches(':dir(rtl)') ? -1 : 1)

  function press(event: PointerEvent) {
    if (event.button !== 0) return
    event.currentTarget.setPointerCapture(event.pointerId)
    drag.current = { from: positionOf(event), value, hasMoved: false }
  }

  function follow(event: PointerEvent, isFinal: boolean) {
    const start = drag.current
    if (!start) return
    const distance = positionOf(event) - start.from
    start.hasMoved ||= distance !== 0
    if (start.hasMoved) onChange(start.value + distance * signAt(event.currentTarget) * steps.perPixel(), isFinal)
  }

  function moveByKey(event: KeyboardEvent) {
    const step = (event.shiftKey ? steps.longStep : steps.step) * signAt(event.currentTarget)
    const [back, forth] = isVertical ? ['ArrowLeft', 'ArrowRight'] : ['ArrowUp', 'ArrowDown']
    const next = { [back]: value - step, [forth]: value + step, Home: min, End: max }[event.key]
    if (next === undefined) return
    event.preventDefault()
    onChange(next, true)
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule cannot be moved or hold the grip
    <div
      role="separator"
      tabIndex={0}
      aria-label={label}
      aria-orientation={orientation}
      aria-valuenow={value}
      aria-valuemin={min}
      aria-valuemax={max}
      className={cn(
        'group grid shrink-0 touch-none select-none place-items-center rounded-chip -outline-offset-2',
        isVertical ? 'w-6 cursor-col-resize' : 'h-4 cursor-row-resize',
      )}
      onPointerDown={press}
      onPointerMove={(event) => follow(event, false)}
      onPointerUp={(event) => follow(event, true)}
      onLostPointerCapture={() => {
        drag.current = null
      }}
      onKeyDown={moveByKey}
    >
      <span
        className={cn('rounded-round bg-line2 transition group-hover:bg-tx3', isVertical ? 'h-9 w-1' : 'h-1 w-9')}
      />
    </div>
  )
}
