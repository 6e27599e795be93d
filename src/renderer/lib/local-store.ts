import type { Unsubscribe } from '@shared/events'
import { parseJson } from '@shared/json'

/** Web storage that may be full, damaged or switched off: a failed read finds nothing, a failed write returns false. */
class SafeStore {
  constructor(private readonly open: () => Storage) {}

  read(key: string): string | null {
    return this.attempt((storage) => storage.getItem(key), null)
  }

  /** `undefined` when missing or damaged. An older version may have written the value: check its shape. */
  readJson(key: string): unknown {
    return parseJson(this.read(key))
  }

  write(key: string, text: string): boolean {
    return this.attempt((storage) => {
      storage.setItem(key, text)
      return true
    }, false)
  }

  writeJson(key: string, value: unknown): boolean {
    return this.write(key, JSON.stringify(value))
  }

  remove(key: string): void {
    this.attempt((storage) => storage.removeItem(key), undefined)
  }

  keys(prefix: string): string[] {
    return this.attempt((storage) => Object.keys(storage).filter((key) => key.startsWith(prefix)), [])
  }

  removeAll(prefix: string): void {
    for (const key of this.keys(prefix)) this.remove(key)
  }

  private attempt<Result>(use: (storage: Storage) => Result, fallback: Result): Result {
    try {
      return use(this.open())
    } catch {
      return fallback
    }
  }
}

/** Shared by all windows. It reaches the disk seconds after a write: what must outlive a crash belongs elsewhere. */
export const localStore = new SafeStore(() => localStorage)

/** Of this window alone: kept across a reload, gone when the application quits. */
export const windowStore = new SafeStore(() => sessionStorage)

/** Calls back when another window changed this key of `localStore`, or emptied the store. */
export function onChangedElsewhere(key: string, listener: () => void): Unsubscribe {
  const onStorage = (event: StorageEvent) => {
    if (event.key === key || event.key === null) listener()
  }
  window.addEventListener('storage', onStorage)
  return () => window.removeEventListener('storage', onStorage)
}
