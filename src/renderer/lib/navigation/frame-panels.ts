import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { useEffect, useRef } from 'react'
import { parsePath } from 'react-router'
import { create } from 'zustand'

type FramePanel = 'search' | 'help'

interface FramePanelsState {
  /** Only one is open at a time. */
  openPanel: FramePanel | null
  /** What the search begins with. */
  searchText: string
  open(panel: FramePanel, searchText?: string): void
  close(): void
}

export const useFramePanels = create<FramePanelsState>((set) => ({
  openPanel: null,
  searchText: '',
  open: (openPanel, searchText = '') => set({ openPanel, searchText }),
  close: () => set({ openPanel: null }),
}))

onSignOutCleanup(useFramePanels.getState().close)

/**
 * A page reached by shortcut, tray or link is not covered. Until it has loaded, the last one is still on screen: a panel
 * that the person opens meanwhile stays.
 */
export function useClosePanelsOnPageChange(pathname: string): void {
  const { openPanel, close } = useFramePanels()
  const openedFor = useRef<string>(undefined)
  useEffect(() => {
    if (openPanel) openedFor.current = parsePath(location.hash.slice(1) || '/').pathname
  }, [openPanel])
  useEffect(() => {
    if (openedFor.current !== pathname) close()
  }, [pathname, close])
}
