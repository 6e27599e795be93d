/** A few values in IndexedDB. Unlike local storage, a write that has resolved survives a kill of the browser. */
import { ObjectStore } from '@renderer/lib/object-store'

const STORE = 'values'

type Key = 'session' | 'data-owner'

const values = new ObjectStore('quorvel-session', STORE, 1, (database) => database.createObjectStore(STORE))

/** What a full or damaged disk did not take. This page goes on with it, since a refresh token works only once. */
const unsaved = new Map<Key, unknown>()

export async function readValue(key: Key): Promise<unknown> {
  if (unsaved.has(key)) return unsaved.get(key)
  try {
    return await values.read((store) => store.get(key))
  } catch (error) {
    console.warn(`[Session] could not read the stored ${key}:`, error)
    return undefined
  }
}

export async function writeValue(key: Key, value: unknown): Promise<void> {
  try {
    await values.write((store) => store.put(value, key))
    unsaved.delete(key)
  } catch (error) {
    console.warn(`[Session] could not store the ${key}; it lasts as long as this window:`, error)
    unsaved.set(key, value)
  }
}

/** Rejects when the value would be back at the next start. */
export async function deleteValue(key: Key): Promise<void> {
  try {
    await values.write((store) => store.delete(key))
  } catch (error) {
    const isOnlyInMemory = unsaved.has(key) && !values.isOpen
    if (!isOnlyInMemory) throw error
  }
  unsaved.delete(key)
}
