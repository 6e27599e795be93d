/*
 * Types the requests with which a page has a PDF made, opens or shows a path, asks where to save,
 * and writes a file. The inputs are inferred from the schemas, so a change there changes these
 * signatures. `filePath` is optional in the dialog's reply and needs a check before it goes on to
 * `write`.
 */
import type { IpcSuccessResult } from '@shared/results'
import type * as z from 'zod'
import { request } from '../operations'
import type * as schemas from '../schemas/file'

export type SaveDialogRequest = z.infer<typeof schemas.saveDialogRequest>

export type FileWriteRequest = z.infer<typeof schemas.writeRequest>

export type PdfRequest = z.infer<typeof schemas.pdfRequest>

export const file = {
  htmlToPdf: request<(document: PdfRequest) => IpcSuccessResult<{ data: string }>>('file:html-to-pdf'),
  openPath: request<(path: string) => boolean>('file:open-path'),
  showItemInFolder: request<(path: string) => boolean>('file:show-item-in-folder'),
  showSaveDialog: request<(options?: SaveDialogRequest) => { canceled: boolean; filePath?: string }>('dialog:showSave'),
  write: request<(file: FileWriteRequest) => IpcSuccessResult>('file:write'),
}
