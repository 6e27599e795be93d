import { cn } from './cn'

interface ToggleLabelProps {
  isOn: boolean
  whenOff: string
  whenOn: string
  className?: string
}

/** Both labels take up room, so that a button's width stays and nothing beside it moves. */
export function ToggleLabel({ isOn, whenOff, whenOn, className }: ToggleLabelProps) {
  return (
    <span className={cn('grid justify-items-center *:[grid-area:1/1]', className)}>
      <span className={cn(isOn && 'invisible')}>{whenOff}</span>
      <span className={cn(!isOn && 'invisible')}>{whenOn}</span>
    </span>
  )
}
