import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { writeFile } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import type { DownloadError, DownloadProgress, DownloadResult, RunningDownload } from '@bridge/namespaces/ytdlp'
import { isSafeId } from '@main/files/own-folders'
import { removeTemporaryFolder, withTemporaryFolder } from '@main/files/temporary'
import { resolveFfmpegPath } from '@main/programs/ffmpeg-path'
import { createLogger } from '@node/log'
import { byLine, runProgram } from '@node/processes/run'
import { AppError, errorCode, errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import { createDownloadFolder, findOutputFile } from './download-files'
import type { YtdlpManager } from './manager'
import { describeFailure, parseProgressLine, parseTitleFromDestination } from './output'

export interface LinkOptions {
  /** Chosen by a page that follows the download with `ytdlp.onProgress` and stops it with `ytdlp.cancelDownload`. */
  downloadId?: string
  /** The text of a cookies file. */
  cookies?: string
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

/** `--no-playlist` alone still fetches all of a link that is only a playlist. */
const ONE_ITEM = ['--no-playlist', '--playlist-items', '1']
const AS_MP3 = ['--format', 'bestaudio/best', '--extract-audio', '--audio-format', 'mp3']
const PLAIN_OUTPUT = ['--newline', '--no-colors', '--encoding', 'utf-8']

const log = createLogger('yt-dlp')

export class LinkDownloader {
  readonly events = new Emitter<DownloadEvents>()
  private readonly running = new Map<string, { controller: AbortController; state: RunningDownload }>()

  constructor(private readonly manager: Pick<YtdlpManager, 'ensureInstalled'>) {}

  /**
   * Fetches a link's sound as an MP3, and yt-dlp first if it is missing. The caller deletes the file with
   * `removeDownload`. Rejects with `BAD_INPUT`, `CANCELLED`, `YTDLP_UNAVAILABLE`, or `YTDLP_FAILED` and yt-dlp's words.
   */
  async downloadAudio(url: string, options: LinkOptions = {}): Promise<DownloadResult> {
    const { downloadId = createDownloadId() } = options
    if (!isValidUrl(url)) throw new AppError('BAD_INPUT', 'A link must begin with http:// or https://')
    if (!isSafeId(downloadId) || this.running.has(downloadId)) throw new AppError('BAD_INPUT', 'Invalid download id')
    const controller = new AbortController()
    this.running.set(downloadId, { controller, state: { downloadId, url } })
    try {
      const result = await this.download({ ...options, downloadId, url, signal: controller.signal })
      log.info(`Download ${downloadId} complete: ${result.filePath}`)
      this.events.emit('complete', result)
      return result
    } catch (error) {
      if (errorCode(error) !== 'CANCELLED') this.events.emit('error', { downloadId, message: errorMessage(error) })
      throw error
    } finally {
      this.running.delete(downloadId)
    }
  }

  listDownloads(): RunningDownload[] {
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
    const { downloadId, signal } = download
    const program = await this.getProgram(signal)
    const folder = await createDownloadFolder()
    try {
      const title = await withCookies(download.cookies, (args) => this.run(program, args, folder, download))
      const filePath = await findOutputFile(folder, downloadId)
      signal.throwIfAborted()
      if (!filePath) throw new AppError('YTDLP_FAILED', 'Download completed but output file not found')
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

  /** Returns the media's title. */
  private async run(program: string, cookieArgs: string[], folder: string, { downloadId, url, signal }: Download) {
    const ffmpeg = resolveFfmpegPath()
    const args = [
      ...['--ignore-config', ...ONE_ITEM, ...AS_MP3, ...PLAIN_OUTPUT, ...cookieArgs],
      ...(isAbsolute(ffmpeg) ? ['--ffmpeg-location', ffmpeg] : []),
      ...['--output', `${downloadId}-%(title).150B.%(ext)s`, '--', url],
    ]
    let title: string | undefined
    const onOutput = byLine((line) => {
      title = parseTitleFromDestination(line, downloadId) ?? title
      const progress = parseProgressLine(line, downloadId, title)
      if (progress && !signal.aborted) this.report(progress)
    })
    const options = { cwd: folder, timeoutMs: null, hasChildren: true, signal, onOutput }
    const { exitCode, stderr } = await runProgram(program, args, options)
    if (exitCode !== 0) throw new AppError('YTDLP_FAILED', describeFailure(stderr, exitCode))
    return title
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

function withCookies<Result>(cookies: string | undefined, work: (args: string[]) => Promise<Result>): Promise<Result> {
  if (!cookies) return work([])
  return withTemporaryFolder(async (folder) => {
    const path = join(folder, 'cookies.txt')
    await writeFile(path, cookies)
    return work(['--cookies', path])
  })
}
