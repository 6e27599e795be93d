import { create } from 'zustand'
import type { SelectionPick } from './selection'

interface FindBar {
  isOpen: boolean
  /** The words with which it was opened. */
  pick: Pick<SelectionPick, 'text' | 'fromSummary' | 'occurrence'> | null
  /** Rises with every opening, also of the open bar. */
  openings: number
  open(pick?: FindBar['pick']): void
  close(): void
}

export const useFindBar = create<FindBar>((set) => ({
  isOpen: false,
  pick: null,
  openings: 0,
  open: (pick = null) => set(({ openings }) => ({ isOpen: true, pick, openings: openings + 1 })),
  close: () => set({ isOpen: false, pick: null }),
}))
