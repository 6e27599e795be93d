import { withGivenFile } from '../given-file'
import { adapted, push, removeListeners, request } from '../operations'

export interface DownloadProgress {
  downloadId: string
  percentage: number
  /** As yt-dlp prints them. */
  speed?: string
  eta?: string
  title?: string
}

export interface DownloadResult {
  downloadId: string
  /** An MP3. */
  filePath: string
  /** "Unknown" when the link has none. */
  title: string
}

export interface DownloadError {
  downloadId: string
  message: string
}

export interface ListedDownload extends Partial<DownloadProgress> {
  downloadId: string
  url: string
  /** Started by `ytdlp.download`: only the page that did so goes on with its file. */
  isForPage?: boolean
  /** Of one that has ended. It is listed until its file is removed. */
  filePath?: string
}

const onProgress = push.additive<[progress: DownloadProgress]>('ytdlp:progress')
const onComplete = push.additive<[result: DownloadResult]>('ytdlp:complete')
const onError = push.additive<[failure: DownloadError]>('ytdlp:error')

export const ytdlp = {
  ensureInstalled: request<() => void>('ytdlp:ensure-installed'),
  /** Returns the download's id at once, which the page may choose. A cancelled download ends without an event. */
  download: request<(url: string, cookies?: string, downloadId?: string) => string>('ytdlp:download'),
  /** For a page that was loaded while they ran. */
  listDownloads: request<() => ListedDownload[]>('ytdlp:list-downloads'),
  cancelDownload: request<(downloadId: string) => void>('ytdlp:cancel-download'),
  /** Without a `file`, `readRange` has its bytes. */
  openFile: adapted(
    request<(path: string) => { size: number; fileName?: string }>('ytdlp:open-file'),
    (call, page) => async (path: string) => withGivenFile(page, await call(path)),
  ),
  readRange: request<(path: string, start: number, end: number) => Uint8Array>('ytdlp:read-range'),
  cleanupFile: request<(path: string) => void>('ytdlp:cleanup-file'),
  onProgress,
  onComplete,
  onError,
  removeAllListeners: removeListeners(onProgress, onComplete, onError),
}
