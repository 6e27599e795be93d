import { Badge } from '@renderer/components/ui/Badge'
import { cn } from '@renderer/components/ui/cn'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { useT } from '@renderer/lib/i18n'
import type { ExitChoice } from '@renderer/meeting/state/exit'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import type { Seconds } from '@shared/time/durations'
import { CircleAlert, FileText, Sparkles, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { windowWords } from '../words'

/** Below this the menu recommends saving without AI. */
const VERY_SHORT_RECORDING_SECONDS: Seconds = 10

const ROWS = {
  enhance: { icon: Sparkles, label: 'exitMenuEnhance' },
  save: { icon: FileText, label: 'exitMenuSave' },
  discard: { icon: Trash2, label: 'exitMenuDiscard' },
} as const

interface ExitMenuProps {
  onSelect(choice: ExitChoice): void
  /** Each rise opens the menu. */
  openRequest: number
  disabled: boolean
  /** The Stop button. */
  children: ReactNode
}

export function ExitMenu({ onSelect, openRequest, disabled, children }: ExitMenuProps) {
  const { t } = useT(windowWords)
  const isVeryShort = useMeetingStore((meeting) => meeting.duration < VERY_SHORT_RECORDING_SECONDS)
  const [state, setState] = useState({ isOpen: false, seenRequest: openRequest })
  const isOpen = !disabled && (state.isOpen || openRequest > state.seenRequest)

  function row(choice: ExitChoice) {
    const { icon: Icon, label } = ROWS[choice]
    return (
      <DropdownMenuItem
        variant={choice === 'discard' ? 'destructive' : 'default'}
        className="py-2"
        onSelect={() => onSelect(choice)}
      >
        <Icon />
        <div className="min-w-0 flex-1">
          <div className="flex flex-wrap items-center gap-x-2 font-label">
            {t(label)}
            {choice === 'save' && isVeryShort && <Badge variant="secondary">{t('exitMenuRecommended')}</Badge>}
          </div>
          <div className={cn('text-small', choice !== 'discard' && 'text-tx2')}>{t(`${label}Hint`)}</div>
        </div>
      </DropdownMenuItem>
    )
  }

  return (
    <DropdownMenu
      modal={false}
      open={isOpen}
      onOpenChange={(next) => setState({ isOpen: next, seenRequest: openRequest })}
    >
      <DropdownMenuTrigger asChild disabled={disabled}>
        {children}
      </DropdownMenuTrigger>
      <DropdownMenuContent
        loop
        align="end"
        sideOffset={6}
        aria-label={t('exitMenuLabel')}
        aria-labelledby={undefined}
        className="min-w-70"
      >
        {isVeryShort && (
          <p className="mb-1 flex items-center gap-2.5 rounded-chip bg-warnbg px-2.5 py-1.5 text-small">
            <CircleAlert className="text-warn" />
            {t('exitMenuVeryShort')}
          </p>
        )}
        {row('enhance')}
        {row('save')}
        <DropdownMenuSeparator />
        {row('discard')}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
