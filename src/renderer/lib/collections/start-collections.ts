import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import type { CollectionLabel } from '@shared/cloud/collections'
import { create } from 'zustand'

/** What the next recording is for. A start takes it, so that the one after it begins with nothing picked. */
export const useStartCollections = create<{ picked: CollectionLabel[] }>(() => ({ picked: [] }))

onSignOutCleanup(() => useStartCollections.setState({ picked: [] }))

export function takeStartCollections(): CollectionLabel[] {
  const { picked } = useStartCollections.getState()
  useStartCollections.setState({ picked: [] })
  return picked
}
