import { cn } from '@renderer/components/ui/cn'
import { IconButton, type IconButtonProps } from '@renderer/components/ui/IconButton'

/** As high as the bar and square-cornered, so that the window's corner itself can be clicked. */
export const TITLE_BAR_BUTTON_CLASSES = 'h-titlebar w-11 rounded-none -outline-offset-2! active:scale-none'

export function TitleBarButton({ className, ...props }: IconButtonProps) {
  return <IconButton tooltipSide="bottom" className={cn(TITLE_BAR_BUTTON_CLASSES, className)} {...props} />
}
