import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { create } from 'zustand'

/** Of this page's session, for whoever is signed in. Who has asked for a calendar is told what can come next. */
export const usePromptStore = create<{ isDismissed: boolean; isEngaged: boolean }>(() => ({
  isDismissed: false,
  isEngaged: false,
}))

onSignOutCleanup(() => usePromptStore.setState(usePromptStore.getInitialState()))
