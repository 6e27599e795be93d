import { setDesktopSetting, useDesktopSetting, useDesktopSettingsStore } from '@renderer/lib/settings'

const SHOW_LOCAL_MODE = 'show_local_mode'

/** Whether this computer shows what belongs to Local Mode. Every window follows the one setting. */
export function useShowLocalMode(): { showLocalMode: boolean; loaded: boolean } {
  const showLocalMode = useDesktopSetting(SHOW_LOCAL_MODE) === 'true'
  return { showLocalMode, loaded: useDesktopSettingsStore((settings) => settings.isLoaded) }
}

export function saveShowLocalMode(isShown: boolean): Promise<void> {
  return setDesktopSetting(SHOW_LOCAL_MODE, `${isShown}`)
}
