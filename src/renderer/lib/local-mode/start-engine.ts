/** Where a live recording starts: remembered for each user, and for this computer as a whole. */
import { localStore } from '@renderer/lib/local-store'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import { getDesktopSetting, loadDesktopSettings, setDesktopSetting, useDesktopSetting } from '@renderer/lib/settings'
import { useReducer } from 'react'
import { useShowLocalMode } from './show-local-mode'

export type StartEngine = 'local' | 'cloud'

const DEVICE_ENGINE_SETTING = 'live_local_mode_default'

const userKey = () => namespacedCacheKey('start-engine', 'meeting')
const informedKey = () => namespacedCacheKey('start-engine', 'informed')

/**
 * Whether the user has seen what of a recording leaves this computer. Another user may have set that, so until then no
 * recording starts without the screen that says it.
 */
export function knowsWhatLeaves(): boolean {
  return localStore.read(informedKey()) !== null
}

export function rememberWhatLeavesSeen(): void {
  localStore.write(informedKey(), 'true')
}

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
  await loadDesktopSettings()
  return rememberedEngine(getDesktopSetting(DEVICE_ENGINE_SETTING))
}

/** The remembered pick, or the cloud while Local Mode is hidden. */
export async function loadStartEngine(): Promise<StartEngine> {
  const remembered = await loadRememberedEngine()
  return getDesktopSetting('show_local_mode') === 'true' ? remembered : 'cloud'
}

/** The engine that `loadStartEngine` would return. It follows the picks of other windows. */
export function useStartEngine() {
  const { showLocalMode, loaded } = useShowLocalMode()
  const remembered = rememberedEngine(useDesktopSetting(DEVICE_ENGINE_SETTING))
  // The user's pick can change while the device setting stays the same.
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  return {
    engine: showLocalMode ? remembered : 'cloud',
    localOffered: showLocalMode,
    loaded,
    pick(engine: StartEngine) {
      void saveStartEngine(engine)
      redraw()
    },
  }
}

function rememberedEngine(deviceSetting: string | undefined): StartEngine {
  const own = localStore.read(userKey())
  if (own === 'local' || own === 'cloud') return own
  return deviceSetting === 'true' ? 'local' : 'cloud'
}
