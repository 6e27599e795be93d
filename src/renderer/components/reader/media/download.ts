/** Fetches the files of a cloud recording, and gives them to the person as downloads. */

import { launchValues } from '@renderer/lib/desktop'
import { logFriendlyError } from '@renderer/lib/errors'
import { getT } from '@renderer/lib/i18n'
import { isLocalMediaAddress } from '@renderer/lib/media/address'
import { getAccessToken } from '@renderer/lib/session/access-token'
import { triggerDownload } from '@renderer/lib/trigger-download'
import { AppError } from '@shared/errors'
import { mediaWords } from './words'

/** Answered by the service itself, and only to its user. Other addresses are signed. */
const OWN_DOWNLOAD_PATH = '/api/v1/protected/media/download'
/** What the plain form of a ZIP can hold. */
const MAX_ZIP_BYTES = 0xffff_ffff - 1024 * 1024
/** The browser keeps finished blobs on disk, but loose chunks in memory. */
const BLOB_BYTES = 32 * 1024 * 1024

/**
 * One file of the ZIP. Its `fetch` is called when its turn comes, so no two parts are loaded at
 * once.
 */
export interface DownloadPart {
  label: string
  /** Its extension follows from what arrives. */
  fileName: string
  fetch(signal: AbortSignal): Promise<Blob>
}

interface MissingPart {
  label: string
  reason: string
}

export async function fetchMedia(address: string, signal?: AbortSignal): Promise<Response> {
  const { apiUrl } = launchValues.cloud
  const url = new URL(address, isLocalMediaAddress(address) ? location.href : apiUrl)
  // The access token goes along only when both origin and path match; any other address is fetched
  // without an Authorization header.
  const isOwn = url.origin === new URL(apiUrl).origin && url.pathname.startsWith(OWN_DOWNLOAD_PATH)
  const token = isOwn ? await getAccessToken() : null
  const reply = await fetch(url, { signal, headers: token ? { Authorization: `Bearer ${token}` } : {} })
  if (!reply.ok) throw new DownloadRefused(reply.status)
  return reply
}

/**
 * Keeps the HTTP status, which reasonOf puts into the words for the person.
 */
export class DownloadRefused extends AppError {
  constructor(readonly status: number) {
    super('DOWNLOAD_FAILED', `Download failed: ${status}`)
  }
}

/** With its dot. */
export function extensionOf(type: string): string {
  // Parameters are dropped first: "text/plain; charset=utf-8" leaves "plain" and so ".txt". A type
  // without a subtype leaves an empty one, which ends as ".bin".
  const [kind, subtype = ''] = type.replace(/;.*/, '').trim().toLowerCase().split('/')
  const known: Record<string, string> = {
    'x-wav': 'wav',
    quicktime: 'mov',
    'x-matroska': 'mkv',
    'x-m4a': 'm4a',
    'x-flac': 'flac',
    'x-aiff': 'aiff',
    'x-msvideo': 'avi',
    'x-ms-wma': 'wma',
    'x-ms-wmv': 'wmv',
    'x-ms-asf': 'asf',
    jpeg: 'jpg',
    plain: 'txt',
  }
  if (subtype === 'mp4') return kind === 'audio' ? '.m4a' : '.mp4'
  if (subtype === 'mpeg') return kind === 'audio' ? '.mp3' : '.mpg'
  return `.${known[subtype] ?? (/^[a-z0-9]+$/.test(subtype) ? subtype : 'bin')}`
}

