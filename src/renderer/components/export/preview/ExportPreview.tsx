/*
 * Shows what an export will contain before it is saved. Pages and the e-mail recap are drawn here
 * from `content`; the remaining formats are built here for a local recording and asked from the
 * cloud otherwise. The cloud path can still answer that the file is built here, and then the same
 * local builder is used. Text, slides and failures all travel as a `Preview`, which `PreviewOf`
 * turns into elements, while finished HTML goes to `Paper`.
 */
import { cn } from '@renderer/components/ui/cn'
import { Spinner } from '@renderer/components/ui/Spinner'
import { statusOf } from '@renderer/lib/errors/friendly'
import { canExportLocally, isAheadOfAccount } from '@renderer/lib/export/build-file'
import { buildDesktopEmailRecap } from '@renderer/lib/export/email-recap'
import type { SheetFormat } from '@renderer/lib/export/preferences'
import { type ExportFormat, exportQuery, fetchExportBlob, fetchPptxOutline } from '@renderer/lib/export/requests'
import { useT } from '@renderer/lib/i18n'
import { gotNoReply } from '@renderer/lib/library/detail'
import { useSettled } from '@renderer/lib/use-settled'
import type { TranscriptContentForExport } from '@shared/export/content'
import type { RecapSlide } from '@shared/export/deck/slides'
import type { ExportOptions } from '@shared/export/options'
import { buildPagePreview } from '@shared/export/pdf-page'
import { buildLocalExport } from '@shared/export/text-files'
import { useQuery } from '@tanstack/react-query'
import { useLayoutEffect, useRef } from 'react'
import { SlideDeckPreview } from '../deck/SlideDeckPreview'
import { exportSheetWords } from '../words'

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
    // Text, Markdown, subtitles and slides end up here. The cases above have taken `email` out of
    // the type, which `FromCloud` relies on.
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
  // This runs while React renders, so an error that got out would take the surrounding view down
  // with it. It becomes a message in place of the preview.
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
  // `isBuiltHere` is looked at before `failure`. When the service gives no reply for a format that
  // can be built here, the hook returns both, and the person sees the local text instead of the
  // error.
  return <PreviewOf preview={preview.isBuiltHere ? buildTextPreview({ format, content, options }) : preview} />
}

function PreviewOf({ preview: { text, slides, failure } }: { preview: Preview }) {
  const { t } = useT(exportSheetWords)
  if (failure) return <p className="m-auto max-w-80 text-center text-tx2">{t(failure)}</p>
  if (slides) return <SlideDeckPreview slides={slides} />
  // Compares with `undefined` because an empty text is a finished preview, while a `Preview` with
  // no field set means that the answer is still awaited.
  if (text === undefined) return <Spinner className="m-auto size-5 text-tx3" />
  return (
    <pre dir="auto" className="wrap-anywhere whitespace-pre-wrap font-sans text-ui">
      {text}
    </pre>
  )
}

interface PaperProps {
  /** Built by us, with everything from outside escaped. */
  html: string
  className?: string
}

/** Shows a document as its reader will see it: on white, and untouched by the styles of our pages. */
function Paper({ html, className }: PaperProps) {
  const holder = useRef<HTMLDivElement>(null)
  // A layout effect fills the box before the browser paints, so it does not flash up empty.
  useLayoutEffect(() => {
    const element = holder.current
    // An element takes a shadow root only once, and a second `attachShadow` throws. When `html`
    // changes, the open root from the first run is therefore found again and its content replaced.
    if (element) (element.shadowRoot ?? element.attachShadow({ mode: 'open' })).innerHTML = html
  }, [html])
  return (
    <div
      ref={holder}
      style={{ background: '#fff', colorScheme: 'light' }}
      className={cn('rounded-row p-10 shadow-pop', className)}
    />
  )
}

const QUIET_MS = 250

interface Preview {
  text?: string
  slides?: RecapSlide[]
  failure?: 'exportNoAccess' | 'exportPreviewFailed'
  /** So is the file: there is no connection, or the service lacks something of the recording. */
  isBuiltHere?: boolean
}

/** What the cloud service would write. It is asked once the choices have rested for a moment. */
function useCloudPreview(transcriptId: string, format: ExportFormat, options: ExportOptions): Preview {
  // One string stands for all choices. Strings compare by value, so a new `options` object with
  // the same choices neither restarts the wait nor asks again.
  const choices = format + exportQuery(options)
  const settled = useSettled(choices, QUIET_MS)
  // While `settled` lags behind `choices` the query is off, so quick changes in a row do not each
  // send a request. `networkMode: 'always'` lets it run without a connection too: it then fails,
  // which the code below needs, instead of pausing for good. An answer counts as fresh for as long
  // as it is in use and is dropped afterwards, and a failure shows without retries.
  const { data, error } = useQuery({
    queryKey: ['export-preview', transcriptId, choices],
    queryFn: async (): Promise<Preview> => {
      if (format === 'pptx') return { slides: await fetchPptxOutline(transcriptId, options) }
      // The format is checked first, which spares the question about the account when the file
      // could not be built here anyway.
      if (canExportLocally(format) && (await isAheadOfAccount(transcriptId))) return { isBuiltHere: true }
      return { text: await (await fetchExportBlob(transcriptId, format, { preview: true, options })).text() }
    },
    enabled: settled === choices,
    networkMode: 'always',
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
    retry: false,
    refetchOnWindowFocus: false,
    refetchOnReconnect: false,
  })
  if (!error) return data ?? {}
  // An error without a status counts as 0 and so becomes `exportPreviewFailed`; only 403 and 404
  // say that the access is gone.
  const failure = [403, 404].includes(statusOf(error) ?? 0) ? 'exportNoAccess' : 'exportPreviewFailed'
  return { failure, isBuiltHere: canExportLocally(format) && gotNoReply(error) }
}
