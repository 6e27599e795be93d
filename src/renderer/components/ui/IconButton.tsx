import { Button, type ButtonProps } from './Button'
import { Tooltip, TooltipContent, type TooltipSide, TooltipTrigger } from './Tooltip'

export interface IconButtonProps extends Omit<ButtonProps, 'size' | 'aria-label'> {
  /** Names the action, in the tooltip and for screen readers. */
  label: string
  /** The action's key as people read it, such as "Ctrl K". */
  shortcut?: string
  size?: 'sm' | 'md'
  tooltipSide?: TooltipSide
}

/** A button whose child is one icon. */
export function IconButton({
  label,
  shortcut,
  size = 'md',
  variant = 'ghost',
  tooltipSide,
  ...props
}: IconButtonProps) {
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button aria-label={label} variant={variant} size={size === 'sm' ? 'icon-sm' : 'icon'} {...props} />
      </TooltipTrigger>
      <TooltipContent side={tooltipSide} shortcut={shortcut} sideOffset={6} hideArrow>
        {label}
      </TooltipContent>
    </Tooltip>
  )
}
