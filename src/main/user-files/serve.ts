import { realpath, stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { filePaths } from '@bridge/namespaces/audio'
import { type FileWriteRequest, file, type PdfRequest, type SaveDialogRequest } from '@bridge/namespaces/file'
import * as schemas from '@bridge/schemas/file'
import { grantPath, parseGrantedPath } from '@main/files/granted-paths'
import { parseOwnPath } from '@main/files/own-folders'
import { writeWholeFile } from '@main/files/whole-file'
import { successReply, valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { getMainWindow } from '@main/window/main-window'
import { documentPages } from '@node/browser/document-pages'
import { createLogger } from '@node/log'
import { AppError } from '@shared/errors'
import type { ShellPage } from '@shell/api'
import * as z from 'zod'

const log = createLogger('Files')

/** What we export or record. Opening a file of another kind could run it. */
const DOCUMENT_EXTENSIONS = new Set(
  [
    ['.txt', '.md', '.json', '.csv', '.srt', '.vtt', '.pdf', '.docx', '.pptx', '.zip'],
    ['.png', '.jpg', '.jpeg', '.webp'],
    ['.wav', '.mp3', '.m4a', '.ogg', '.opus', '.flac', '.mp4', '.webm', '.mov', '.mkv'],
  ].flat(),
)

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

/** Prints a document that a page built, and returns the PDF in Base64. */
async function renderPdf({ html, footer = '' }: PdfRequest): Promise<{ data: string }> {
  const pdf = await getShell().pages.printToPdf(html, documentPages(footer))
  return { data: Buffer.from(pdf).toString('base64') }
}

/** Hands a file to another program: only one that the person chose for this page, or one of our recordings. */
function openPath(page: ShellPage, path: string): Promise<boolean> {
  return withKnownFile(page, path, async (realPath) => {
    if (!DOCUMENT_EXTENSIONS.has(extname(realPath).toLowerCase())) throw new Error('it is not a document or recording')
    await getShell().outside.openPath(realPath)
  })
}

function showItemInFolder(page: ShellPage, path: string): Promise<boolean> {
  return withKnownFile(page, path, (realPath) => getShell().outside.showItemInFolder(realPath))
}

async function withKnownFile(
  page: ShellPage,
  path: string,
  use: (realPath: string) => Promise<void>,
): Promise<boolean> {
  const known = parseGrantedPath(page, path, 'read') ?? parseOwnPath(path)
  if (!known) return false
  try {
    await use(await realpath(known))
    return true
  } catch (error) {
    log.warn('a file could not be opened by the system:', error)
    return false
  }
}
