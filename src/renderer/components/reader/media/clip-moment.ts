import { create } from 'zustand'
import type { ClipRange } from './clip-range'

interface ClipMoment {
  /** The range with which the dialog is open. */
  range: ClipRange | null
  open(range: ClipRange): void
  close(): void
}

/** The clip dialog opens from the More menu, from selected words and from a chapter. */
export const useClipMoment = create<ClipMoment>((set) => ({
  range: null,
  open: (range) => set({ range }),
  close: () => set({ range: null }),
}))
