/** How many people the person expects to speak. Null is Auto. Read it before Start: a stream cannot change it. */
import { isValidMaxSpeakers } from '@renderer/lib/live/cloud/turns/max-speakers'
import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'

export const EXPECTED_SPEAKER_CHOICES = [2, 3, 4, 5, 6, 7, 8, 9, 10] as const

const storageKey = () => namespacedCacheKey('meeting-speakers', 'expected')

export function loadExpectedSpeakers(): number | null {
  const count = Number(localStore.read(storageKey()))
  return isValidMaxSpeakers(count) ? count : null
}

export function saveExpectedSpeakers(count: number | null): void {
  if (isValidMaxSpeakers(count)) localStore.write(storageKey(), `${count}`)
  else localStore.remove(storageKey())
}
