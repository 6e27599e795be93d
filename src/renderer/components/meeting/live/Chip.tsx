import { cn } from '@renderer/components/ui/cn'
import { Tooltip, TooltipContent, TooltipTrigger } from '@renderer/components/ui/Tooltip'
import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'

export const CHIP_CLASSES = 'inline-flex h-6.5 min-w-0 items-center gap-1.5 rounded-chip px-2.25 text-small'

interface ChipProps {
  icon: LucideIcon
  text: ReactNode
  tooltip: string
  className?: string
}

/** A fact about the running meeting, explained in its tooltip. */
export function Chip({ icon: Icon, text, tooltip, className }: ChipProps) {
  return (
    <Tooltip>
      <TooltipTrigger asChild tabIndex={0}>
        <span className={cn(CHIP_CLASSES, 'bg-fill text-tx2', className)}>
          <Icon aria-hidden className="size-3.5" />
          <span className="truncate">{text}</span>
        </span>
      </TooltipTrigger>
      <TooltipContent className="whitespace-pre-line">{tooltip}</TooltipContent>
    </Tooltip>
  )
}
