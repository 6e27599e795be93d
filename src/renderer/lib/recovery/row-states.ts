/** What the person is doing about the recordings to recover, for their rows and for the count in the sidebar. */
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { create } from 'zustand'

/** `gone`: it was recovered, discarded or put away. */
export type RowState = { type: 'recovering' | 'discarding' | 'choosing' | 'gone' } | { type: 'failed'; problem: string }

/** By the row's key. A row that only waits has no state. */
export const useRecoveryStates = create<Record<string, RowState | undefined>>(() => ({}))

onSignOutCleanup(() => useRecoveryStates.setState({}, true))

export function isBusy(state: RowState | undefined): boolean {
  return state?.type === 'recovering' || state?.type === 'discarding'
}

/** A scan that began earlier may still list what is gone by now. */
export function isDealtWith(state: RowState | undefined): boolean {
  return isBusy(state) || state?.type === 'gone'
}
