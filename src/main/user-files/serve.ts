import { stat } from 'node:fs/promises'
import { audio } from '@bridge/namespaces/audio'
import { type FileWriteRequest, file, type SaveDialogRequest } from '@bridge/namespaces/file'
import { grantPath, parseGrantedPath } from '@main/files/granted-paths'
import { writeWholeFile } from '@main/files/whole-file'
import { createLogger } from '@main/log'
import { renderPdf } from '@main/pdf'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { getMainWindow } from '@main/window/main-window'
import { errorMessage } from '@shared/errors'
import { isNonEmptyText } from '@shared/json'
import type { IpcSuccessResult } from '@shared/results'
import type { ShellPage } from '@shell/api'
import { openPath, showItemInFolder } from './open-path'

const log = createLogger('IPC')

export function serveFiles(): void {
  serve(file, {
    showSaveDialog,
    write: writeChosenFile,
    openPath,
    showItemInFolder,
    htmlToPdf: (_caller, request) => renderPdf(request),
  })
  serve(audio, {
    getPathForFile: async (page, fileName) => {
      const path = await page.getPathOfFile(fileName)
      if (path) grantPath(page, path, 'read')
      return path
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
    defaultPath: isNonEmptyText(request?.defaultPath) ? request.defaultPath : undefined,
    filters: request?.filters?.length ? request.filters : [{ name: mainText('allFiles'), extensions: ['*'] }],
    parent,
  })
  if (!filePath) return { canceled: true }
  grantPath(page, filePath, 'write')
  return { canceled: false, filePath }
}

async function writeChosenFile(page: ShellPage, request: FileWriteRequest): Promise<IpcSuccessResult> {
  try {
    const { filePath, content, encoding = 'utf-8' } = request
    const path = parseGrantedPath(page, filePath, 'write')
    if (!path) return { success: false, error: 'This path was not chosen in a save dialog' }
    if (!Buffer.isEncoding(encoding)) return { success: false, error: `Unknown encoding: ${encoding}` }
    const bytes = typeof content === 'string' ? Buffer.from(content, encoding) : content
    // A file that was kept from other users stays so when it is replaced.
    const replaced = await stat(path).catch(() => null)
    await writeWholeFile(path, bytes, { mode: replaced?.mode })
    return { success: true }
  } catch (error) {
    log.error('file:write failed:', error)
    return { success: false, error: errorMessage(error) }
  }
}
