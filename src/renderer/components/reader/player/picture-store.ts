import { create } from 'zustand'

interface Picture {
  isHidden: boolean
  show(): void
  hide(): void
}

/** Whether the person wants to see a recording's video while it plays. */
export const usePicture = create<Picture>((set) => ({
  isHidden: false,
  show: () => set({ isHidden: false }),
  hide: () => set({ isHidden: true }),
}))
