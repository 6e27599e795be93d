import '@renderer/styles/index.css'
import { afterEach } from 'vitest'
import { fakeDesktop } from './fake-desktop'

// The last request of an earlier file may have stored its session again after the end of its test.
await new Promise<void>((resolve, reject) => {
  const deletion = indexedDB.deleteDatabase('quorvel-session')
  deletion.onsuccess = () => resolve()
  deletion.onerror = () => reject(deletion.error)
})

afterEach(() => {
  fakeDesktop.reset()
  localStorage.clear()
  sessionStorage.clear()
})