/** Packs all parts into one ZIP file. One that fails never stops the others. */
export async function runMediaDownload(
  parts: readonly DownloadPart[],
  { fileName, signal }: { fileName: string; signal: AbortSignal },
): Promise<{ missing: MissingPart[] }> {
  const { Zip, ZipPassThrough } = await import('fflate')
  const packed = new BlobWriter()
  // Runs during each push, so `packed.size` is up to date when the next part is measured against
  // the limit.
  const zip = new Zip((error, chunk) => {
    if (error) throw error
    packed.write(chunk)
  })
  const missing: MissingPart[] = []
  // Holds names with their extensions. Talk.webm and Talk.m4a can stand side by side, while a
  // second Talk.webm gets its label: "Talk (Screen).webm".
  const names = new Set<string>()
  for (const { label, fileName, fetch } of parts) {
    try {
      // Read whole before it is packed: half a file must not look like a file.
      const file = await fetch(signal)
      // Checked before the entry is added, so a part that is too large leaves no trace in the ZIP
      // and smaller ones after it can still fit.
      if (packed.size + file.size > MAX_ZIP_BYTES) throw new AppError('TOO_LARGE', 'The ZIP file would be too large')
      const extension = extensionOf(file.type)
      // Sound and film may be of one type.
      const name = names.has(fileName + extension) ? `${fileName} (${label})${extension}` : fileName + extension
      names.add(name)
      const entry = new ZipPassThrough(name)
      zip.add(entry)
      for await (const chunk of readStream(file.stream())) entry.push(chunk)
      // The stream does not tell which chunk is its last, so an empty one closes the entry.
      entry.push(new Uint8Array(), true)
    } catch (error) {
      // A cancel must leave the loop here. Otherwise each remaining part would be noted as missing
      // and a partial ZIP handed over.
      signal.throwIfAborted()
      logFriendlyError(error, 'download', `mediaDownload.all:${label}`)
      missing.push({ label, reason: reasonOf(error) })
    }
  }
  // Writes the directory at the end of the ZIP, so it has to come before `finish`.
  zip.end()
  if (missing.length < parts.length) triggerDownload(packed.finish('application/zip'), fileName)
  return { missing }
}

export async function readReply(reply: Response, onProgress?: (percent: number) => void): Promise<Blob> {
  // A missing header gives 0, and then no progress is reported.
  const total = Number(reply.headers.get('Content-Length'))
  const file = new BlobWriter()
  if (reply.body) {
    for await (const chunk of readStream(reply.body)) {
      file.write(chunk)
      // The body can be longer than the header says when it was sent compressed, hence the cap at
      // 100.
      if (total > 0) onProgress?.(Math.min(100, Math.floor((100 * file.size) / total)))
    }
  }
  return file.finish(reply.headers.get('Content-Type') ?? '')
}

export function reasonOf(error: unknown): string {
  const { t } = getT(mediaWords)
  if (error instanceof DownloadRefused) return t('mediaDownloadReasonHttp', { status: error.status })
  const isTooLarge = error instanceof AppError && error.code === 'TOO_LARGE'
  return t(isTooLarge ? 'mediaDownloadReasonTooLarge' : 'mediaDownloadReasonUnknown')
}

/**
 * Joins chunks into one Blob. They gather in `#chunks` until they reach BLOB_BYTES, then become a
 * Blob of their own and the array starts anew. `size` counts everything written, flushed or not.
 */
class BlobWriter {
  readonly #blobs: Blob[] = []
  #chunks: BlobPart[] = []
  #waiting = 0
  size = 0

  write(chunk: Uint8Array): void {
    this.#chunks.push(chunk as Uint8Array<ArrayBuffer>)
    this.#waiting += chunk.length
    this.size += chunk.length
    if (this.#waiting >= BLOB_BYTES) this.#flush()
  }

  finish(type: string): Blob {
    this.#flush()
    return new Blob(this.#blobs, { type })
  }

  #flush(): void {
    this.#blobs.push(new Blob(this.#chunks))
    this.#chunks = []
    this.#waiting = 0
  }
}

/**
 * Yields the chunks of a stream one by one. The lock is given back even when the consumer stops
 * early or a read fails.
 */
async function* readStream(stream: ReadableStream<Uint8Array>): AsyncGenerator<Uint8Array> {
  const reader = stream.getReader()
  try {
    for (let next = await reader.read(); !next.done; next = await reader.read()) yield next.value
  } finally {
    reader.releaseLock()
  }
}
