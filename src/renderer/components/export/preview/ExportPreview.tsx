import { Spinner } from '@renderer/components/ui/Spinner'
import { canExportLocally } from '@renderer/lib/export/build-file'
import { buildDesktopEmailRecap } from '@renderer/lib/export/email-recap'
import type { SheetFormat } from '@renderer/lib/export/preferences'
import { useT } from '@renderer/lib/i18n'
import type { TranscriptContentForExport } from '@shared/export/content'
import type { ExportOptions } from '@shared/export/options'
import { buildPagePreview } from '@shared/export/pdf-page'
import { buildLocalExport } from '@shared/export/text-files'
import { SlideDeckPreview } from '../deck/SlideDeckPreview'
import { exportSheetWords } from '../words'
import { Paper } from './Paper'
import { type Preview, useCloudPreview } from './use-cloud-preview'

const TURNS_ON_PAGE = 8

interface ExportPreviewProps {
  transcriptId: string
  isLocal: boolean
  format: SheetFormat
  content: TranscriptContentForExport
  options: ExportOptions
}

export function ExportPreview({ transcriptId, isLocal, format, content, options }: ExportPreviewProps) {
  switch (format) {
    case 'pdf':
    case 'docx':
      return <PagePreview content={content} options={options} />
    case 'email':
      return <EmailPreview content={content} />
    default:
      if (isLocal) return <PreviewOf preview={buildTextPreview({ format, content, options })} />
      return <FromCloud transcriptId={transcriptId} format={format} content={content} options={options} />
  }
}

function PagePreview({ content, options }: Pick<ExportPreviewProps, 'content' | 'options'>) {
  return <Paper html={buildPagePreview(content, options, TURNS_ON_PAGE)} className="mx-auto max-w-180" />
}

function EmailPreview({ content }: Pick<ExportPreviewProps, 'content'>) {
  return <Paper html={buildDesktopEmailRecap(content).html} className="mx-auto max-w-160 p-7" />
}

function buildTextPreview({
  format,
  content,
  options,
}: Pick<ExportPreviewProps, 'format' | 'content' | 'options'>): Preview {
  try {
    return { text: buildLocalExport(content, format, options) }
  } catch (error) {
    console.error('[export] local preview failed', error)
    return { failure: 'exportPreviewFailed' }
  }
}

function FromCloud({
  transcriptId,
  format,
  content,
  options,
}: { format: Exclude<SheetFormat, 'email'> } & Omit<ExportPreviewProps, 'isLocal' | 'format'>) {
  const preview = useCloudPreview(transcriptId, format, options)
  const isBuiltHere = preview.isOffline && canExportLocally(format)
  return <PreviewOf preview={isBuiltHere ? buildTextPreview({ format, content, options }) : preview} />
}

function PreviewOf({ preview: { text, slides, failure } }: { preview: Preview }) {
  const { t } = useT(exportSheetWords)
  if (failure) return <p className="m-auto max-w-80 text-center text-tx2">{t(failure)}</p>
  if (slides) return <SlideDeckPreview slides={slides} />
  if (text === undefined) return <Spinner className="m-auto size-5 text-tx3" />
  return (
    <pre dir="auto" className="wrap-anywhere whitespace-pre-wrap font-sans text-ui">
      {text}
    </pre>
  )
}
