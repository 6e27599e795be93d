import { create } from 'zustand'

interface MacChromeState {
  /** On macOS the sidebar's first row is the title row, and the title bar steps aside for it. */
  sidebarHoldsTitle: boolean
  setSidebarHoldsTitle(holdsTitle: boolean): void
}

export const useMacChromeStore = create<MacChromeState>((set) => ({
  sidebarHoldsTitle: false,
  setSidebarHoldsTitle: (sidebarHoldsTitle) => set({ sidebarHoldsTitle }),
}))
