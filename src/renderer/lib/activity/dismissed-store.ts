/*
 * Holds the hidden rows in a zustand store and mirrors them to local storage under the key of the
 * user. followDismissals fills the store for a user and loads again when the key changes
 * elsewhere. Hiding a row and showing it again both end in store, which prunes, writes and only
 * then publishes.
 */
import { localStore, onChangedElsewhere } from '@renderer/lib/local-store'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import type { Unsubscribe } from '@shared/events'
import { create } from 'zustand'
import { addDismissal, type Dismissals, dismissalStorageKey, loadDismissals, saveDismissals } from './dismissals'

/** The rows of the activity centre that the signed-in user has hidden, in any window. */
export const useDismissedActivityStore = create<{ dismissals: Dismissals }>(() => ({ dismissals: new Map() }))

// Only the copy in memory is emptied here.
onSignOutCleanup(() => useDismissedActivityStore.setState({ dismissals: new Map() }))

/**
 * Call the returned function before following another user, or a change under the old key would
 * load the old rows again.
 */
export function followDismissals(userId: string | null): Unsubscribe {
  const key = dismissalStorageKey(userId)
  const load = () => useDismissedActivityStore.setState({ dismissals: loadDismissals(localStore, key, Date.now()) })
  load()
  return onChangedElsewhere(key, load)
}

export function dismissItem(id: string): void {
  store(addDismissal(useDismissedActivityStore.getState().dismissals, id, Date.now()))
}

/** For work that runs again: its next failure is news. */
export function showAgain(ids: readonly string[]): void {
  const { dismissals } = useDismissedActivityStore.getState()
  store(new Map([...dismissals].filter(([id]) => !ids.includes(id))))
}

function store(changed: Dismissals): void {
  const dismissals = saveDismissals(localStore, dismissalStorageKey(getCurrentUserId()), changed, Date.now())
  useDismissedActivityStore.setState({ dismissals })
}
