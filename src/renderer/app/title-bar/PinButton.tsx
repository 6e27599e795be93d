/*
 * Switches whether the window stays above others, and draws nothing where the launch values rule
 * that out. The state starts unpinned and is kept on this side; it is not read back from the main
 * process.
 */
import { cn } from '@renderer/components/ui/cn'
import { desktop, launchValues } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { Pin } from 'lucide-react'
import { create } from 'zustand'
import { TitleBarButton } from './TitleBarButton'
import { commandWindow } from './window-command'
import { titleBarWords } from './words'

/** Outside the button, which on macOS moves between the bar and the sidebar. */
const useIsPinned = create(() => false)

export function PinButton({ className }: { className?: string }) {
  const { t } = useT(titleBarWords)
  const isPinned = useIsPinned()
  // This stands after the hooks, which React needs to be called in the same order on each render.
  if (!launchValues.canStayOnTop) return null

  function toggle() {
    // The store and the command get the same value, both taken from this render.
    useIsPinned.setState(!isPinned)
    commandWindow(desktop.window.setAlwaysOnTop(!isPinned))
  }

  return (
    <TitleBarButton
      label={t(isPinned ? 'titleBarUnpin' : 'titleBarPin')}
      aria-pressed={isPinned}
      onClick={toggle}
      className={cn('w-9', className)}
    >
      <Pin className={cn('size-3.5', isPinned && 'fill-current text-acctx')} />
    </TitleBarButton>
  )
}
