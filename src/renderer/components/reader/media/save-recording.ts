/** Saves a whole recording as a file, wherever it lies. A toast follows the work, and can end it. */
import type { SaveMediaErrorCode, SaveMediaProgress } from '@bridge/namespaces/clip'
import type { MediaReference } from '@bridge/namespaces/offline/media'
import type { SaveRecordingRequest } from '@bridge/namespaces/recording'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { commonWords, getT } from '@renderer/lib/i18n'
import { dismissNotify, notify } from '@renderer/lib/notify'
import { triggerDownload } from '@renderer/lib/trigger-download'
import type { StagingId } from '@shared/ids'
import type { Seconds } from '@shared/time/durations'
import { clipSpans, gapsIn, type TimeSpan } from '@shared/time/spans'
import { type ClipMode, type ClipRange, safeFileName } from './clip-range'
import { extensionOf, fetchMedia, readReply, reasonOf } from './download'
import { newSaveJobId, SAVE_MEDIA_ERRORS } from './save-media-errors'
import { mediaWords } from './words'

/** Of each pause, at either side, so that no word is cut and the speech can breathe. */
const PAUSE_LEFT_SEC = 0.25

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

/** Joins what is left of `part` when its silences are taken out. `media` has its file on this computer. */
export async function saveWithoutPauses(mode: ClipMode, title: string, media: MediaReference, part: TimeSpan) {
  const { t } = getT(mediaWords)
  const id = newSaveJobId()
  const reply = await followJob(id, mode, () => desktop.offline.media.silenceMap(media, id))
  if (!reply.ok) return showFailure(id, reply.code)
  const pauses = clipSpans(reply.silences, part).map(({ start, end }) => ({
    start: start + PAUSE_LEFT_SEC,
    end: end - PAUSE_LEFT_SEC,
  }))
  const ranges = gapsIn(part, pauses)
  if (pauses.length === 0) return void notify('info', t('readerNoPauses'), { id })
  dismissNotify(id)
  // Under its own name it would take the place of the whole recording.
  await saveRecording(mode, t('readerSpokenName', { title }), { media, ranges })
}

async function saveRecording(mode: ClipMode, title: string, source: SaveRecordingRequest['source']): Promise<void> {
  const { t } = getT(mediaWords)
  const jobId = newSaveJobId()
  const reply = await followJob(jobId, mode, () => desktop.recording.save({ mode, defaultName: title, source, jobId }))
  if (!reply.ok) return showFailure(jobId, reply.code)
  const show = () => void desktop.recording.showSaved(reply.savedId).catch(logFailure('[Reader] file not shown:'))
  const action = { label: t('v2ClipShowInFolder'), onClick: show }
  notify('success', t('readerSaved'), { id: jobId, body: reply.fileName, action })
}

/** Shows how far a job of the main process is, in a toast that can end it. Never rejects. */
function followJob<Reply>(jobId: string, mode: ClipMode, run: () => Promise<Reply>) {
  const cancel = () => void desktop.clip.cancel(jobId).catch(logFailure('[Reader] the save goes on:'))
  const stopListening = desktop.clip.onProgress((progress) => {
    if (progress.jobId === jobId) showSaving(jobId, mode, progress, cancel)
  })
  return run()
    .catch((error: unknown) => {
      console.error('[Reader] saving the recording failed:', error)
      return { ok: false, code: 'failed' } as const
    })
    .finally(stopListening)
}

function showFailure(jobId: string, code: SaveMediaErrorCode): void {
  const { t } = getT(mediaWords)
  if (code === 'cancelled') dismissNotify(jobId)
  else notify('error', t('readerSaveFailed'), { id: jobId, body: t(SAVE_MEDIA_ERRORS[code]) })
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
  const saving = mode === 'video' ? 'readerSavingVideo' : 'readerSavingAudio'
  notify('progress', t(phase === 'scan' ? 'readerFindingPauses' : saving), {
    id,
    body: t(phase === 'download' ? 'readerFetchingPercent' : 'readerSavingPercent', { percent }),
    cancel: { label: getT(commonWords).t('cancel'), onClick: onCancel },
  })
}
