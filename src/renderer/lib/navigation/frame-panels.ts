import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { create } from 'zustand'

export type FramePanel = 'search' | 'help'

interface FramePanelsState {
  /** Only one is open at a time. */
  openPanel: FramePanel | null
  open(panel: FramePanel): void
  close(): void
}

export const useFramePanels = create<FramePanelsState>((set) => ({
  openPanel: null,
  open: (openPanel) => set({ openPanel }),
  close: () => set({ openPanel: null }),
}))

onSignOutCleanup(useFramePanels.getState().close)
