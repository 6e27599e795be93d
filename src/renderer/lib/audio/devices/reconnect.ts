import { desktop, launchValues } from '@renderer/lib/desktop'
import { delay } from '@shared/time/delay'

const LISTING_INTERVAL_MS = 100
const LISTING_ATTEMPTS = 50

/** After a restart of the sound server the browser lists no device. Resolves with true once it lists some again. */
export async function reconnectSoundServer(): Promise<boolean> {
  if (launchValues.platform !== 'linux' || (await hasSoundDevice())) return false
  if (!(await desktop.audio.reconnectSoundServer().catch(() => false))) return false
  for (let attempt = 0; attempt < LISTING_ATTEMPTS; attempt++) {
    await delay(LISTING_INTERVAL_MS)
    if (await hasSoundDevice()) return true
  }
  return false
}

async function hasSoundDevice(): Promise<boolean> {
  const devices = await navigator.mediaDevices.enumerateDevices()
  return devices.some(({ kind }) => kind !== 'videoinput')
}
