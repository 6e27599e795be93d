import type { NotReady } from '@renderer/lib/local-mode/live-engine'
import type { StartEngine } from '@renderer/lib/local-mode/start-engine'
import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey, onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { create } from 'zustand'

/** Why nothing was recorded, in words for the person. */
export interface StartProblem {
  title: string
  body?: string
  /** The other engine, when it could record this meeting. */
  offer?: StartEngine
}

interface StartScreenState {
  title: string
  /** Typed while a start was under way that then failed. The next meeting begins with them. */
  keptNotes: string
  isStarting: boolean
  problem: StartProblem | null
  /** This computer was asked for and is not ready: the person is being asked what to do. */
  notReady: NotReady | null
}

/** It outlives the start screen, which gives way to the meeting and comes back when the start fails. */
export const useStartScreenStore = create<StartScreenState>(() => ({
  title: '',
  keptNotes: '',
  isStarting: false,
  problem: null,
  notReady: null,
}))

const keptNotesKey = () => namespacedCacheKey('start-notes', 'meeting')

// Whoever reloads the window while it connects makes the start fail.
useStartScreenStore.subscribe(({ keptNotes }, before) => {
  if (keptNotes === before.keptNotes) return
  if (!keptNotes || !localStore.write(keptNotesKey(), keptNotes)) localStore.remove(keptNotesKey())
})

/** Notes with pictures may be too large for the storage, and are then in this page's memory only. */
export function restoreKeptNotes(): void {
  const stored = localStore.read(keptNotesKey())
  if (stored) useStartScreenStore.setState({ keptNotes: stored })
}

onSignOutCleanup(() => useStartScreenStore.setState(useStartScreenStore.getInitialState()))
