/*
 * Asks the service for exports of a transcript, either as a finished file or as the outline of a
 * slide deck. Both ways build a query that starts with the format, append the options to it and go
 * through one function, which renews the session if needed before it sends the request. The
 * options come as a suffix with a leading `&`, so a parameter has to stand before them.
 */
import { fetchWithAuth, readJson } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { refreshIfExpiringSoon } from '@renderer/lib/session/keep-alive'
import type { RecapSlide } from '@shared/export/deck/slides'
import type { ExportOptions } from '@shared/export/options'

/** The extension of each format, and the keys of its names in the `desktop` words. */
export const FORMAT_INFO = {
  txt: { nameKey: 'apiFormatTxt', shortKey: 'exportShortTxt', extension: 'txt' },
  srt: { nameKey: 'apiFormatSrt', shortKey: 'exportShortSrt', extension: 'srt' },
  vtt: { nameKey: 'apiFormatVtt', shortKey: 'exportShortVtt', extension: 'vtt' },
  json: { nameKey: 'apiFormatJson', shortKey: 'apiFormatJson', extension: 'json' },
  md: { nameKey: 'apiFormatMd', shortKey: 'exportShortMd', extension: 'md' },
  pdf: { nameKey: 'apiFormatPdf', shortKey: 'exportShortPdf', extension: 'pdf' },
  docx: { nameKey: 'apiFormatDocx', shortKey: 'exportShortDocx', extension: 'docx' },
  pptx: { nameKey: 'apiFormatPptx', shortKey: 'exportShortPptx', extension: 'pptx' },
} as const

export type ExportFormat = keyof typeof FORMAT_INFO

/**
 * These count as false when not set. The transcript is missing here because it counts as true.
 */
const OPTIONAL_SECTIONS = [
  'includeSummary',
  'includeActions',
  'includeChapters',
  'includeTopics',
  'includeSentiment',
] as const
const MAX_TITLE_LENGTH = 200

/** What follows the format in an export's address; empty without options. */
export function exportQuery(options?: ExportOptions): string {
  if (!options) return ''
  const query = new URLSearchParams(OPTIONAL_SECTIONS.map((section) => [section, String(options[section] ?? false)]))
  query.set('includeTranscript', String(options.includeTranscript ?? true))
  // 'paragraph' is not sent, so it makes the same request as no choice at all.
  if (options.timestamps && options.timestamps !== 'paragraph') query.set('timestamps', options.timestamps)
  if (options.order?.length) query.set('order', options.order.join(','))
  // Trimmed before the cut, so blanks in front use up none of the length. A title of blanks alone
  // becomes empty and is not sent.
  const title = options.title?.trim().slice(0, MAX_TITLE_LENGTH)
  if (title) query.set('mediaFileName', title)
  return `&${query}`
}

export async function fetchPptxOutline(transcriptId: string, options?: ExportOptions): Promise<RecapSlide[]> {
  const reply = await requestExport(transcriptId, `format=pptx&preview=true&outline=true${exportQuery(options)}`)
  const { slides } = await readJson<{ slides?: unknown }>(reply)
  // A reply without a list gives no slides. The cast checks nothing: the entries are passed on as
  // they came.
  return Array.isArray(slides) ? (slides as RecapSlide[]) : []
}

export async function fetchExportBlob(
  transcriptId: string,
  format: ExportFormat,
  { preview = false, options }: { preview?: boolean; options?: ExportOptions } = {},
): Promise<Blob> {
  const query = `format=${format}${preview ? '&preview=true' : ''}${exportQuery(options)}`
  return (await requestExport(transcriptId, query)).blob()
}

async function requestExport(transcriptId: string, query: string): Promise<Response> {
  const path = apiPath`/transcripts/${transcriptId}/export`
  // Awaited, so that the request goes out after the renewal and not beside it.
  await refreshIfExpiringSoon()
  return fetchWithAuth(`${path}?${query}`)
}
