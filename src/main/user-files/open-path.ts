/** Hands a file to another program: only one that the person chose for this page, or one of our recordings. */
import { realpath } from 'node:fs/promises'
import { extname } from 'node:path'
import { parseGrantedPath } from '@main/files/granted-paths'
import { parseOwnPath } from '@main/files/own-folders'
import { getShell } from '@main/shell'
import { createLogger } from '@node/log'
import type { ShellPage } from '@shell/api'

const log = createLogger('Files')

/** What we export or record. Opening a file of another kind could run it. */
const DOCUMENT_EXTENSIONS = new Set(
  [
    ['.txt', '.md', '.json', '.csv', '.srt', '.vtt', '.pdf', '.docx', '.zip'],
    ['.png', '.jpg', '.jpeg', '.webp'],
    ['.wav', '.mp3', '.m4a', '.ogg', '.opus', '.flac', '.mp4', '.webm', '.mov', '.mkv'],
  ].flat(),
)

export function openPath(page: ShellPage, path: string): Promise<boolean> {
  return withKnownFile(page, path, async (realPath) => {
    if (!DOCUMENT_EXTENSIONS.has(extname(realPath).toLowerCase())) throw new Error('it is not a document or recording')
    await getShell().outside.openPath(realPath)
  })
}

export function showItemInFolder(page: ShellPage, path: string): Promise<boolean> {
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
