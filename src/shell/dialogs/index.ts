import type { ShellApp, ShellDialogs } from '../api'
import type { Stage } from '../stage'
import { showMessageBox } from './message-box'
import { showSaveDialog } from './save/save-dialog'

export interface DialogHost {
  app: Pick<ShellApp, 'platform' | 'getFolder'>
  stage: Stage
  environment: NodeJS.ProcessEnv
}

export function createDialogs(host: DialogHost): ShellDialogs {
  return {
    showMessageBox: (options) => showMessageBox(host.stage, options),
    showSaveDialog: (options) => showSaveDialog(host, options),
  }
}
