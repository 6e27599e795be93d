import { desktop } from '@renderer/lib/desktop'
import { useDesktopSetting } from '@renderer/lib/settings'
import { resolveFastModeSetting } from '@shared/models/fast-mode'
import { LOCAL_PACE_SETTING_KEY, minutesPerAudioHour, parseLocalPace } from '@shared/models/local-pace'
import { useQuery } from '@tanstack/react-query'

interface FastModeSetting {
  fastMode: boolean
  /** The value is this computer's default, not the person's choice. */
  picked: boolean
}

/** The minutes that this computer needs for an hour of audio; null until enough was measured. */
export function useLocalMinutesPerHour(): number | null {
  return minutesPerAudioHour(parseLocalPace(useDesktopSetting(LOCAL_PACE_SETTING_KEY)))
}

/** Follows the setting `offline_fast_mode`. */
export function useFastModeSetting(): FastModeSetting {
  const stored = useDesktopSetting('offline_fast_mode')
  return resolveFastModeSetting(stored, useFastModeDefault(stored !== 'true' && stored !== 'false'))
}

/** What suits this computer, and why; null until that is known. */
function useFastModeDefault(enabled: boolean) {
  const queryFn = () => desktop.offline.fastModeDefault()
  return useQuery({ queryKey: ['fast-mode-default'], queryFn, enabled, retry: false }).data ?? null
}
