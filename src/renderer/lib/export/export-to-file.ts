import { assertCloudSafe } from '@renderer/lib/cloud/may-leave'
import { desktop } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { gotNoReply } from '@renderer/lib/library/detail'
import type { TranscriptContentForExport } from '@shared/export/content'
import type { ExportOptions } from '@shared/export/options'
import type { IpcSuccessResult } from '@shared/results'
import { cutFileName } from '@shared/text/file-name'
import { buildLocalExportFile, canExportLocally, isAheadOfAccount } from './build-file'
import { type ExportFormat, FORMAT_INFO, fetchExportBlob } from './requests'
import { exportWords } from './words'

type SavedExport = IpcSuccessResult<{ filePath: string }>
type ExportContent = { content: string | Uint8Array; encoding?: 'utf-8' | 'base64' }

const CANCELED = { success: false, error: 'Export canceled' } as const
const MAX_NAME_LENGTH = 100

/** The person closed the save dialog. */
export function isExportCanceled(reply: SavedExport): boolean {
  return !reply.success && reply.error === CANCELED.error
}

/**
 * Asks where to, then has the cloud service build the file. It is built here, of `content`, when there is no connection or
 * the service lacks something of it.
 */
export async function exportTranscriptNative(
  transcriptId: string,
  transcriptName: string,
  format: ExportFormat,
  options?: ExportOptions,
  content?: TranscriptContentForExport | null,
): Promise<SavedExport> {
  assertCloudSafe(transcriptId)
  const filePath = await askExportPath(transcriptName, format)
  if (!filePath) return CANCELED
  const buildHere = content && canExportLocally(format) ? () => buildLocalExportFile(content, format, options) : null
  if (buildHere && (await isAheadOfAccount(transcriptId))) return write(filePath, await buildHere())
  const file = await fetchExportBlob(transcriptId, format, { options }).then(
    async (blob) => ({ content: new Uint8Array(await blob.arrayBuffer()) }),
    (error: unknown) => {
      if (buildHere && gotNoReply(error)) return buildHere()
      throw error
    },
  )
  return write(filePath, file)
}

/** Saves an export that was built on this computer. */
export async function saveLocalExportNative(
  transcriptName: string,
  format: ExportFormat,
  file: string | ExportContent,
): Promise<SavedExport> {
  const filePath = await askExportPath(transcriptName, format)
  if (!filePath) return CANCELED
  return write(filePath, typeof file === 'string' ? { content: file, encoding: 'utf-8' } : file)
}

export async function askExportPath(transcriptName: string, format: ExportFormat): Promise<string | null> {
  const { t } = getT(exportWords)
  const { nameKey, extension } = FORMAT_INFO[format]
  const { canceled, filePath } = await desktop.file.showSaveDialog({
    title: t('apiExportDialogTitle', { format: t(nameKey) }),
    defaultPath: `${cutFileName(transcriptName.replace(/[<>:"/\\|?*]/g, '-').slice(0, MAX_NAME_LENGTH))}.${extension}`,
    filters: [
      { name: t(nameKey), extensions: [extension] },
      { name: t('apiFileTypeAll'), extensions: ['*'] },
    ],
  })
  return canceled || !filePath ? null : filePath
}

async function write(filePath: string, file: ExportContent): Promise<SavedExport> {
  const written = await desktop.file.write({ filePath, ...file })
  if (written.success) return { success: true, filePath }
  return { success: false, error: written.error || getT(exportWords).t('apiSaveFileFailed') }
}
