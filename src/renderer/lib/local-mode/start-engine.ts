/** Where a live recording starts: remembered for each user, and for this computer as a whole. */
import { localStore } from '@renderer/lib/local-store'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import { getDesktopSetting, loadDesktopSettings, setDesktopSetting } from '@renderer/lib/settings'

export type StartEngine = 'local' | 'cloud'

export const DEVICE_ENGINE_SETTING = 'live_local_mode_default'

const userKey = () => namespacedCacheKey('start-engine', 'meeting')

/** Never rejects. */
export async function saveStartEngine(engine: StartEngine): Promise<void> {
  if (!getCurrentUserId() || !localStore.write(userKey(), engine)) {
    console.warn('[start-engine] could not remember the pick for this user:', engine)
  }
  await setDesktopSetting(DEVICE_ENGINE_SETTING, `${engine === 'local'}`).catch((error) =>
    console.warn('[start-engine] could not mirror the pick into the device setting:', error),
  )
}

export async function loadRememberedEngine(): Promise<StartEngine> {
  const remembered = localStore.read(userKey())
  if (remembered === 'local' || remembered === 'cloud') return remembered
  await loadDesktopSettings()
  return getDesktopSetting(DEVICE_ENGINE_SETTING) === 'true' ? 'local' : 'cloud'
}
