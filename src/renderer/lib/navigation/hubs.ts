import { windowStore } from '@renderer/lib/local-store'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { create } from 'zustand'
import { PLACES } from './places'

/** A hub shows its start tiles, or one of its tabs. */
type HubView = 'hub' | 'active'

export const RECORD_TABS = ['meeting', 'live', 'screen'] as const
export const TRANSCRIBE_TABS = ['upload', 'social', 'cloud'] as const

export type RecordTab = (typeof RECORD_TABS)[number]
export type TranscribeTab = (typeof TRANSCRIBE_TABS)[number]

interface HubState<Tab> {
  view: HubView
  activeTab: Tab
  setView(view: HubView): void
  setActiveTab(tab: Tab): void
  /** Called before going to the hub, which then shows this also when the address does not change. */
  requestFocus(view: HubView, tab: Tab): void
  /** Brings back what the hub showed before a reload, unless something else was asked for since. */
  hydrateFromSessionStorage(): void
}

function createHubStore<Tab extends string>(name: string, tabs: readonly Tab[], firstTab: Tab) {
  const keys = { view: `${name}-view`, tab: `${name}-tab`, launchId: `${name}-view-launch-id` }
  const readLaunchId = () => windowStore.read(`${name}-launch-id-active`)

  const store = create<HubState<Tab>>((set, get) => ({
    view: 'hub',
    activeTab: firstTab,
    setView: (view) => set({ view }),
    setActiveTab: (activeTab) => set({ activeTab }),
    requestFocus: (view, activeTab) => set({ view, activeTab }),
    hydrateFromSessionStorage() {
      if (get().view !== 'hub' || get().activeTab !== firstTab) return
      const launchId = readLaunchId()
      if (launchId && launchId === windowStore.read(keys.launchId)) {
        const activeTab = tabs.find((tab) => tab === windowStore.read(keys.tab)) ?? firstTab
        set({ view: windowStore.read(keys.view) === 'active' ? 'active' : 'hub', activeTab })
      } else {
        for (const key of Object.values(keys)) windowStore.remove(key)
      }
    },
  }))
  store.subscribe(({ view, activeTab }) => {
    windowStore.write(keys.view, view)
    windowStore.write(keys.tab, activeTab)
    windowStore.write(keys.launchId, readLaunchId() ?? '')
  })
  onSignOutCleanup(() => store.setState(store.getInitialState()))
  return store
}

export const useRecordHubStore = createHubStore('record', RECORD_TABS, 'live')
export const useTranscribeHubStore = createHubStore('transcribe', TRANSCRIBE_TABS, 'upload')

/** Where a transcription that was started in this panel is shown. */
function resolveJobDestination(panel: TranscribeTab) {
  return { route: PLACES.upload.href, view: 'active', activeTab: panel } as const
}

export function openTranscribePanel(panel: TranscribeTab, navigate: (route: string) => void): void {
  const { route, view, activeTab } = resolveJobDestination(panel)
  useTranscribeHubStore.getState().requestFocus(view, activeTab)
  navigate(route)
}
