import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuShortcut,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { Kbd } from '@renderer/components/ui/Kbd'
import { ariaShortcut, shortcutLabel } from '@renderer/lib/appearance'
import { useT } from '@renderer/lib/i18n'
import { usePageFocusAfter } from '@renderer/lib/navigation/page-focus'
import { SHORTCUTS } from '@renderer/lib/navigation/shortcuts'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { Cloud, Link2, Mic, Monitor, Plus, Upload } from 'lucide-react'
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { frameWords } from '../words'
import { pauseSidebarHover } from './hover-pause'
import { type NewAction, OPEN_NEW_MENU_EVENT, openNewAction } from './new-actions'

export function NewMenu() {
  const { t } = useT(frameWords)
  const goTo = useGoTo()
  const [isOpen, setIsOpen] = useState(false)
  const focus = usePageFocusAfter()
  useWindowEvent(OPEN_NEW_MENU_EVENT, () => setIsOpen(true))

  const itemOf = (action: NewAction) => ({
    'data-new-action': action,
    onSelect() {
      focus.leaveForPage()
      // First, or the menu takes the focus back from the field that the page begins with.
      flushSync(() => setIsOpen(false))
      openNewAction(action, goTo)
      pauseSidebarHover()
    },
  })

  return (
    <DropdownMenu open={isOpen} onOpenChange={setIsOpen}>
      <DropdownMenuTrigger
        data-new-menu-trigger
        aria-keyshortcuts={ariaShortcut(SHORTCUTS.newMenu)}
        className="surface-2 flex h-9.5 rail:h-9 min-w-0 flex-1 rail:flex-none items-center gap-2.25 rounded-row px-3 rail:px-2.5 font-strong shadow-elev1 inset-ring inset-ring-edge-2 transition hover:inset-ring-line2"
      >
        <Plus className="stroke-[2.4] text-acctx" />
        <span className="rail:sr-only truncate">{t('newMenu')}</span>
        <Kbd aria-hidden className="ms-auto rail:hidden">
          {shortcutLabel(SHORTCUTS.newMenu)}
        </Kbd>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start" className="min-w-65" onCloseAutoFocus={focus.onCloseAutoFocus}>
        <DropdownMenuItem {...itemOf('record')}>
          <Mic />
          {t('newMenuRecord')}
        </DropdownMenuItem>
        <DropdownMenuItem {...itemOf('screen')}>
          <Monitor />
          {t('newMenuScreen')}
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem {...itemOf('upload')} aria-keyshortcuts={ariaShortcut(SHORTCUTS.upload)}>
          <Upload />
          {t('newMenuUpload')}
          <DropdownMenuShortcut aria-hidden>{shortcutLabel(SHORTCUTS.upload)}</DropdownMenuShortcut>
        </DropdownMenuItem>
        <DropdownMenuItem {...itemOf('link')}>
          <Link2 />
          {t('newMenuLink')}
        </DropdownMenuItem>
        <DropdownMenuItem {...itemOf('cloud')}>
          <Cloud />
          {t('newMenuCloud')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
