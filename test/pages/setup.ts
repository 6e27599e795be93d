import '@renderer/styles/index.css'
import { afterEach } from 'vitest'
import { fakeDesktop } from './fake-desktop'

// The last request of an earlier file may have stored its session again, or unsent notes, after the end of its test.
for (const name of ['quorvel-session', 'quorvel-unsent-notes']) {
  await new Promise<void>((resolve, reject) => {
    const deletion = indexedDB.deleteDatabase(name)
    deletion.onsuccess = () => resolve()
    deletion.onerror = () => reject(deletion.error)
  })
}

afterEach(() => {
  fakeDesktop.reset()
  localStorage.clear()
  sessionStorage.clear()
})
