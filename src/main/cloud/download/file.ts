/** The one downloader of large files: engines, yt-dlp, models and updates. */
import type { IncomingMessage } from 'node:http'
import { setTimeout as delay } from 'node:timers/promises'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { fillMainString } from '@shared/main-strings'
import { SECOND } from '@shared/time/durations'
import { DownloadError } from './error'
import { PartialFile } from './partial-file'
import { cancelled, type DownloadAddress, openDownload, stalled, unreachable } from './request'

export interface DownloadOptions {
  signal?: AbortSignal
  /** When given, another size or digest fails the download. */
  sizeBytes?: number
  sha256?: string
  /** Continues the file that is at `path` already. */
  resume?: boolean
  /** Our own service is asked as the signed-in user. No other host ever gets the token. */
  asUser?: boolean
  /** At most every 200 ms or for each hundredth, and at the end. The total is 0 while it is unknown. */
  onProgress?(receivedBytes: number, totalBytes: number): void
  /** How long no byte may arrive. */
  stallMs?: number
  /** The wait before the first resume; it doubles while no progress is made. */
  backoffMs?: number
}

const STALL_MS = 30 * SECOND
const BACKOFF_MS = 500
const PROGRESS_INTERVAL_MS = 200
const MAX_DROPS_IN_A_ROW = 5
/** A connection that brought this much was a good one: its drop starts a new row. */
const REAL_PROGRESS_BYTES = 1024 * 1024

/**
 * Streams `address` into `path` and resumes dropped connections. Rejects with a `DownloadError` or with `CANCELLED`,
 * and then leaves the file for the caller to keep or delete. So `path` is never the file's final name.
 */
export async function downloadFile(
  address: DownloadAddress,
  path: string,
  options: DownloadOptions,
): Promise<{ sizeBytes: number; sha256: string }> {
  const { signal, resume, sizeBytes = Number.POSITIVE_INFINITY } = options
  const file = await PartialFile.open(path)
  try {
    if (resume) await file.readExisting(signal)
    if (!resume || file.length > sizeBytes) await file.clear()
    if (file.length < sizeBytes) await new Transfer(address, file, options).run()
    if (signal?.aborted) throw cancelled()
    options.onProgress?.(file.length, options.sizeBytes ?? file.length)

    if (file.length !== (options.sizeBytes ?? file.length)) throw sizeMismatch(sizeBytes, file.length)
    const sha256 = await file.finish()
    if (sha256 !== (options.sha256 ?? sha256)) {
      throw new DownloadError('sha256_mismatch', FAILURE_SENTENCES.downloadDamaged)
    }
    return { sizeBytes: file.length, sha256 }
  } finally {
    await file.close()
  }
}

class Transfer {
  #hasReceived = false
  #reported = { at: -Infinity, bytes: 0 }

  constructor(
    private readonly address: DownloadAddress,
    private readonly file: PartialFile,
    private readonly options: DownloadOptions,
  ) {}

  async run(): Promise<void> {
    const { signal, backoffMs = BACKOFF_MS } = this.options
    let drops = 0
    let furthest = this.file.length
    for (;;) {
      const lengthBefore = this.file.length
      const drop = await this.#receiveRest()
      if (!drop) return
      // Measured from the furthest point, or a host that ignores ranges and always drops would be asked for ever.
      drops = this.file.length - furthest >= REAL_PROGRESS_BYTES ? 1 : drops + 1
      furthest = Math.max(furthest, this.file.length)
      const isDead = drop.code === 'stalled' && this.file.length === lengthBefore
      if (!this.#hasReceived || isDead || drops > MAX_DROPS_IN_A_ROW) throw drop
      await delay(backoffMs * 2 ** (drops - 1), undefined, { signal }).catch(() => {
        throw cancelled()
      })
    }
  }

  /** One request, always to the first address: the one behind a redirect expires. Returns the error of a drop. */
  async #receiveRest(): Promise<DownloadError | null> {
    const { signal, stallMs = STALL_MS } = this.options
    const connection = new AbortController()
    const stallTimer = setTimeout(() => connection.abort(), stallMs)
    try {
      const ended = AbortSignal.any(signal ? [signal, connection.signal] : [connection.signal])
      const offset = this.file.length
      const reply = await openDownload(this.address, ended, {
        headers: offset > 0 ? { Range: `bytes=${offset}-` } : {},
        asUser: this.options.asUser,
      })
      // Not at the first chunk: a connection that drops early takes the unread chunks with it.
      this.#hasReceived = true
      await this.#store(reply, () => stallTimer.refresh())
      // A body without a length ends quietly when its connection is closed.
      ended.throwIfAborted()
      return null
    } catch (error) {
      if (signal?.aborted) throw cancelled()
      if (error instanceof DownloadError) throw error
      if (connection.signal.aborted) return stalled()
      return this.#hasReceived ? cutOff(error) : unreachable(this.address, error)
    } finally {
      clearTimeout(stallTimer)
      connection.abort()
    }
  }

  async #store(reply: IncomingMessage, onChunk: () => void): Promise<void> {
    const { file } = this
    const { sizeBytes } = this.options
    if (reply.statusCode === 200) await file.clear()
    else if (!reply.headers['content-range']?.startsWith(`bytes ${file.length}-`)) {
      throw new DownloadError('http_error', 'download failed: the host sent another part of the file', { status: 206 })
    }
    const remaining = Number(reply.headers['content-length'])
    const totalBytes = sizeBytes ?? (remaining ? file.length + remaining : 0)

    for await (const chunk of reply as AsyncIterable<Buffer>) {
      onChunk()
      if (sizeBytes && file.length + chunk.length > sizeBytes) throw sizeMismatch(sizeBytes, 'more')
      await file.append(chunk)
      this.#report(totalBytes)
    }
  }

  /** The count never goes back, also when a host starts again at the first byte. */
  #report(totalBytes: number): void {
    const gained = this.file.length - this.#reported.bytes
    const isDue =
      performance.now() - this.#reported.at >= PROGRESS_INTERVAL_MS || (totalBytes > 0 && gained >= totalBytes / 100)
    if (gained <= 0 || !isDue) return
    this.#reported = { at: performance.now(), bytes: this.file.length }
    this.options.onProgress?.(this.file.length, totalBytes)
  }
}

function cutOff(cause: unknown): DownloadError {
  return new DownloadError('network', FAILURE_SENTENCES.downloadBreaksOff, { cause })
}

function sizeMismatch(expected: number, received: number | 'more'): DownloadError {
  const detail = `size mismatch: expected ${expected} bytes, got ${received}`
  return new DownloadError('size_mismatch', fillMainString(FAILURE_SENTENCES.downloadUnexpected, { reason: detail }), {
    isCutShort: received !== 'more',
  })
}
