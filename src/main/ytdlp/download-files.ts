/** Each download has a temporary folder of its own. */
import { dirname, resolve } from 'node:path'
import { createTemporaryFolder, isTemporaryFolder, removeTemporaryFolder } from '@main/files/temporary'
import { AppError } from '@shared/errors'

/** The label of those folders. */
const TEMP_DIR_NAME = 'link-download-'

const MAX_DOWNLOAD_RANGE_BYTES = 64 * 1024 * 1024

export function createDownloadFolder(): Promise<string> {
  return createTemporaryFolder(TEMP_DIR_NAME)
}

function isDownloadPath(path: string): boolean {
  return isTemporaryFolder(dirname(resolve(path)), TEMP_DIR_NAME)
}

export function resolveDownloadPath(path: string): string {
  if (!path) throw new AppError('ACCESS_DENIED', 'Access denied: no download path')
  if (!isDownloadPath(path)) throw new AppError('ACCESS_DENIED', 'Access denied: path is outside the download sandbox')
  return resolve(path)
}

/** Deletes a downloaded file with its folder. Rejects for any other path. */
export async function removeDownload(path: string): Promise<void> {
  await removeTemporaryFolder(dirname(resolveDownloadPath(path)))
}

export function checkDownloadRange(start: number, end: number): void {
  const isValid = [start, end].every(Number.isSafeInteger) && start >= 0 && start < end
  if (!isValid || end - start > MAX_DOWNLOAD_RANGE_BYTES) {
    throw new AppError('DOWNLOAD_RANGE_INVALID', `DOWNLOAD_RANGE_INVALID: ${start}-${end}`)
  }
}
