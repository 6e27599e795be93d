import { recording } from '@bridge/namespaces/recording'
import { resetUserStores } from '@renderer/lib/session/user-keys'
import { loadDesktopSettings, useDesktopSettingsStore } from '@renderer/lib/settings'
import { fakeCloud } from './fake-cloud'
import { fakeDesktop } from './fake-desktop'
import { fakeLocalMode, LITE } from './fake-local-mode'

/** A signed-in page whose recordings start on this computer, and nothing records yet. */
export async function fakeLocalRecorder(): Promise<void> {
  fakeCloud()
  resetUserStores()
  await loadDesktopSettings()
  fakeLocalMode({ hasEngine: true, ready: [LITE] })
  fakeDesktop.settings = { show_local_mode: 'true', live_local_mode_default: 'true', offline_meeting_stt_model: LITE }
  useDesktopSettingsStore.setState({ values: { ...fakeDesktop.settings } })
  fakeDesktop.handle(recording.getState, () => ({ kind: 'none' as const, isOwner: false, interrupted: null }))
}
