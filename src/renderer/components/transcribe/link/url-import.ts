/** The cloud service fetches a link by itself, where this computer could not. */
import { APIError } from '@renderer/lib/cloud/client'
import { postForEvents } from '@renderer/lib/cloud/event-stream'
import { apiPath } from '@renderer/lib/cloud/path'
import { parseSseLines } from '@shared/cloud/event-stream'
import type { ImportedLink, LinkImportProgress } from '@shared/cloud/link-import'
import { AppError } from '@shared/errors'
import { isNonEmptyText, isRecord, parseJson } from '@shared/json'
import { parseLink, SOCIAL_PLATFORMS } from './platforms'

/** Sites whose links are known to work. */
const SUPPORTED_PLATFORMS: readonly string[] = [
  ...SOCIAL_PLATFORMS.flatMap(({ hosts }) => hosts),
  ...['bandcamp.com', 'podcasts.apple.com', 'ted.com', 'coursera.org'],
]

interface ImportOptions {
  signal: AbortSignal
  onProgress(progress: LinkImportProgress): void
}

export function isValidMediaUrl(text: string): boolean {
  const host = parseLink(text)?.hostname
  return host !== undefined && SUPPORTED_PLATFORMS.some((known) => host.includes(known))
}

/**
 * Resolves once the media is in the cloud, where its transcription is still to be started. Rejects with `YTDLP_FAILED`
 * and the words of yt-dlp or the service, or like any request that got no answer or has nobody signed in.
 */
export async function importLinkInCloud(url: string, options: ImportOptions): Promise<ImportedLink> {
  try {
    return await importFromUrl(url, options)
  } catch (error) {
    const wasRefused = error instanceof APIError && error.status >= 400 && error.status !== 401
    throw wasRefused ? new AppError('YTDLP_FAILED', error.message, { cause: error }) : error
  }
}

async function importFromUrl(url: string, { signal, onProgress }: ImportOptions): Promise<ImportedLink> {
  for await (const { data } of postForEvents(apiPath`/import/url`, { url }, { signal, parse: parseSseLines })) {
    const event = parseJson(data)
    if (!isRecord(event)) console.warn('[Link] unreadable progress of an import:', data.length)
    else if (isNonEmptyText(event.error)) throw new AppError('YTDLP_FAILED', event.error)
    else if (event.complete !== true) onProgress(event as unknown as LinkImportProgress)
    else return event as unknown as ImportedLink
  }
  throw new APIError('Network error: the connection broke before the import was complete', 0, 'STREAM_CUT')
}
