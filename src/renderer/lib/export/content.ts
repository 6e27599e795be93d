import type { LocalFallbackSummary } from '@bridge/namespaces/transcript'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { fetchTranscriptDetail } from '@renderer/lib/library/detail'
import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import { startOfDetail } from '@renderer/lib/library/recording-start'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { getTranscriptNotes } from '@renderer/lib/transcript/requests'
import { exportContentOf, type TranscriptContentForExport } from '@shared/export/content'
import { DOCUMENT_WORDS, type Wording } from '@shared/export/wording'
import { ownNotesText } from '@shared/notes/own-notes'
import { withoutOwnPictures } from '@shared/notes/pictures'
import { copiesOf } from '@shared/recordings/copies'
import { nameSpeakersInList, namesInWriting } from '@shared/speakers/names'
import { readShareLink } from './recipients'
import { documentWords } from './words'

/** All but the person's notes: see `readMoreForExport`. */
export function buildExportContentFromDetail(detail: RecordingDetail, title: string): TranscriptContentForExport {
  const date = startOfDetail(detail)?.toISOString()
  const content = { ...exportContentOf(detail, title, documentWording()), date }
  if (!detail.local) return content
  const chapters = detail.local.chapters.map(({ start, headline, summary }) => ({
    start,
    title: headline,
    gist: summary,
  }))
  return { ...content, chapters: nameSpeakersInList(chapters, namesInWriting(detail.speakers)) }
}

interface MoreForExport {
  notes: string
  /** For a recording whose detail has none. */
  summary: string
  /** Of a recording that is shared by a link. */
  link?: string
}

/** What a recording's detail leaves out. Never rejects: an export goes on without it. */
export async function readMoreForExport(id: string): Promise<MoreForExport> {
  const local = await fetchLocalFallbackForExport(id)
  const { inAccount } = copiesOf({ id })
  const [cloudNotes, link] = inAccount
    ? await Promise.all([readCloudNotes(inAccount), readShareLink(inAccount)])
    : [null, undefined]
  return {
    // What lies here of a recording that went to the cloud is older, also when the notes were cleared there.
    notes: ownNotesText(cloudNotes ?? local?.originalContent),
    summary: withoutOwnPictures(local?.enrichmentEnhancedContent || local?.enhancedContent || ''),
    link,
  }
}

/** Without asking again for what the page has just shown. Null when the recording cannot be read. */
export async function readExportContent(id: string, title: string): Promise<TranscriptContentForExport | null> {
  const detail = await queryClient
    .fetchQuery({ queryKey: queryKeys.transcript(id), queryFn: () => fetchTranscriptDetail(id) })
    .catch(logFailure('[export] the recording could not be read:'))
  const content = detail ? buildExportContentFromDetail(detail, title) : null
  return content && copiesOf({ id }).onlyHere ? withMoreContent(content, await readMoreForExport(id)) : content
}

export function withMoreContent(content: TranscriptContentForExport, more: MoreForExport): TranscriptContentForExport {
  return {
    ...content,
    notes: content.notes ?? more.notes,
    summary: content.summary?.trim() || more.summary,
    link: content.link ?? more.link,
  }
}

/** What this computer holds beside the detail. */
async function fetchLocalFallbackForExport(id: string): Promise<LocalFallbackSummary | null> {
  if (!id) return null
  try {
    return await desktop.transcript.getLocalFallbackSummary(id)
  } catch (error) {
    console.warn('[export] local summary read failed (export goes on without it):', error)
    return null
  }
}

async function readCloudNotes(id: string): Promise<string | null> {
  try {
    return (await getTranscriptNotes(id)).notes?.contentMarkdown ?? null
  } catch (error) {
    console.warn('[export] the notes could not be read (export goes on without them):', error)
    return null
  }
}

function documentWording(): Wording {
  const { t, locale } = getT(documentWords)
  const keys = Object.keys(DOCUMENT_WORDS) as (keyof typeof DOCUMENT_WORDS)[]
  // Without values `{label}` stays as it is, for the document to fill.
  return { locale, words: Object.fromEntries(keys.map((key) => [key, t(key)])) as typeof DOCUMENT_WORDS }
}
