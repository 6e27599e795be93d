import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import type { DownloadError, DownloadProgress, DownloadResult, ListedDownload } from '@bridge/namespaces/ytdlp'
import { findConfiguredProxy } from '@main/cloud/configured-proxy'
import { isSafeId } from '@main/files/own-folders'
import { removeTemporaryFolder } from '@main/files/temporary'
import { resolveFfmpegPath } from '@main/programs/ffmpeg-path'
import { getShell } from '@main/shell'
import { createLogger } from '@node/log'
import { downloadLinkSound, downloadPublicLinkSound } from '@node/processes/yt-dlp'
import { AppError, errorCode, errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import { createDownloadFolder } from './download-files'
import type { YtdlpManager } from './manager'

interface LinkOptions {
  /** Chosen by a page that follows the download with `ytdlp.onProgress` and stops it with `ytdlp.cancelDownload`. */
  downloadId?: string
  /** The text of a cookies file. */
  cookies?: string
  /** The page can read what it downloads, so nothing of the local network may be in it. */
  isForPage?: boolean
}

interface Download extends LinkOptions {
  downloadId: string
  url: string
  signal: AbortSignal
}

interface DownloadEvents {
  progress: [DownloadProgress]
  complete: [DownloadResult]
  error: [DownloadError]
}

const log = createLogger('yt-dlp')

export class LinkDownloader {
  readonly events = new Emitter<DownloadEvents>()
  private readonly running = new Map<string, { controller: AbortController; state: ListedDownload }>()

  constructor(private readonly manager: Pick<YtdlpManager, 'ensureInstalled'>) {}

  /**
   * Fetches a link's sound as an MP3, and yt-dlp first if it is missing. The caller deletes the file with
   * `removeDownload`. Rejects with `BAD_INPUT`, `CANCELLED`, `YTDLP_UNAVAILABLE`, `PRIVATE_ADDRESS`, or `YTDLP_FAILED`
   * and yt-dlp's words.
   */
  async downloadAudio(url: string, options: LinkOptions = {}): Promise<DownloadResult> {
    const { downloadId = createDownloadId(), isForPage } = options
    if (!isValidUrl(url)) throw new AppError('BAD_INPUT', 'A link must begin with http:// or https://')
    if (!isSafeId(downloadId) || this.running.has(downloadId)) throw new AppError('BAD_INPUT', 'Invalid download id')
    const controller = new AbortController()
    this.running.set(downloadId, { controller, state: { downloadId, url, isForPage } })
    try {
      const result = await this.download({ ...options, downloadId, url, signal: controller.signal })
      log.info(`Download ${downloadId} complete`)
      this.events.emit('complete', result)
      return result
    } catch (error) {
      if (errorCode(error) !== 'CANCELLED') this.events.emit('error', { downloadId, message: errorMessage(error) })
      throw error
    } finally {
      this.running.delete(downloadId)
    }
  }

  listDownloads(): ListedDownload[] {
    return [...this.running.values()].filter(({ controller }) => !controller.signal.aborted).map(({ state }) => state)
  }

  cancelDownload(downloadId: string): void {
    const controller = this.running.get(downloadId)?.controller
    if (!controller) return
    log.info(`Cancelling download ${downloadId}`)
    controller.abort(new AppError('CANCELLED', 'The download was cancelled'))
  }

  cancelAll(): void {
    for (const downloadId of this.running.keys()) this.cancelDownload(downloadId)
  }

  private async download(download: Download): Promise<DownloadResult> {
    const { downloadId, url, cookies, signal, isForPage } = download
    const program = await this.getProgram(signal)
    const folder = await createDownloadFolder()
    const fetchSound = isForPage ? downloadPublicLinkSound : downloadLinkSound
    try {
      const { filePath, title } = await fetchSound(program, {
        id: downloadId,
        url,
        cookies,
        folder,
        signal,
        ffmpegPath: resolveFfmpegPath(),
        // Without our proxy between them, yt-dlp finds this one by itself.
        upstream: isForPage ? await findConfiguredProxy(getShell().app.platform) : null,
        onProgress: (progress) => this.report({ downloadId, ...progress }),
      })
      return { downloadId, filePath, title: title ?? 'Unknown' }
    } catch (error) {
      await removeTemporaryFolder(folder)
      throw error
    }
  }

  /** A cancel ends the wait; the install goes on for the next link. */
  private async getProgram(signal: AbortSignal): Promise<string> {
    const installed = this.manager.ensureInstalled().catch((cause: unknown) => {
      throw new AppError('YTDLP_UNAVAILABLE', errorMessage(cause), { cause })
    })
    return Promise.race([installed, once(signal, 'abort').then(() => Promise.reject(signal.reason))])
  }

  private report(progress: DownloadProgress): void {
    const running = this.running.get(progress.downloadId)
    if (running) running.state = { ...running.state, ...progress }
    this.events.emit('progress', progress)
  }
}

export function createDownloadId(): string {
  return `dl-${randomUUID()}`
}

export function isValidUrl(text: string): boolean {
  return /^https?:\/\//i.test(text)
}
