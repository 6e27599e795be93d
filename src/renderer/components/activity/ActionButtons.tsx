import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import type { ActivityAction } from '@renderer/lib/activity/items'
import { type LucideIcon, Pause, Play, RotateCw, X } from 'lucide-react'
import type { MouseEvent } from 'react'

/** The other kinds are spelled out. */
const ICONS: Partial<Record<ActivityAction['kind'], LucideIcon>> = {
  cancel: X,
  dismiss: X,
  retry: RotateCw,
  pause: Pause,
  resume: Play,
}

interface ActionButtonsProps {
  actions: ActivityAction[]
  /** The element that names what the buttons act on. */
  describedBy: string
  showsLabels?: boolean
}

export function ActionButtons({ actions, describedBy, showsLabels = false }: ActionButtonsProps) {
  return (
    <div className="relative -my-1 flex min-w-7 shrink-0 gap-0.5">
      {actions.map(({ kind, label, run }) => {
        const Icon = ICONS[kind]
        const press = (event: MouseEvent<HTMLElement>) => {
          // The button may go with its row, and must not take the focus with it.
          event.currentTarget.closest<HTMLElement>('[role=dialog]')?.focus()
          run()
        }
        const shared = {
          size: 'sm',
          onClick: press,
          'aria-describedby': describedBy,
          'data-testid': `activity-action-${kind}`,
        } as const
        return Icon && !showsLabels ? (
          <IconButton key={kind} label={label} {...shared}>
            <Icon className="size-3.5" />
          </IconButton>
        ) : (
          <Button key={kind} {...shared}>
            {label}
          </Button>
        )
      })}
    </div>
  )
}
