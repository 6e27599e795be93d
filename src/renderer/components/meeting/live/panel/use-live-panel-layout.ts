import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import { useState } from 'react'
import { DEFAULT_LIVE_PANEL_LAYOUT, type LivePanelLayout, parseLivePanelLayout } from './layout'

export type UpdateLayout = (patch: Partial<LivePanelLayout>, store?: boolean) => void

const storageKey = () => namespacedCacheKey('live-panel', 'layout')

/** Each user's own. `store` is false for the steps of a drag. */
export function useLivePanelLayout(): { layout: LivePanelLayout; update: UpdateLayout } {
  const [layout, setLayout] = useState(
    () => parseLivePanelLayout(localStore.read(storageKey())) ?? DEFAULT_LIVE_PANEL_LAYOUT,
  )
  return {
    layout,
    update(patch, store = true) {
      const next = { ...layout, ...patch }
      setLayout(next)
      if (store) localStore.writeJson(storageKey(), next)
    },
  }
}
