import { homedir } from 'node:os'
import type { OpenDialogOptions } from '../../api'
import type { DialogHost } from '..'
import { askInOwnWindow } from './own-window'
import type { PickerRequest } from './request'
import { askSystem } from './system'

export async function showOpenDialog(host: DialogHost, options: OpenDialogOptions): Promise<string | null> {
  const request: PickerRequest = {
    ...options,
    filters: [],
    folder: host.environment.HOME ?? homedir(),
    name: '',
  }
  const systemAnswer = await askSystem(host, request)
  return systemAnswer === undefined ? askInOwnWindow(host, request) : systemAnswer
}
