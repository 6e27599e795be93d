export { DownloadError, type DownloadFailureCode } from './error'
export { type DownloadOptions, downloadFile } from './file'
export { type DownloadAddress, MAX_REDIRECTS, openDownload, readBytes } from './request'
export { downloadText } from './text'
