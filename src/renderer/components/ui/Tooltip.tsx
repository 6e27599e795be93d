/*
 * Wraps Radix tooltips so that they open without delay and look alike. Each `Tooltip` brings its
 * own provider, so none is needed higher up. The trigger filters out focus that did not come from
 * the keyboard, and the content can add a shortcut and an arrow.
 */
import { Tooltip as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn'
import { FLOATING_MOTION_CLASSES, WINDOW_MARGIN } from './floating'
import { Kbd } from './Kbd'

export type TooltipSide = Primitive.TooltipContentProps['side']

/**
 * `disableHoverableContent` closes the tooltip as soon as the pointer leaves the trigger, even
 * towards the tooltip itself.
 */
export function Tooltip(props: Primitive.TooltipProps) {
  return (
    <Primitive.Provider delayDuration={0} disableHoverableContent>
      <Primitive.Root {...props} />
    </Primitive.Provider>
  )
}

/** Opens on focus only for the keyboard: a menu that restores the focus after a click leaves no tooltip behind. */
export function TooltipTrigger({ onFocus, ...props }: ComponentProps<typeof Primitive.Trigger>) {
  return (
    <Primitive.Trigger
      onFocus={(event) => {
        // The caller's handler runs first. Radix opens on focus unless the event's default was
        // prevented, so preventing it here keeps the tooltip shut.
        onFocus?.(event)
        if (!event.target.matches(':focus-visible')) event.preventDefault()
      }}
      {...props}
    />
  )
}

interface TooltipContentProps extends ComponentProps<typeof Primitive.Content> {
  hideArrow?: boolean
  shortcut?: string
}

/**
 * The arrow is filled with the panel's own background colour so that the two look like one shape.
 */
export function TooltipContent({ hideArrow = false, shortcut, className, children, ...props }: TooltipContentProps) {
  return (
    <Primitive.Portal>
      <Primitive.Content
        collisionPadding={WINDOW_MARGIN}
        className={cn(
          'wrap-anywhere z-tooltip max-w-80 rounded-chip bg-tx px-2.5 py-1.25 text-bg text-small',
          FLOATING_MOTION_CLASSES,
          className,
        )}
        {...props}
      >
        {children}
        {shortcut && <Kbd className="ms-2 text-bg/70">{shortcut}</Kbd>}
        {!hideArrow && <Primitive.Arrow className="fill-tx" />}
      </Primitive.Content>
    </Primitive.Portal>
  )
}
