import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import { create } from 'zustand'
import type { CloudTranslationState } from './state'

/** The caption translation of the running cloud recording; null without one. */
export const useCloudTranslationStore = create<{ translation: CloudTranslationState | null }>(() => ({
  translation: null,
}))

/** Where the person's choices for it are stored. */
export const translationChoiceKey = (name: 'target' | 'display') => namespacedCacheKey('caption-translation', name)
