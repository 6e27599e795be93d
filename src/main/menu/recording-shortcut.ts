import { hotkeyToggleRecording } from '@bridge/namespaces/tray'
import { runInBackground } from '@main/background'
import { getShell } from '@main/shell'
import { getMainWindow, showMainWindowAt } from '@main/window/main-window'
import { safeSend } from '@main/window/push'
import { createLogger } from '@node/log'
import { RECORDING_HOTKEY } from '@shared/recordings/hotkey'

const log = createLogger('Main')

/** The page decides whether the keys start or stop a recording. */
export function registerRecordingShortcut(): void {
  runInBackground('[Main] registering the global shortcut', async () => {
    const isRegistered = await getShell().shortcuts.register(RECORDING_HOTKEY, () => {
      // The window comes first, so that no recording starts out of sight.
      showMainWindowAt()
      safeSend(getMainWindow(), hotkeyToggleRecording)
    })
    if (!isRegistered) log.warn(`Global shortcut ${RECORDING_HOTKEY} could not be registered`)
  })
}
