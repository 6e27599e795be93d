import { cn } from '@renderer/components/ui/cn'
import { DropdownMenu, DropdownMenuTrigger } from '@renderer/components/ui/DropdownMenu'
import { LogoBars } from '@renderer/components/ui/LogoBars'
import { isMacPlatform } from '@renderer/lib/appearance'
import { desktop, launchValues } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { Columns2, Minus, X } from 'lucide-react'
import type { PointerEvent, ReactNode } from 'react'
import { DevProfileBadge } from './DevProfileBadge'
import { MaximizeButton } from './MaximizeButton'
import { useMacChromeStore } from './mac-chrome'
import { PinButton } from './PinButton'
import { SnapMenu } from './SnapMenu'
import { TitleBarButton } from './TitleBarButton'
import { commandWindow } from './window-command'
import { titleBarWords } from './words'

/** False where the system draws the window's frame, and on macOS while the sidebar holds the title row. */
export function useHasTitleBar(): boolean {
  const sidebarHoldsTitle = useMacChromeStore((chrome) => chrome.sidebarHoldsTitle)
  return launchValues.isFrameless && !sidebarHoldsTitle
}

/** `children` are shown before the buttons. */
export function TitleBar({ children }: { children?: ReactNode }) {
  const isMac = isMacPlatform()
  if (!useHasTitleBar()) return null
  return (
    <header
      data-window-drag
      onPointerDown={keepDialogOpen}
      // macOS draws its own buttons in the top left corner, whatever the language.
      className={cn(
        'pointer-events-auto relative z-sticky flex h-titlebar shrink-0 select-none items-center gap-4 ps-5',
        isMac && 'pl-21',
      )}
    >
      <LogoBars />
      <DevProfileBadge />
      <div className="ms-auto flex items-center">
        {children}
        <PinButton />
        {isMac ? <SnapButton /> : <WindowButtons />}
      </div>
    </header>
  )
}

/** A modal dialog would take a press on the bar for a click outside, and close. */
function keepDialogOpen(event: PointerEvent): void {
  if (document.querySelector('[data-dialog-overlay]')) event.stopPropagation()
}

function WindowButtons() {
  const { t } = useT(titleBarWords)
  return (
    <>
      <TitleBarButton label={t('titleBarMinimize')} onClick={() => commandWindow(desktop.window.minimize())}>
        <Minus className="size-3.5" />
      </TitleBarButton>
      <MaximizeButton />
      <TitleBarButton label={t('titleBarClose')} onClick={() => commandWindow(desktop.window.close())}>
        <X />
      </TitleBarButton>
    </>
  )
}

function SnapButton() {
  const { t } = useT(titleBarWords)
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <TitleBarButton label={t('titleBarSnap')}>
          <Columns2 className="size-3.5" />
        </TitleBarButton>
      </DropdownMenuTrigger>
      <SnapMenu />
    </DropdownMenu>
  )
}
