/** A link on its way to the cloud: this computer downloads its sound, and uploads that. */
import type { DownloadResult } from '@bridge/namespaces/ytdlp'
import { type LinkImportWork, useLinkImportWork } from '@renderer/lib/activity/link-import'
import { addRecordingsToCollection } from '@renderer/lib/collections/requests'
import { desktop, launchValues, logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { describeJobFailure } from '@renderer/lib/local-mode/job-failure'
import { localStore } from '@renderer/lib/local-store'
import { IS_NOTES_PANEL_WINDOW } from '@renderer/lib/navigation/notes-panel'
import { dismissNotify, notify } from '@renderer/lib/notify'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { createProgressGate } from '@renderer/lib/upload/progress-gate'
import { type Caller, deleteMedia } from '@renderer/lib/upload/requests'
import { fileReaderOf, type LegFile } from '@renderer/lib/upload/transfer'
import type { ImportedLink } from '@shared/cloud/link-import'
import { AppError, errorMessage } from '@shared/errors'
import { CUT_SHORT } from '@shared/failure-texts'
import { isRecord } from '@shared/json'
import {
  type CloudRequest,
  NOTHING_UPLOADED,
  notifyUploaded,
  transcribeMedia,
  trashRecordingOf,
  uploadMedia,
} from '../cloud/upload-media'
import { importWords } from '../words'
import { describeLinkError } from './link-failure'
import { type CloudLink, cancelLinkDownload, followDownload, type LinkImport, updateLink, useLink } from './link-import'
import { linkProgress } from './link-progress'
import { linkImportFilename, linkImportTitle } from './names'
import { isValidMediaUrl } from './url-import'

/** The link of the main window, for a reload or the next start. */
const STORAGE_KEY = 'transcribe-cloud-link'
const TOAST_ID = 'transcribe-link'

/**
 * Written by the first subscriber below when the link's cloud part or status changes, and read by
 * `resumeCloudLink`, which ignores it for another user.
 */
interface SavedLink {
  userId: string | null
  /** The run of the application, with which the downloaded file goes. */
  runId: string
  link: LinkImport
}

/**
 * How `run` gets the file when none is at hand: by a new download, or from one begun before a
 * reload.
 */
type FetchFile = (signal: AbortSignal) => Promise<DownloadResult>

/**
 * The controller of the latest run. The subscriber below aborts it when the link in the store gets
 * another `downloadId` or is gone.
 */
let running: AbortController | null = null

/** Called again for a link that failed, it goes on where that ended. Never rejects. */
export async function startCloudLink(url: string, request: CloudRequest, earlier?: LinkImport | null): Promise<void> {
  // A retry keeps its id, so the subscriber sees the same link and leaves the downloaded file and
  // the begun upload alone.
  const { downloadId = `dl-${crypto.randomUUID()}` } = earlier ?? {}
  // The order matters: what an earlier try downloaded and uploaded wins over the empty upload,
  // while the new request and stage win over the earlier ones.
  const cloud: CloudLink = { upload: NOTHING_UPLOADED, ...earlier?.cloud, request, stage: 'installing' }
  const name = linkImportTitle(cloud.download?.title) ?? earlier?.name ?? url
  // Must come before `run`: `importLink` reads its work from the store, and the subscriber has to
  // abort the former run before `running` holds the new controller.
  useLink.setState({ link: { name, url, downloadId, status: 'sending', cloud } })
  await run(downloadId, (signal) => download(url, downloadId, signal))
}

/** Whether the service may fetch a link whose download failed here. */
export function canImportInCloud({ status, url = '', cloud }: LinkImport): boolean {
  // The stage stays as it was when the import failed. In these two there is no file yet, whereas a
  // failed upload had one.
  const isMissing = cloud?.stage === 'installing' || cloud?.stage === 'downloading'
  return status === 'error' && isMissing && isValidMediaUrl(url)
}

/** Goes on with what the service has fetched. No upload has put that into its collections. */
export async function transcribeImported(link: LinkImport, { mediaId, name }: ImportedLink, request: CloudRequest) {
  // With a `mediaId` in place, `importLink` skips download and upload, and goes straight to the
  // transcription.
  const cloud = { request, stage: 'transcribing', upload: { ...NOTHING_UPLOADED, mediaId } } as const
  const imported = { ...link, name: linkImportTitle(name) ?? link.name, cloud }
  await Promise.all([startCloudLink(link.url ?? '', request, imported), fileMedia(mediaId, request.projectIds)])
}

async function fileMedia(mediaId: string, collectionIds: readonly string[] = []): Promise<void> {
  const filings = collectionIds.map((id) => addRecordingsToCollection(id, { mediaIds: [mediaId] }))
  // Waits for all requests, so one refusal does not hide how the others end. If two of three
  // collections fail, there is still one log line and one warning.
  const failure = (await Promise.allSettled(filings)).find(({ status }) => status === 'rejected')
  if (!failure) return
  console.warn('[Link] not in every collection:', failure)
  const { t } = getT(importWords)
  notify('warning', t('importNotFiled'), { body: t('importNotFiledBody') })
}

/** Goes on after a reload. After a restart, which may be days later, the person is only asked to. */
export function resumeCloudLink(): void {
  if (IS_NOTES_PANEL_WINDOW) return
  const saved = localStore.readJson(STORAGE_KEY) as SavedLink | undefined
  if (useLink.getState().link || !isRecord(saved) || saved.userId !== getCurrentUserId()) return
  const { link } = saved
  const { url, downloadId, cloud } = link
  if (!url || !downloadId) return
  // Checked before `cloud`, so a link without a cloud part is also shown as cut short after a
  // restart.
  if (saved.runId !== launchValues.runId) {
    showCutShort(link, downloadId)
    return
  }
  if (!cloud) {
    // The main process still has its download.
    localStore.remove(STORAGE_KEY)
    return
  }
  useLink.setState({ link })
  // A link that had failed is shown again, but waits for the person to retry.
  if (link.status !== 'sending') return
  void run(downloadId, async (signal) => {
    // After a reload the download may have ended, still be running or be unknown. These lead to
    // its file, to waiting for it, or to a new download under the same id.
    const begun = (await desktop.ytdlp.listDownloads()).find((each) => each.downloadId === downloadId)
    if (begun?.filePath) return { downloadId, filePath: begun.filePath, title: begun.title ?? '' }
    return begun ? waitForDownload(downloadId, signal) : download(url, downloadId, signal)
  })
}

/** Its download ended with the application. What has reached the cloud is there. */
function showCutShort(link: LinkImport, downloadId: string): void {
  // Forgets the file of the earlier run but keeps the upload state, so a link that already has a
  // `mediaId` needs only its transcription.
  const cloud = link.cloud && { ...link.cloud, download: undefined }
  useLink.setState({ link: { ...link, status: 'error', progress: undefined, cloud } })
  // Goes through `updateLink`, which also shows a toast while the panel is hidden. A link that had
  // failed before keeps its own error and is not announced again.
  if (link.status !== 'error') updateLink(downloadId, { error: describeJobFailure(CUT_SHORT) })
}

/** Ends the import, and leaves neither its file nor half a recording behind. */
export function cancelLink(link: LinkImport): void {
  if (link.cloud) cancelCloudLink(link)
  else cancelLinkDownload(link)
}

function cancelCloudLink({ downloadId, cloud }: LinkImport): void {
  // Comes first, as the subscriber then aborts the run, and the errors that the cancelled download
  // causes are no longer reported. It also deletes the local file and a pending part in the cloud.
  useLink.setState({ link: null })
  if (downloadId) cancelDownload(downloadId)
  const { mediaId } = cloud?.upload ?? {}
  if (mediaId) void trashRecordingOf(mediaId).catch(logFailure('[Link] the recording stays in the cloud:'))
}

async function run(downloadId: string, fetchFile: FetchFile): Promise<void> {
  const controller = new AbortController()
  running = controller
  const { signal } = controller
  // Throws after an abort, so a cancelled import stops at its next step. The link is read anew on
  // each call, since other changes may have come in between.
  const change = (changes: Partial<CloudLink>) => {
    signal.throwIfAborted()
    const { link } = useLink.getState()
    if (link?.cloud) updateLink(downloadId, { cloud: { ...link.cloud, ...changes } })
  }
  try {
    await importLink({ userId: getCurrentUserId(), signal }, change, fetchFile)
    // A cancel during the last request must not end in a success message, perhaps with the name of
    // the next link.
    signal.throwIfAborted()
    const { name, cloud } = useLink.getState().link ?? {}
    const cloudMediaId = cloud?.upload.mediaId ?? undefined
    // What is left of it is enough to start the transcription again.
    updateLink(downloadId, {
      status: 'completed',
      progress: undefined,
      cloudMediaId,
      cloud: cloud && { ...cloud, download: undefined },
    })
    notifyUploaded(name ?? '')
  } catch (error) {
    if (signal.aborted) return
    // The failed stage is still in the store. It lets a cloud error be described as one of the
    // transcription, not of the upload.
    const isStarting = useLink.getState().link?.cloud?.stage === 'transcribing'
    const described = describeLinkError(error, isStarting ? 'transcription' : undefined)
    updateLink(downloadId, { status: 'error', progress: undefined, ...described })
  }
}

/**
 * Does only the steps whose results are not in the store yet, which is what lets a retry go on
 * where the last try ended.
 */
async function importLink(
  caller: Caller & { signal: AbortSignal },
  change: (changes: Partial<CloudLink>) => void,
  fetchFile: FetchFile,
): Promise<void> {
  const { download, request, upload } = useLink.getState().link?.cloud ?? {}
  if (!request || !upload) return
  let { mediaId } = upload
  if (!mediaId) {
    // A kept file that no longer opens counts as missing, and is fetched again.
    const kept = download && (await openLinkDownload(download.filePath).catch(() => null))
    const { filePath, title } = kept ? download : await fetchFile(caller.signal)
    // Recorded before the upload starts, so that a failed upload can be retried without another
    // download, and the subscriber knows which file to delete.
    change({ stage: 'uploading', download: { filePath, title } })
    mediaId = await sendDownload(kept ?? (await openLinkDownload(filePath)), title, request, caller, change)
  }
  change({ stage: 'transcribing' })
  // The name is read only now, because the download may have replaced the url with a title.
  await transcribeMedia(mediaId, useLink.getState().link?.name ?? '', request, caller)
}

async function sendDownload(
  file: LegFile,
  title: string,
  request: CloudRequest,
  caller: Caller,
  change: (changes: Partial<CloudLink>) => void,
): Promise<string> {
  const { downloadId = '', cloud } = useLink.getState().link ?? {}
  const gate = createProgressGate((progress) => updateLink(downloadId, { progress }))
  let state = cloud?.upload ?? NOTHING_UPLOADED
  // Starts the upload from 0, as `progress` may still hold the last percent of the download.
  gate.report(0)
  try {
    return await uploadMedia(
      {
        file,
        name: linkImportFilename(title),
        contentType: 'audio/mpeg',
        sourceType: 'social_media',
        key: downloadId,
        state,
        async save(changes) {
          // Merged into a local copy, so each save keeps the fields of the ones before. `change`
          // then puts it into the store, from where it is saved for a reload.
          state = { ...state, ...changes }
          change({ upload: state })
        },
        onProgress: gate.report,
      },
      request,
      caller,
    )
  } finally {
    gate.cancel()
  }
}

/** The browser streams its parts from the disk, so that a long recording never sits in this page whole. */
async function openLinkDownload(path: string): Promise<LegFile> {
  const { size, file } = await desktop.ytdlp.openFile(path)
  // Without a file object, the parts are read one range at a time over the bridge.
  if (file) return fileReaderOf(file)
  const read = async (start: number, end: number) =>
    (await desktop.ytdlp.readRange(path, start, end)) as Uint8Array<ArrayBuffer>
  return { size, read }
}

async function download(url: string, downloadId: string, signal: AbortSignal): Promise<DownloadResult> {
  await desktop.ytdlp.ensureInstalled().catch((cause: unknown) => {
    throw new AppError('YTDLP_UNAVAILABLE', 'yt-dlp could not be installed', { cause })
  })
  // A cancel during the installation must not be followed by a download.
  signal.throwIfAborted()
  const started = desktop.ytdlp.download(url, undefined, downloadId).then(
    // A cancel that came before the download had begun did not stop it.
    () => signal.aborted && cancelDownload(downloadId),
    (error: unknown) => Promise.reject(new AppError('YTDLP_FAILED', errorMessage(error))),
  )
  // Nothing is awaited since the download was requested, so the listeners are in place before its
  // events are handled. If either promise rejects, the import fails.
  const [result] = await Promise.all([waitForDownload(downloadId, signal), started])
  return result
}

function waitForDownload(downloadId: string, signal: AbortSignal): Promise<DownloadResult> {
  const { cloud } = useLink.getState().link ?? {}
  if (cloud) updateLink(downloadId, { cloud: { ...cloud, stage: 'downloading' } })
  // Must come before the listeners below: it removes all download listeners, and without them only
  // an abort could settle the promise.
  const stopFollowing = followDownload(downloadId)
  return new Promise<DownloadResult>((resolve, reject) => {
    desktop.ytdlp.onComplete((result) => {
      if (result.downloadId === downloadId) resolve(result)
    })
    desktop.ytdlp.onError((failure) => {
      if (failure.downloadId === downloadId) reject(new AppError('YTDLP_FAILED', failure.message))
    })
    signal.addEventListener('abort', () => reject(signal.reason))
  }).finally(stopFollowing)
}

function cancelDownload(downloadId: string): void {
  void desktop.ytdlp.cancelDownload(downloadId).catch(logFailure('[Link] not cancelled:'))
}

function removeDownload(path: string): void {
  void desktop.ytdlp.cleanupFile(path).catch(logFailure('[Link] the download was not deleted:'))
}

// Cleans up by comparing the link before and after a change, so the functions above only have to
// set the state.
useLink.subscribe(({ link, isShown }, before) => {
  if (link?.downloadId !== before.link?.downloadId) {
    running?.abort()
    const part = before.link?.cloud?.upload.pendingMediaId
    if (part) void deleteMedia(part).catch(logFailure('[Link] a part of it stays in the cloud:'))
  }
  // A file is deleted once the link no longer names it: after completion, a cancel or a change to
  // another link. A retry carries the path along and so keeps it.
  const left = before.link?.cloud?.download?.filePath
  if (left && left !== link?.cloud?.download?.filePath) removeDownload(left)

  // A change of `progress` alone writes nothing to the storage.
  if (link?.cloud !== before.link?.cloud || link?.status !== before.link?.status) {
    // The queue of this computer keeps its jobs by itself.
    const isKept = link && link.status !== 'completed' && !link.offlineJobId
    const saved = isKept && ({ userId: getCurrentUserId(), runId: launchValues.runId, link } satisfies SavedLink)
    if (saved) localStore.writeJson(STORAGE_KEY, saved)
    else localStore.remove(STORAGE_KEY)
  }
  // While its panel is away, a toast shows each step.
  const step = (state: typeof before) =>
    !state.isShown && state.link?.status === 'sending'
      ? linkProgress({ ...state.link, progress: undefined }).label
      : null
  // The percent is left out of the label, so going from 41 to 42 does not raise the toast again.
  const label = step({ link, isShown })
  if (label === step(before)) return
  if (label) notify('progress', label, { id: TOAST_ID })
  else dismissNotify(TOAST_ID)
})

/** For the activity centre, until a job of this computer or the library tells the rest. */
useLink.subscribe(({ link }) => useLinkImportWork.setState({ work: link && describeWork(link) }))

/**
 * Built anew on each change of the store, so `cancel` acts on the link with its latest upload
 * state.
 */
function describeWork(link: LinkImport): LinkImportWork | null {
  if (link.status !== 'starting' && link.status !== 'sending') return null
  const { label, percent } = linkProgress(link)
  return { name: link.name, stage: label, percent, cancel: () => cancelLink(link) }
}
