import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { create } from 'zustand'

interface OptOutState {
  confirmedThisSession: boolean
  confirm(): void
  reset(): void
}

/** Whether the person has confirmed keeping a recording out of the cloud. Never stored: every launch asks again. */
export const useOfflineOptOutStore = create<OptOutState>((set) => ({
  confirmedThisSession: false,
  confirm: () => set({ confirmedThisSession: true }),
  reset: () => set({ confirmedThisSession: false }),
}))

onSignOutCleanup(useOfflineOptOutStore.getState().reset)
