import { planned, push, removeListeners } from '../operations'

const onProgress = push.additive('ytdlp:progress')
const onComplete = push.additive('ytdlp:complete')
const onError = push.additive('ytdlp:error')

export const ytdlp = {
  ensureInstalled: planned.request('ytdlp:ensure-installed'),
  download: planned.request('ytdlp:download'),
  cancelDownload: planned.request('ytdlp:cancel-download'),
  openFile: planned.request('ytdlp:open-file'),
  readRange: planned.request('ytdlp:read-range'),
  cleanupFile: planned.request('ytdlp:cleanup-file'),
  onProgress,
  onComplete,
  onError,
  removeAllListeners: removeListeners(onProgress, onComplete, onError),
}
