import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { create } from 'zustand'

/** A hub shows its start tiles, or one of its tabs. */
export type HubView = 'hub' | 'active'

export const RECORD_TABS = ['meeting', 'live', 'screen'] as const
export const TRANSCRIBE_TABS = ['upload', 'social', 'cloud'] as const

export type RecordTab = (typeof RECORD_TABS)[number]
export type TranscribeTab = (typeof TRANSCRIBE_TABS)[number]

interface HubState<Tab> {
  view: HubView
  activeTab: Tab
  /** Called before going to the hub, which then shows this also when the address does not change. */
  requestFocus(view: HubView, tab: Tab): void
}

function createHubStore<Tab>(firstTab: Tab) {
  const store = create<HubState<Tab>>((set) => ({
    view: 'hub',
    activeTab: firstTab,
    requestFocus: (view, activeTab) => set({ view, activeTab }),
  }))
  onSignOutCleanup(() => store.setState(store.getInitialState()))
  return store
}

export const useRecordHubStore = createHubStore<RecordTab>('live')
export const useTranscribeHubStore = createHubStore<TranscribeTab>('upload')
