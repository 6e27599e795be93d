import { create } from 'zustand'
import type { ClipRange } from './clip-range'

interface ClipMoment {
  /** The range with which the dialog is open. */
  range: ClipRange | null
  open(range: ClipRange): void
  close(): void
}

/** The clip dialog opens from the More menu and from selected words. */
export const useClipMoment = create<ClipMoment>((set) => ({
  range: null,
  open: (range) => set({ range }),
  close: () => set({ range: null }),
}))
