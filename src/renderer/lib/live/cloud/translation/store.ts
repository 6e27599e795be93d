import { create } from 'zustand'
import type { CloudTranslationState } from './state'

/** The caption translation of the running cloud recording; null without one. */
export const useCloudTranslationStore = create<{ translation: CloudTranslationState | null }>(() => ({
  translation: null,
}))
