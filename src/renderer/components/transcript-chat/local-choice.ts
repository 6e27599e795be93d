import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'

const key = () => namespacedCacheKey('quorvel', 'on-device-ai-chosen')

/** Whether the person has picked this computer for their questions, so that later chats begin with it. */
export function isDefaultAiModelChosen(): boolean {
  return localStore.read(key()) === 'true'
}

export function markDefaultAiModelChosen(): void {
  localStore.write(key(), 'true')
}
