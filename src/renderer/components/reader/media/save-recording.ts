/** Saves a whole recording as a file, wherever it lies. A toast follows the work, and can end it. */
import type { SaveMediaProgress } from '@bridge/namespaces/clip'
import type { SaveRecordingRequest } from '@bridge/namespaces/recording'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { commonWords, getT } from '@renderer/lib/i18n'
import { dismissNotify, notify } from '@renderer/lib/notify'
import { triggerDownload } from '@renderer/lib/trigger-download'
import type { StagingId } from '@shared/ids'
import type { Seconds } from '@shared/time/durations'
import { type ClipMode, type ClipRange, safeFileName } from './clip-range'
import { extensionOf, fetchMedia, readReply, reasonOf } from './download'
import { newSaveJobId, SAVE_MEDIA_ERRORS } from './save-media-errors'
import { mediaWords } from './words'

interface RecordingSaver {
  available: boolean
  save(mode: ClipMode, title: string): Promise<void>
}

/** `keepRange`: a trim in the account leaves the copy here whole. */
export function useSaveLocalRecording(
  stagingId: StagingId | null,
  durationSec: Seconds,
  keepRange?: ClipRange | null,
): RecordingSaver {
  return {
    available: stagingId !== null,
    async save(mode, title) {
      if (stagingId) await saveRecording(mode, title, { stagingId, durationSec, keepRange })
    },
  }
}

/** `keepRange` is what a trim left of the recording. */
export function useSaveTrimmedCloudRecording(
  keepRange: ClipRange | null,
  resolveRemote: (mode: ClipMode) => Promise<{ url: string } | null>,
): RecordingSaver {
  return {
    available: keepRange !== null,
    async save(mode, title) {
      const remote = keepRange && (await resolveRemote(mode))
      if (remote) await saveRecording(mode, title, { remote, keepRange })
    },
  }
}

async function saveRecording(mode: ClipMode, title: string, source: SaveRecordingRequest['source']): Promise<void> {
  const { t } = getT(mediaWords)
  const jobId = newSaveJobId()
  const cancel = () => void desktop.clip.cancel(jobId).catch(logFailure('[Reader] the save goes on:'))
  const stopListening = desktop.clip.onProgress((progress) => {
    if (progress.jobId === jobId) showSaving(jobId, mode, progress, cancel)
  })
  const reply = await desktop.recording
    .save({ mode, defaultName: title, source, jobId })
    .catch((error: unknown) => {
      console.error('[Reader] saving the recording failed:', error)
      return { ok: false, code: 'failed' } as const
    })
    .finally(stopListening)
  if (reply.ok) {
    const show = () => void desktop.recording.showSaved(reply.savedId).catch(logFailure('[Reader] file not shown:'))
    const action = { label: t('v2ClipShowInFolder'), onClick: show }
    notify('success', t('readerSaved'), { id: jobId, body: reply.fileName, action })
  } else if (reply.code === 'cancelled') dismissNotify(jobId)
  else notify('error', t('readerSaveFailed'), { id: jobId, body: t(SAVE_MEDIA_ERRORS[reply.code]) })
}

interface MediaComponent {
  component: ClipMode
  /** The recording's title. */
  baseFilename: string
  address: string
}

/** An untrimmed recording of the cloud, as it is stored there. The application asks where it goes. */
export async function downloadMediaComponent({ component, baseFilename, address }: MediaComponent): Promise<void> {
  const id = newSaveJobId()
  const controller = new AbortController()
  const { signal } = controller
  const report = (percent: number) => {
    if (!signal.aborted) showSaving(id, component, { phase: 'download', percent }, () => controller.abort())
  }
  report(0)
  try {
    const file = await readReply(await fetchMedia(address, signal), report)
    triggerDownload(file, safeFileName(baseFilename, 'Recording') + extensionOf(file.type))
    dismissNotify(id)
  } catch (error) {
    if (signal.aborted) return dismissNotify(id)
    console.error('[Reader] downloading the recording failed:', error)
    notify('error', getT(mediaWords).t('readerSaveFailed'), { id, body: reasonOf(error) })
  }
}

/** One toast from the first percent to the end. */
function showSaving(
  id: string,
  mode: ClipMode,
  { phase, percent }: Pick<SaveMediaProgress, 'phase' | 'percent'>,
  onCancel: () => void,
): void {
  const { t } = getT(mediaWords)
  notify('progress', t(mode === 'video' ? 'readerSavingVideo' : 'readerSavingAudio'), {
    id,
    body: t(phase === 'download' ? 'readerFetchingPercent' : 'readerSavingPercent', { percent }),
    cancel: { label: getT(commonWords).t('cancel'), onClick: onCancel },
  })
}
