import { reload } from '@bridge/namespaces/reload'
import { isRecording } from '@main/recording/is-recording'
import { getShell } from '@main/shell'
import { getMainWindow } from '@main/window/main-window'
import { safeSend } from '@main/window/push'
import type { KeyChord, ShellPage } from '@shell/api'

const RELOAD_CHORDS: KeyChord[] = [
  { key: 'r', control: true },
  { key: 'r', meta: true },
  { key: 'F5' },
  { key: 'F5', control: true },
].flatMap((chord) => [chord, { ...chord, shift: true }])

/** A reload ends a recording, so no key may cause one then. Otherwise the keys work in development only. */
export function attachReloadGuard(page: ShellPage): void {
  page.interceptKeys(RELOAD_CHORDS, () => {
    if (isRecording()) safeSend(getMainWindow(), reload.onBlockedWhileRecording)
    else if (!getShell().app.isPackaged) page.reload()
  })
}
