import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'

const key = () => namespacedCacheKey('quorvel', 'on-device-ai-chosen')

/**
 * Whether the person has picked this computer for their questions, so that chats begin with it. The application also
 * makes it the default by itself, when the first language model is there.
 */
export function isDefaultAiModelChosen(): boolean {
  return localStore.read(key()) === 'true'
}

export function markDefaultAiModelChosen(): void {
  localStore.write(key(), 'true')
}
