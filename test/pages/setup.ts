import '@renderer/styles/index.css'
import { afterEach } from 'vitest'
import { fakeDesktop } from './fake-desktop'

afterEach(() => {
  fakeDesktop.reset()
  localStorage.clear()
  sessionStorage.clear()
})
