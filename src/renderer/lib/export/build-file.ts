/** Exports that are built on this computer. Nothing here asks the cloud. */
import { desktop, isUnserved, logFailure } from '@renderer/lib/desktop'
import type { TranscriptContentForExport } from '@shared/export/content'
import type { ExportOptions } from '@shared/export/options'
import { buildPdfPage } from '@shared/export/pdf-page'
import { buildLocalExport } from '@shared/export/text-files'
import DocxWorker from './docx-worker?worker'
import type { ExportFormat } from './requests'

interface ExportFile {
  content: string
  encoding: 'utf-8' | 'base64'
}

const LOCAL_FORMATS = ['txt', 'md', 'srt', 'docx', 'pdf']

export function canExportLocally(format: ExportFormat): boolean {
  return LOCAL_FORMATS.includes(format)
}

/** Whether this computer has written something of a recording that its account lacks: a file from there would, too. */
export async function isAheadOfAccount(transcriptId: string): Promise<boolean> {
  const late = await desktop.transcript.getLateWriting(transcriptId).catch(logFailure('[export] late writing:'))
  return Boolean(late)
}

/** Throws when the format is not built here, or the PDF could not be printed. */
export async function buildLocalExportFile(
  content: TranscriptContentForExport,
  format: ExportFormat,
  options: ExportOptions = {},
): Promise<ExportFile> {
  switch (format) {
    case 'docx':
      return { content: await writeDocx(content, options), encoding: 'base64' }
    case 'pdf':
      return { content: await renderLocalPdf(content, options), encoding: 'base64' }
    default:
      return { content: buildLocalExport(content, format, options), encoding: 'utf-8' }
  }
}

async function writeDocx(content: TranscriptContentForExport, options: ExportOptions): Promise<string> {
  const worker = new DocxWorker()
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data: file }: MessageEvent<string>) => resolve(file)
      worker.onerror = ({ message }) => reject(new Error(message))
      worker.postMessage([content, options])
    })
  } finally {
    worker.terminate()
  }
}

/** Returns the file in Base64. */
async function renderLocalPdf(content: TranscriptContentForExport, options: ExportOptions): Promise<string> {
  const reply = await desktop.file.htmlToPdf(buildPdfPage(content, options)).catch((error: unknown) => {
    throw isUnserved(error) ? new Error('PDF export is not available in this build') : error
  })
  if (!reply.success || !reply.data) throw new Error((!reply.success && reply.error) || 'PDF render failed')
  return reply.data
}
