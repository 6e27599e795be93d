import type { ShellApp, ShellDialogs } from '../api'
import type { BrowserSupervisor } from '../browser-supervisor'
import { showMessageBox } from './message-box'
import { showSaveDialog } from './save/save-dialog'

export interface DialogHost {
  app: Pick<ShellApp, 'platform' | 'getFolder'>
  supervisor: BrowserSupervisor
  environment: NodeJS.ProcessEnv
}

export function createDialogs(host: DialogHost): ShellDialogs {
  return {
    showMessageBox: (options) => showMessageBox(host.supervisor, options),
    showSaveDialog: (options) => showSaveDialog(host, options),
  }
}
