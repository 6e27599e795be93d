import type { NotReady } from '@renderer/lib/local-mode/live-engine'
import type { StartEngine } from '@renderer/lib/local-mode/start-engine'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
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

onSignOutCleanup(() => useStartScreenStore.setState(useStartScreenStore.getInitialState()))
