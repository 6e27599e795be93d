import { useLayoutEffect } from 'react'
import { create } from 'zustand'
import { DevProfileBadge } from './DevProfileBadge'
import { PinButton } from './PinButton'

/** While the row is shown, the title bar steps aside for it. */
export const useSidebarHoldsTitle = create(() => false)

/** The system's window buttons float over the start of this row. */
export function MacSidebarTitleRow() {
  useLayoutEffect(() => {
    useSidebarHoldsTitle.setState(true)
    return () => useSidebarHoldsTitle.setState(false)
  }, [])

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
