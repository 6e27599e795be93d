/*
 * Connects the requests of pages to one yt-dlp manager and one link downloader, and broadcasts the
 * downloader's events to the windows. A download that a page starts runs in the background under
 * an id that is returned at once. Its result then waits in `finished` until it is discarded, its
 * id is cancelled or the user changes. Stopping the service cancels what is still running.
 */
import { stat } from 'node:fs/promises'
import { type DownloadResult, type ListedDownload, ytdlp } from '@bridge/namespaces/ytdlp'
import { runInBackground } from '@main/background'
import { giveFile } from '@main/files/give-file'
import { isSafeId } from '@main/files/own-folders'
import { readFileRange } from '@main/files/ranges'
import { combineStops, type Service } from '@main/lifecycle'
import { serve } from '@main/serve'
import { onUserChanged } from '@main/session'
import { broadcast } from '@main/window/push'
import * as z from 'zod'
import { checkDownloadRange, removeDownload, resolveDownloadPath } from './download-files'
import { createDownloadId, isValidUrl, LinkDownloader } from './downloader'
import { YtdlpManager } from './manager'

export interface YtdlpService extends Service {
  downloader: LinkDownloader
  /** Whether a link is being downloaded, or a page has what was. */
  isWorking(): boolean
}

export function startYtdlp(): YtdlpService {
  const manager = new YtdlpManager()
  const downloader = new LinkDownloader(manager)
  /** What was downloaded for a page, which may have been reloading when it ended. */
  let finished: (ListedDownload & DownloadResult)[] = []

  // Returns the id before the download has ended. Only a success reaches `finished`; a failure
  // leaves the background task as a rejection.
  function startDownload(url: string, cookies?: string, downloadId = createDownloadId()): string {
    runInBackground(`[yt-dlp] Download ${downloadId}`, async () => {
      const result = await downloader.downloadAudio(url, { downloadId, cookies, isForPage: true })
      finished.push({ url, isForPage: true, ...result })
    })
    return downloadId
  }

  // The entry leaves the list before the file is deleted, so that a listing made meanwhile no
  // longer offers it.
  function discard(path: string): Promise<void> {
    finished = finished.filter(({ filePath }) => filePath !== path)
    return removeDownload(path)
  }

  const stop = combineStops(
    serve(ytdlp, {
      async ensureInstalled() {
        await manager.ensureInstalled()
      },
      download: {
        args: [z.url().refine(isValidUrl), z.string().optional(), z.string().refine(isSafeId).optional()],
        run: (_, ...link) => startDownload(...link),
      },
      listDownloads: () => [...downloader.listDownloads(), ...finished],
      cancelDownload: {
        args: [z.string()],
        // The loop walks a filtered copy, so `discard` may replace `finished` while it runs.
        async run(_, downloadId) {
          downloader.cancelDownload(downloadId)
          // The cancel may come too late to stop it.
          for (const { filePath } of finished.filter((each) => each.downloadId === downloadId)) await discard(filePath)
        },
      },
      openFile: {
        args: [z.string()],
        // The size is read from the same resolved path that is given to the page.
        async run(page, path) {
          const file = resolveDownloadPath(path)
          return { size: (await stat(file)).size, fileName: await giveFile(page, file) }
        },
      },
      readRange: { args: [z.string(), z.number(), z.number()], run: (_, ...range) => readDownloadRange(...range) },
      cleanupFile: { args: [z.string()], run: (_, path) => discard(path) },
    }),
    downloader.events.on('progress', (progress) => broadcast(ytdlp.onProgress, progress)),
    downloader.events.on('complete', (result) => broadcast(ytdlp.onComplete, result)),
    downloader.events.on('error', (failure) => broadcast(ytdlp.onError, failure)),
    onUserChanged(() => {
      // Running downloads are cancelled and finished ones forgotten in the same turn. The files
      // are removed in the background, so the next listing is empty of them even while deletion
      // goes on.
      downloader.cancelAll()
      for (const { filePath } of finished)
        runInBackground('[yt-dlp] Removing a download', () => removeDownload(filePath))
      finished = []
    }),
    () => downloader.cancelAll(),
  )
  // Counts every download the downloader lists, including those started on it directly. One
  // running and none finished gives 1, which is work.
  return { downloader, stop, isWorking: () => downloader.listDownloads().length + finished.length > 0 }
}

/**
 * Both checks throw before anything is read, so a path outside the downloads or a bad range never
 * reaches the file system here.
 */
function readDownloadRange(path: string, start: number, end: number): Promise<Uint8Array> {
  const file = resolveDownloadPath(path)
  checkDownloadRange(start, end)
  return readFileRange(file, start, end)
}
