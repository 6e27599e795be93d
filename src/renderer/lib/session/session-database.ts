/** A few values in IndexedDB. Unlike local storage, a write that has resolved survives a kill of the browser. */
const DATABASE = 'quorvel-session'
const STORE = 'values'

type Key = 'session' | 'data-owner'

let opening: Promise<IDBDatabase> | null = null

function openDatabase(): Promise<IDBDatabase> {
  opening ??= new Promise((resolve, reject) => {
    const request = indexedDB.open(DATABASE, 1)
    request.onupgradeneeded = () => request.result.createObjectStore(STORE)
    request.onsuccess = () => {
      request.result.onclose = () => {
        opening = null
      }
      resolve(request.result)
    }
    request.onerror = () => {
      opening = null
      reject(request.error)
    }
  })
  return opening
}

async function transact(mode: IDBTransactionMode, use: (store: IDBObjectStore) => IDBRequest): Promise<unknown> {
  const transaction = (await openDatabase()).transaction(STORE, mode, { durability: 'strict' })
  const request = use(transaction.objectStore(STORE))
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve(request.result)
    transaction.onabort = () => reject(transaction.error)
  })
}

/** What a full or damaged disk did not take. This page goes on with it, since a refresh token works only once. */
const unsaved = new Map<Key, unknown>()

export async function readValue(key: Key): Promise<unknown> {
  if (unsaved.has(key)) return unsaved.get(key)
  try {
    return await transact('readonly', (store) => store.get(key))
  } catch (error) {
    console.warn(`[Session] could not read the stored ${key}:`, error)
    return undefined
  }
}

export async function writeValue(key: Key, value: unknown): Promise<void> {
  try {
    await transact('readwrite', (store) => store.put(value, key))
    unsaved.delete(key)
  } catch (error) {
    console.warn(`[Session] could not store the ${key}; it lasts as long as this window:`, error)
    unsaved.set(key, value)
  }
}

/** Rejects when the value would be back at the next start. */
export async function deleteValue(key: Key): Promise<void> {
  try {
    await transact('readwrite', (store) => store.delete(key))
  } catch (error) {
    const isOnlyInMemory = unsaved.has(key) && opening === null
    if (!isOnlyInMemory) throw error
  }
  unsaved.delete(key)
}
