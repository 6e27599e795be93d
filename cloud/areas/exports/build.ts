/** Builds every format with the code that the application uses for recordings on a computer. */
import { Refusal } from '@cloud/http/refusal'
import { documentPages } from '@node/browser/document-pages'
import { findBrowser } from '@node/browser/find-browser'
import { printToPdf } from '@node/browser/print-to-pdf'
import { errorCode, errorMessage } from '@shared/errors'
import type { TranscriptContentForExport } from '@shared/export/content'
import type { RecapSlide, SlideScreenshot } from '@shared/export/deck/slides'
import type { ExportOptions } from '@shared/export/options'
import { buildPdfPage } from '@shared/export/pdf-page'
import { buildLocalExport, cuesOf, cueTime } from '@shared/export/text-files'
import { escapeHtml } from '@shared/text/escape-html'

export const EXPORT_TYPES = {
  txt: 'text/plain; charset=utf-8',
  md: 'text/markdown; charset=utf-8',
  srt: 'application/x-subrip; charset=utf-8',
  vtt: 'text/vtt; charset=utf-8',
  json: 'application/json; charset=utf-8',
  pdf: 'application/pdf',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
}

export type ExportFileFormat = keyof typeof EXPORT_TYPES

interface Deck {
  slides(): RecapSlide[]
  readPicture(screenshot: SlideScreenshot): Promise<string | null>
}

export async function buildExport(
  format: ExportFileFormat,
  content: TranscriptContentForExport,
  options: ExportOptions,
  deck: Deck,
): Promise<string | Uint8Array> {
  switch (format) {
    case 'txt':
    case 'md':
    case 'srt':
      return buildLocalExport(content, format, options)
    case 'vtt':
      return options.includeTranscript === false ? 'WEBVTT\n' : buildVtt(content)
    case 'json':
      return buildJson(content)
    case 'pdf':
      return buildPdf(content, options)
    case 'docx': {
      const { buildLocalDocx } = await import('@shared/export/docx')
      return Buffer.from(await buildLocalDocx(content, options), 'base64')
    }
    case 'pptx': {
      const { writeDeck } = await import('./deck/file')
      return writeDeck(deck.slides(), options.title || content.title, deck.readPicture)
    }
  }
}

function buildVtt(content: TranscriptContentForExport): string {
  const cues = cuesOf(content).map(
    ({ start, end, text }) => `${cueTime(start, '.')} --> ${cueTime(end, '.')}\n${escapeHtml(text)}\n`,
  )
  return ['WEBVTT\n', ...cues].join('\n')
}

function buildJson({ wording: _, ...content }: TranscriptContentForExport): string {
  return JSON.stringify(content, null, 2)
}

async function buildPdf(content: TranscriptContentForExport, options: ExportOptions): Promise<Uint8Array> {
  const { html, footer } = buildPdfPage(content, options)
  try {
    const program = { path: findBrowser(process.platform, process.env), environment: process.env }
    return await printToPdf(program, html, documentPages(footer))
  } catch (error) {
    if (errorCode(error) !== 'NO_BROWSER') throw error
    throw new Refusal(503, 'NO_BROWSER', errorMessage(error))
  }
}
