/*
 * Draws the app's button, or lends its look to a child element, and handles the wait while an
 * action runs. Loading disables the button and passes its content through `BusyContent`, which
 * picks one of two ways to show the spinner: in place of a leading icon, or over the hidden label.
 */
import { Slot } from 'radix-ui'
import { Children, type ComponentProps, isValidElement, type ReactElement, type ReactNode } from 'react'
import { BusyLabel } from './BusyLabel'
import { cn } from './cn'
import { Spinner } from './Spinner'
import { useFocusAfterBusy } from './use-focus-after-busy'

const VARIANT_CLASSES = {
  /** The one main action of a view. */
  main: 'bg-acc font-strong text-onacc hover:bg-acchover',
  soft: 'bg-fill text-tx hover:bg-fill2 aria-expanded:bg-fill2',
  outline: 'text-tx inset-ring inset-ring-line2 hover:bg-hover aria-expanded:bg-hover',
  ghost: 'text-tx2 hover:bg-hover hover:text-tx aria-expanded:bg-here aria-expanded:text-tx',
  danger: 'bg-badbg text-bad inset-ring-bad/40 hover:inset-ring',
  ai: 'bg-aibg text-aitx inset-ring-ailine hover:inset-ring',
  stop: 'bg-stopbg font-strong text-stopfg before:size-2.75 before:rounded-[3px] before:bg-stopsq hover:opacity-90',
  link: 'h-auto rounded-mark px-0 text-acctx underline-offset-3 hover:underline',
}

const SIZE_CLASSES = {
  sm: 'h-7 gap-1.5 rounded-chip px-2.5 text-small',
  md: 'h-9 gap-2 rounded-control px-4 text-ui',
  lg: 'h-11 gap-2 rounded-row px-5 text-ui',
  icon: 'size-9 rounded-control',
  'icon-sm': 'size-7 rounded-chip',
}

export type ButtonVariant = keyof typeof VARIANT_CLASSES
type ButtonSize = keyof typeof SIZE_CLASSES

export interface ButtonProps extends ComponentProps<'button'> {
  variant?: ButtonVariant
  size?: ButtonSize
  /** Gives the button's look to its one child, such as a link. */
  asChild?: boolean
  /** Disables the button and shows a spinner, without changing its width. */
  loading?: boolean
}

export function Button({
  variant = 'soft',
  size = 'md',
  asChild = false,
  loading = false,
  disabled,
  className,
  children,
  ...props
}: ButtonProps) {
  // Loading disables the button, and a disabled button can't hold the keyboard focus, so the hook
  // is told of each change of `loading`.
  useFocusAfterBusy(loading)
  const Element = asChild ? Slot.Root : 'button'
  // `type` stands before the spread props, so a caller can pass `submit`; without that the button
  // never submits a form. `disabled` was taken out of the props, so they can't undo the one set by
  // `loading`. With `asChild` no spinner is drawn, because the slot needs its single child as it
  // is.
  return (
    <Element
      type={asChild ? undefined : 'button'}
      disabled={disabled || loading}
      aria-busy={loading || undefined}
      data-loading={loading ? '' : undefined}
      className={cn(
        'inline-flex shrink-0 items-center justify-center whitespace-nowrap font-label transition active:scale-98',
        SIZE_CLASSES[size],
        variant === 'ghost' && size === 'md' && 'px-3',
        VARIANT_CLASSES[variant],
        (disabled || loading) && 'pointer-events-none',
        !loading && 'disabled:opacity-50',
        className,
      )}
      {...props}
    >
      {loading && !asChild ? <BusyContent>{children}</BusyContent> : children}
    </Element>
  )
}

/**
 * An icon followed by "Save" becomes a spinner followed by "Save", while "Save" alone stays in
 * place, unseen, under a spinner. `Children.toArray` drops null and false, so a left-out icon does
 * not count as the first child, and it gives the elements keys, so `rest` can be drawn as a list.
 */
function BusyContent({ children }: { children: ReactNode }) {
  const [first, ...rest] = Children.toArray(children)
  if (!isIcon(first)) {
    return (
      <BusyLabel busy spinnerClassName="size-4">
        {children}
      </BusyLabel>
    )
  }
  return (
    <>
      <Spinner className={first.props.className} />
      {rest}
    </>
  )
}

/** An icon is a drawing or a component, with nothing written inside it. */
function isIcon(node: ReactNode): node is ReactElement<{ className?: string }> {
  // Plain text ends here. A `span` fails the next test even when empty, and so does a component
  // with children.
  if (!isValidElement<{ children?: ReactNode }>(node)) return false
  return node.type === 'svg' || (typeof node.type !== 'string' && node.props.children === undefined)
}
