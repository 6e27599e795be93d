import { stat } from 'node:fs/promises'
import { filePaths } from '@bridge/namespaces/audio'
import { type FileWriteRequest, file, type SaveDialogRequest } from '@bridge/namespaces/file'
import * as schemas from '@bridge/schemas/file'
import { grantPath, parseGrantedPath } from '@main/files/granted-paths'
import { writeWholeFile } from '@main/files/whole-file'
import { renderPdf } from '@main/pdf'
import { successReply, valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { getMainWindow } from '@main/window/main-window'
import { AppError } from '@shared/errors'
import type { ShellPage } from '@shell/api'
import * as z from 'zod'
import { openPath, showItemInFolder } from './open-path'

export function startUserFiles(): void {
  serve(file, {
    showSaveDialog: { args: [schemas.saveDialogRequest.optional()], run: showSaveDialog },
    write: { args: [schemas.writeRequest], run: successReply(writeChosenFile) },
    openPath: { args: [z.string()], run: valueOr(false, openPath) },
    showItemInFolder: { args: [z.string()], run: valueOr(false, showItemInFolder) },
    htmlToPdf: {
      args: [schemas.pdfRequest],
      run: successReply((_, request) => renderPdf(request)),
      refuse: () => ({ success: false, error: 'Invalid PDF export' }),
    },
  })
  serve(filePaths, {
    getPathForFile: {
      args: [z.string()],
      run: async (page, fileName) => {
        const path = await page.getPathOfFile(fileName)
        if (path) grantPath(page, path, 'read')
        return path
      },
    },
  })
}

async function showSaveDialog(
  page: ShellPage,
  request?: SaveDialogRequest,
): Promise<{ canceled: boolean; filePath?: string }> {
  const parent = getMainWindow()
  if (!parent) return { canceled: true }
  const filePath = await getShell().dialogs.showSaveDialog({
    title: request?.title || mainText('saveFileTitle'),
    defaultPath: request?.defaultPath || undefined,
    filters: request?.filters?.length ? request.filters : [{ name: mainText('allFiles'), extensions: ['*'] }],
    parent,
  })
  if (!filePath) return { canceled: true }
  grantPath(page, filePath, 'write')
  return { canceled: false, filePath }
}

async function writeChosenFile(page: ShellPage, { filePath, content, encoding = 'utf-8' }: FileWriteRequest) {
  const path = parseGrantedPath(page, filePath, 'write')
  if (!path) throw new AppError('BAD_INPUT', 'This path was not chosen in a save dialog')
  if (!Buffer.isEncoding(encoding)) throw new AppError('BAD_INPUT', `Unknown encoding: ${encoding}`)
  const bytes = typeof content === 'string' ? Buffer.from(content, encoding) : content
  // A file that was kept from other users stays so when it is replaced.
  const replaced = await stat(path).catch(() => null)
  await writeWholeFile(path, bytes, { mode: replaced?.mode })
}
