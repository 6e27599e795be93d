import type { MainText } from '@shared/main-strings'
import type { ShellApp, ShellDialogs } from '../api'
import type { BrowserSupervisor } from '../browser-supervisor'
import { showMessageBox } from './message-box'
import { showOpenDialog } from './picker/open-dialog'
import { showSaveDialog } from './picker/save-dialog'

export interface DialogHost {
  app: Pick<ShellApp, 'platform' | 'getFolder'>
  supervisor: BrowserSupervisor
  environment: NodeJS.ProcessEnv
  text: MainText
}

export function createDialogs(host: DialogHost): ShellDialogs {
  return {
    showMessageBox: (options) => showMessageBox(host.supervisor, options),
    showSaveDialog: (options) => showSaveDialog(host, options),
    showOpenDialog: (options) => showOpenDialog(host, options),
  }
}
