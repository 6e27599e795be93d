/** The one link of the link panel. Its import goes on while the person looks at other pages. */
import type { HubTranscribeReply } from '@bridge/namespaces/offline/hub'
import type { DownloadResult, ListedDownload } from '@bridge/namespaces/ytdlp'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { explainError } from '@renderer/lib/errors'
import { getT } from '@renderer/lib/i18n'
import { describeJobRefusal } from '@renderer/lib/local-mode/job-failure'
import { windowStore } from '@renderer/lib/local-store'
import { openTranscribePanel } from '@renderer/lib/navigation/hubs'
import { dismissNotify, notify } from '@renderer/lib/notify'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { createProgressGate } from '@renderer/lib/upload/progress-gate'
import type { UploadState } from '@shared/upload/durable-upload'
import { useEffect } from 'react'
import { create } from 'zustand'
import type { CloudRequest } from '../cloud/upload-media'
import {
  cancelJob,
  followPanelJobs,
  forgetFailedJob,
  type Import,
  retryJob,
  useJobOutcomes,
  withOutcome,
} from '../imports'
import type { JobOptions } from '../options/use-local-transcription-routing'
import { importWords } from '../words'
import { describeLinkFailure } from './link-failure'

export interface LinkImport extends Import {
  /** Missing, like `downloadId`, for a job from before this page was loaded. */
  url?: string
  downloadId?: string
  /** While it is `starting`: the download's percent, once there is one. */
  progress?: number
  /** Of a link that goes to the cloud: where it is, and what another try can go on from. */
  cloud?: CloudLink
}

export interface CloudLink {
  stage: 'installing' | 'downloading' | 'uploading' | 'transcribing'
  request: CloudRequest
  download?: Pick<DownloadResult, 'filePath' | 'title'>
  upload: UploadState
}

/** The download of this window whose recording is kept on this computer, for a reload. */
const KEPT_KEY = 'transcribe-kept-link'

const FAILED_TOAST_ID = 'transcribe-link-failed'

export const useLink = create<{ link: LinkImport | null; isShown: boolean }>(() => ({ link: null, isShown: false }))

onSignOutCleanup(clearLinkImport)

/** For the panel. While that is not shown, a toast tells of a download that fails. */
export function useLinkImport(): LinkImport | null {
  useEffect(() => {
    useLink.setState({ isShown: true })
    dismissNotify(FAILED_TOAST_ID)
    return () => useLink.setState({ isShown: false })
  }, [])
  const outcomes = useJobOutcomes()
  const link = useLink((state) => state.link)
  return link && withOutcome(link, outcomes)
}

function clearLinkImport(): void {
  useLink.setState({ link: null })
}

export function removeLink(link: LinkImport): void {
  forgetFailedJob(link)
  clearLinkImport()
}

export async function retryLinkJob({ offlineJobId: jobId }: LinkImport): Promise<void> {
  if (!jobId) return
  const changes = await retryJob(jobId)
  useLink.setState(({ link }) => (link?.offlineJobId === jobId ? { link: { ...link, ...changes } } : {}))
}

export async function followLinkJobs(): Promise<void> {
  // Downloads first: one that ends meanwhile is then found as a job.
  const downloads = await desktop.ytdlp.listDownloads().catch(logFailure('[Link] no list of downloads:'))
  const download = downloads?.find(({ isForPage }) => !isForPage)
  if (download && !useLink.getState().link) resumeDownload(download)
  const [earlier] = await followPanelJobs('social')
  if (earlier) useLink.setState(({ link }) => ({ link: link ?? earlier }))
}

export async function startLinkImport(url: string, options: JobOptions): Promise<void> {
  const downloadId = `dl-${crypto.randomUUID()}`
  const isKeptHere = options.cloudSyncOptedOut
  if (isKeptHere) windowStore.write(KEPT_KEY, downloadId)
  useLink.setState({ link: { name: url, url, downloadId, isKeptHere, status: 'starting' } })
  const stopFollowing = followDownload(downloadId)
  try {
    const reply = await desktop.offline.hub.transcribeSocialUrl({ ...options, url, downloadId })
    const wasCancelled = useLink.getState().link?.downloadId !== downloadId
    if (wasCancelled && reply.ok) await cancelJob(reply.jobId)
    updateLink(downloadId, afterReply(reply))
  } catch (error) {
    updateLink(downloadId, { status: 'error', error: explainError(error) })
  } finally {
    stopFollowing()
  }
}

export function cancelLinkDownload({ downloadId }: LinkImport): void {
  clearLinkImport()
  if (downloadId) void desktop.ytdlp.cancelDownload(downloadId).catch(logFailure('[Link] not cancelled:'))
}

/** The reply to its request went to the page before this one, so only events tell how it ends. */
function resumeDownload({ downloadId, url, title, percentage }: ListedDownload): void {
  const progress = percentage && Math.round(percentage)
  const isKeptHere = windowStore.read(KEPT_KEY) === downloadId
  useLink.setState({ link: { name: title ?? url, url, downloadId, isKeptHere, status: 'starting', progress } })
  const stopFollowing = followDownload(downloadId)
  const stopWaiting = desktop.offline.hub.onJobUpdate(({ type, sourcePanel, jobId }) => {
    if (type === 'enqueued' && sourcePanel === 'social') end({ status: 'queued', offlineJobId: jobId })
  })
  desktop.ytdlp.onError((failure) => {
    if (failure.downloadId === downloadId) end(downloadFailure(failure.message))
  })

  function end(changes: Partial<LinkImport>) {
    stopFollowing()
    stopWaiting()
    updateLink(downloadId, changes)
  }
}

/** The bridge can only remove all download listeners at once, so each import removes those of the one before. */
export function followDownload(downloadId: string): () => void {
  const gate = createProgressGate((progress) => updateLink(downloadId, { progress }))
  desktop.ytdlp.removeAllListeners()
  desktop.ytdlp.onProgress((event) => {
    if (event.downloadId !== downloadId) return
    if (event.title && event.title !== useLink.getState().link?.name) updateLink(downloadId, { name: event.title })
    gate.report(event.percentage)
  })
  return gate.cancel
}

function afterReply(reply: HubTranscribeReply): Partial<LinkImport> {
  if (reply.ok) return { status: 'queued', offlineJobId: reply.jobId }
  switch (reply.code) {
    case 'CANCELLED':
      return { status: 'cancelled' }
    case 'YTDLP_UNAVAILABLE':
      return { status: 'error', error: getT(importWords).t('socialNoDownloader') }
    case 'YTDLP_FAILED':
      return downloadFailure(reply.error)
    default:
      return { status: 'error', error: describeJobRefusal(reply) }
  }
}

function downloadFailure(message: string): Partial<LinkImport> {
  return { status: 'error', ...describeLinkFailure(message) }
}

export function updateLink(downloadId: string, changes: Partial<LinkImport>): void {
  const { link, isShown } = useLink.getState()
  if (link?.downloadId !== downloadId) return
  useLink.setState({ link: { ...link, ...changes } })
  if (changes.error && !isShown) tellFailed(changes.error)
}

function tellFailed(body: string): void {
  const { t } = getT(importWords)
  const open = () =>
    openTranscribePanel('social', (route) => {
      location.hash = route
    })
  notify('error', t('socialNotTranscribed'), {
    id: FAILED_TOAST_ID,
    body,
    action: { label: t('cloudImportOpen'), onClick: open },
  })
}
