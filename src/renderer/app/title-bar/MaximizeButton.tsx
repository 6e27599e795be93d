/*
 * Runs the maximise button of the title bar and the menu of window places that hangs on it.
 * `openedBy` holds whether the menu is open and why, and a single timer serves both the delayed
 * opening and the delayed closing. Button and menu report the pointer to the same `stay` and
 * `leave`, so it can cross from one to the other. Icon and label follow what the main process
 * reports, not the press.
 */
import { Button } from '@renderer/components/ui/Button'
import { DropdownMenu, DropdownMenuTrigger } from '@renderer/components/ui/DropdownMenu'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useSubscription } from '@renderer/lib/use-subscription'
import { Copy, Square } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { SnapMenu } from './SnapMenu'
import { TITLE_BAR_BUTTON_CLASSES } from './TitleBarButton'
import { commandWindow } from './window-command'
import { titleBarWords } from './words'

const OPEN_AFTER_REST_MS = 600
const CLOSE_AFTER_LEAVING_MS = 300

/** A press maximises or restores. Resting on it, a right-click or the down key opens the window's places. */
export function MaximizeButton() {
  const { t } = useT(titleBarWords)
  const isMaximized = useIsMaximized()
  // A menu opened by 'rest' closes when the pointer leaves. One opened by 'request', through a
  // right-click or a key, stays until it is dismissed. Null means closed.
  const [openedBy, setOpenedBy] = useState<'rest' | 'request' | null>(null)
  const timer = useRef(0)
  const focusedBefore = useRef<Element | null>(null)

  function change(next: typeof openedBy) {
    clearTimeout(timer.current)
    // Noted only on the way from closed to open. Later the focus may already be inside the menu,
    // and the place to return to would be lost.
    if (next && !openedBy) focusedBefore.current = document.activeElement
    setOpenedBy(next)
  }

  function changeSoon(next: typeof openedBy, delayMs: number) {
    clearTimeout(timer.current)
    timer.current = window.setTimeout(() => change(next), delayMs)
  }

  function toggleMaximize() {
    // This also cancels a wait that is running, so the menu does not open over a button that was
    // just pressed.
    change(null)
    commandWindow(desktop.window.toggleMaximize())
  }

  const stay = () => clearTimeout(timer.current)
  // Leaving while the menu is closed only cancels the wait: a pointer that goes after 200 of the
  // 600 ms opens nothing. With the menu open by rest, coming back within 300 ms keeps it.
  const leave = () => (openedBy === 'rest' ? changeSoon(null, CLOSE_AFTER_LEAVING_MS) : stay())

  return (
    <DropdownMenu modal={false} open={openedBy !== null} onOpenChange={(isOpen) => change(isOpen ? 'request' : null)}>
      <DropdownMenuTrigger
        asChild
        onClick={toggleMaximize}
        // A handled press keeps the menu's own trigger from opening it.
        onPointerDown={(event) => event.preventDefault()}
        onKeyDown={(event) => {
          // Enter and space would open the menu through its trigger, so they are handled here. The
          // down key passes on to the trigger, which opens the menu as a 'request'.
          if (event.key !== 'Enter' && event.key !== ' ') return
          event.preventDefault()
          toggleMaximize()
        }}
        onContextMenu={(event) => {
          event.preventDefault()
          change('request')
        }}
        onPointerEnter={() => (openedBy ? stay() : changeSoon('rest', OPEN_AFTER_REST_MS))}
        onPointerLeave={leave}
      >
        <Button
          variant="ghost"
          size="icon"
          aria-label={t(isMaximized ? 'titleBarRestore' : 'titleBarMaximize')}
          className={TITLE_BAR_BUTTON_CLASSES}
        >
          {isMaximized ? <Copy className="size-3.5 -scale-x-100" /> : <Square className="size-3.5" />}
        </Button>
      </DropdownMenuTrigger>
      <SnapMenu
        onPointerEnter={stay}
        onPointerLeave={leave}
        // A pointer that only passed by must not take the focus out of a text.
        onCloseAutoFocus={(event) => {
          event.preventDefault()
          if (focusedBefore.current instanceof HTMLElement) takeLostFocus(focusedBefore.current)
        }}
      />
    </DropdownMenu>
  )
}

function useIsMaximized(): boolean {
  const [isMaximized, setIsMaximized] = useState(false)
  // Asks for the state at mount, since the subscription below reports changes only.
  useEffect(() => commandWindow(desktop.window.isMaximized().then(setIsMaximized)), [])
  useSubscription(desktop.window.onMaximizedChange, setIsMaximized)
  return isMaximized
}
