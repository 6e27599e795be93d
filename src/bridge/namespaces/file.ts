import type { IpcSuccessResult } from '@shared/results'
import { request } from '../operations'

export interface SaveDialogRequest {
  title?: string
  defaultPath?: string
  filters?: { name: string; extensions: string[] }[]
}

export interface FileWriteRequest {
  /** A path that `showSaveDialog` answered to this page. */
  filePath: string
  content: string | Uint8Array
  encoding?: string
}

export const file = {
  htmlToPdf:
    request<(document: { html: string; footer?: string }) => IpcSuccessResult<{ data: string }>>('file:html-to-pdf'),
  openPath: request<(path: string) => boolean>('file:open-path'),
  showItemInFolder: request<(path: string) => boolean>('file:show-item-in-folder'),
  showSaveDialog: request<(options?: SaveDialogRequest) => { canceled: boolean; filePath?: string }>('dialog:showSave'),
  write: request<(file: FileWriteRequest) => IpcSuccessResult>('file:write'),
}
