import { installApplicationMenu } from './application-menu'
import { registerRecordingShortcut } from './recording-shortcut'

export function startMenu(): void {
  installApplicationMenu()
  registerRecordingShortcut()
}
