import { presentIdOf } from '@renderer/lib/reader/moved'
import { create } from 'zustand'
import { type ActiveLanguage, ORIGINAL_TAB } from './language-tabs'

interface ShownLanguage {
  recordingId: string
  active: ActiveLanguage
}

/** Stands for the translation that was changed last, as links from notifications ask for it. */
export const NEWEST_TRANSLATION = 'newest'

const ORIGINAL: ActiveLanguage = { key: ORIGINAL_TAB, language: null }

const useStore = create<ShownLanguage>(() => ({ recordingId: '', active: ORIGINAL }))

/** In which language the open recording is read. Every recording opens with its original. */
export function useShownLanguage(recordingId: string): ActiveLanguage {
  return useStore((shown) => (presentIdOf(shown.recordingId) === presentIdOf(recordingId) ? shown.active : ORIGINAL))
}

export function showLanguage(recordingId: string, active: ActiveLanguage): void {
  useStore.setState({ recordingId, active })
}
