/*
 * Gathers the transcript, sound, video and screenshots of one recording into a ZIP while a notice
 * offers to cancel. Cloud addresses are renewed first, then the reachable files become parts that
 * fetch only when asked, and the packer works through them. One id joins the progress notice to
 * whatever ends it, and one abort signal runs through all fetches of media and screenshots.
 */
import { fetchExportBlob } from '@renderer/lib/export/requests'
import { commonWords, getT } from '@renderer/lib/i18n'
import { dismissNotify, notify } from '@renderer/lib/notify'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { hasCloudVideo, type RecordingMedia } from '../player/use-recording-media'
import type { ReaderScreenshot } from '../screenshots/screenshots'
import { type ClipMode, safeFileName } from './clip-range'
import { type DownloadPart, fetchMedia, readReply, runMediaDownload } from './download'
import { cloudAddress } from './media-source'
import { newSaveJobId } from './save-media-errors'
import { mediaWords } from './words'

/** A recording of the cloud in one ZIP file: text, sound, video and screenshots. What the cloud lacks comes from here. */
export async function downloadEverything(
  recording: OpenRecording,
  media: RecordingMedia,
  screenshots: readonly ReaderScreenshot[],
): Promise<void> {
  const { t } = getT(mediaWords)
  const id = newSaveJobId()
  const controller = new AbortController()
  const { signal } = controller
  const cancel = { label: getT(commonWords).t('cancel'), onClick: () => controller.abort() }
  notify('progress', t('readerSavingAll'), { id, cancel })
  try {
    const fileName = `${safeFileName(recording.title, 'Recording')}.zip`
    // Renewal has to come before partsOf, which binds the addresses into the fetch functions. When
    // it gives null, the addresses already held are used.
    const present = { ...media, cloud: (await media.renewCloud()) ?? media.cloud }
    const parts = partsOf(recording, present, screenshots)
    const { missing } = await runMediaDownload(parts, { fileName, signal })
    if (missing.length === 0) return dismissNotify(id)
    const body = missing.map(({ label, reason }) => t('mediaDownloadMissingPart', { part: label, reason })).join('\n')
    // Failed parts are returned, not thrown. Only when all of them failed was no ZIP handed over,
    // and that makes it an error instead of a warning.
    const hasNone = missing.length === parts.length
    notify(hasNone ? 'error' : 'warning', t(hasNone ? 'readerSaveFailed' : 'mediaDownloadMissing'), { id, body })
  } catch (error) {
    // A cancel ends up here like any failure, so the signal and not the error tells the two apart.
    if (signal.aborted) return dismissNotify(id)
    console.error('[Reader] the download failed:', error)
    notify('error', t('readerSaveFailed'), { id, body: t('mediaDownloadReasonUnknown') })
  }
}

function partsOf(
  { id, title }: OpenRecording,
  { cloud, local }: RecordingMedia,
  screenshots: readonly ReaderScreenshot[],
): DownloadPart[] {
  const { t } = getT(mediaWords)
  const name = safeFileName(title, 'Recording')
  const fetchFile = (address: string) => async (signal: AbortSignal) => readReply(await fetchMedia(address, signal))
  // A film that the person brought is its own sound.
  const hasSoundFile = Boolean(cloud?.audioDownloadUrl) && cloud?.audioDownloadUrl !== cloud?.originalVideoUrl
  const mediaPart = (mode: ClipMode, label: string): DownloadPart[] => {
    const isHere = local && local.isVideo === (mode === 'video')
    const isInCloud = mode === 'video' ? hasCloudVideo(cloud) : hasSoundFile
    // The cloud goes first, and the local file steps in only for a mode the cloud lacks. With no
    // address the part is left out altogether, so it is not reported as missing.
    const address = isInCloud ? cloudAddress(cloud, mode) : isHere && local.url
    return address ? [{ label, fileName: name, fetch: fetchFile(address) }] : []
  }
  return [
    {
      label: t('mediaDownloadTranscript'),
      fileName: name,
      // The type set here is what later gives the file its .txt extension.
      fetch: async () => new Blob([await fetchExportBlob(id, 'txt', { preview: true })], { type: 'text/plain' }),
    },
    ...mediaPart('audio', t('mediaDownloadAudio')),
    ...mediaPart('video', t('mediaDownloadVideo')),
    ...screenshots.flatMap(({ signedUrl }, index) =>
      signedUrl
        ? {
            label: t('mediaDownloadScreenshot', { number: index + 1 }),
            fileName: `screenshots/${String(index + 1).padStart(3, '0')}`,
            fetch: fetchFile(signedUrl),
          }
        : [],
    ),
  ]
}
