/*
 * Draws the draggable row at the top of the macOS sidebar and records in a shared store, for as
 * long as it is mounted, that the sidebar holds the title.
 */
import { useLayoutEffect } from 'react'
import { DevProfileBadge } from './DevProfileBadge'
import { useMacChromeStore } from './mac-chrome'
import { PinButton } from './PinButton'

/** The system's window buttons float over the start of this row. */
export function MacSidebarTitleRow() {
  const setSidebarHoldsTitle = useMacChromeStore((chrome) => chrome.setSidebarHoldsTitle)
  // A layout effect runs before the paint, so two pins are not seen at once.
  useLayoutEffect(() => {
    setSidebarHoldsTitle(true)
    return () => setSidebarHoldsTitle(false)
  }, [setSidebarHoldsTitle])

  return (
    <div
      data-mac-sidebar-titlerow
      data-window-drag
      className="-mt-2.5 -mb-1 flex h-titlebar shrink-0 items-center justify-end gap-1"
    >
      <DevProfileBadge />
      <PinButton className="size-7 rounded-chip" />
    </div>
  )
}
