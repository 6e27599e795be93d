/** Takes a file of the panel to the cloud and has it transcribed. */
import { desktop, logFailure } from '@renderer/lib/desktop'
import { addBreadcrumb } from '@renderer/lib/errors/reporting'
import { getT, type MessageKey } from '@renderer/lib/i18n'
import { trackUploadResumed } from '@renderer/lib/reports/recording'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { whileSendingFile } from '@renderer/lib/upload/file-uploads'
import type { UploadQueueItem } from '@renderer/lib/upload/queue-item'
import { CANCELLED_BY_USER, cancelUpload, useUploadStore } from '@renderer/lib/upload/store'
import { errorCode, errorMessage } from '@shared/errors'
import { describeCloudFailure } from '../cloud/failure'
import { type CloudRequest, DuplicateUploadError, notifyUploaded } from '../cloud/upload-media'
import { importWords } from '../words'
import { FileUpload } from './file-upload'
import { takeTurn } from './take-turns'
import { fileKey, findFile, NOT_REFUSED, putFile, UNTRIED, type UploadFile, updateFile } from './upload-files'

const FAILURES: Record<string, MessageKey<typeof importWords>> = {
  VIDEO_NOT_SENT: 'uploadVideoFailed',
  FILE_EMPTY: 'uploadEmpty',
  FILE_GONE: 'uploadFileChanged',
}

const UNREADABLE = ['FILE_EMPTY', 'FILE_GONE']

/** Never rejects. Returns true when the person has to decide about an earlier upload first. */
export async function uploadFile(row: UploadFile, request: CloudRequest): Promise<boolean> {
  const { id, name } = row
  const { registerAbortController, clearAbortController, removeItem, updateItem } = useUploadStore.getState()
  const controller = new AbortController()
  const caller = { userId: getCurrentUserId(), signal: controller.signal }
  putFile({ ...row, ...NOT_REFUSED, status: 'sending' })
  registerAbortController(id, controller)
  if (row.file && row.upload?.audioPendingMediaId) trackUploadResumed('retry', row.file.size)
  try {
    await whileSendingFile(id, async () => {
      await putInQueue(row)
      await takeTurn(controller.signal, () => new FileUpload(id, request, caller).run())
    })
    const upload = findUpload(id)
    const cloudMediaId = upload?.audioMediaId ?? undefined
    updateFile(id, { ...UNTRIED, status: 'completed', upload, cloudMediaId })
    notifyUploaded(name)
    return false
  } catch (error) {
    const upload = findUpload(id)
    if (controller.signal.aborted) {
      const cloudMediaId = findFile(id)?.originalVideoForMediaId
      updateFile(id, { status: 'cancelled', upload: upload ?? newUpload(row, Date.now()), cloudMediaId })
    } else if (error instanceof DuplicateUploadError) {
      removeItem(id)
      updateFile(id, { status: 'error', cloudDedupHit: error.hit })
      return true
    } else {
      console.warn(`[Transcribe] ${id} did not reach the cloud:`, error)
      const failed = { status: 'failed', error: errorMessage(error) } as const
      updateItem(id, failed)
      await useUploadStore.getState().syncUpdateToDb(id, failed).catch(logFailure('[Transcribe] not stored:'))
      const code = errorCode(error) ?? ''
      const key = FAILURES[code]
      const described = key ? { error: getT(importWords).t(key) } : describeCloudFailure(error, upload?.phase)
      updateFile(id, { status: 'error', upload, ...described })
      // It has to be chosen again, and that row then takes the place of this one.
      if (row.file && UNREADABLE.includes(code)) {
        const audioPath = await desktop.audio.getPathForFile(row.file).catch(() => '')
        updateFile(id, { file: undefined, audioPath })
      }
    }
    return false
  } finally {
    clearAbortController(id)
  }
}

/** The row stays, and can be tried again. The queue forgets it, and the cloud what it has of a file that is not whole. */
export async function cancelFileUpload(id: string): Promise<void> {
  const upload = findUpload(id)
  if (upload && !upload.audioMediaId) return withdrawPart(upload)
  await cancelUpload(id)
  // The cloud may take long to answer, and the row be tried again by then.
  if (findUpload(id)?.error === CANCELLED_BY_USER) useUploadStore.getState().removeItem(id)
}

function withdrawPart(upload: UploadQueueItem): void {
  const { enqueue, syncUpdateToDb, withdraw } = useUploadStore.getState()
  const { audioPendingMediaId } = upload
  withdraw({ ...upload, audioPendingMediaId: null })
  if (!audioPendingMediaId) return
  // Under an id of its own: the row may be tried again before the cloud has deleted this.
  const part = { ...upload, id: crypto.randomUUID(), status: 'failed' } as const
  void enqueue(part)
  void syncUpdateToDb(part.id, { audioPendingMediaId }).catch(logFailure('[Transcribe] not stored:'))
  withdraw(part)
}

/** For a person who wants a second copy of what the cloud has. */
export function uploadSecondCopy(row: UploadFile, request: CloudRequest): Promise<boolean> {
  const { name, file, cloudDedupHit: hit } = row
  const isPossible = hit?.possibleDuplicate === true
  const choice = isPossible ? 'Upload again (confirmDuplicate)' : 'Transcribe again (forceNew)'
  const data = { fileName: name, size: file?.size, existingMediaId: hit?.existingMediaId }
  addBreadcrumb({ category: 'upload', level: 'warning', message: `cloud dedup: user chose ${choice}`, data })
  const duplicate = isPossible ? { confirmDuplicate: true } : { forceNew: true }
  return uploadFile({ ...row, cloudDedupHit: undefined, upload: newUpload(row, Date.now()) }, { ...request, duplicate })
}

async function putInQueue(row: UploadFile): Promise<void> {
  const { enqueue, updateItem, syncUpdateToDb } = useUploadStore.getState()
  const begun = { status: 'uploading', error: null, progress: 0 } as const
  if (!findUpload(row.id)) return enqueue({ ...(row.upload ?? newUpload(row)), ...begun })
  updateItem(row.id, begun)
  await syncUpdateToDb(row.id, begun)
}

/** With another `attempt`, the service does not take it for the earlier upload of this file. */
function newUpload(
  { id, name, file, duration = 0 }: UploadFile,
  attempt = isBeingDeleted(file) ? Date.now() : 0,
): UploadQueueItem {
  const now = Date.now()
  return {
    id,
    sessionId: file ? fileKey(file) : id,
    friendlyName: name,
    kind: 'file',
    status: 'uploading',
    phase: null,
    progress: 0,
    videoMediaId: null,
    audioMediaId: null,
    serverSessionId: null,
    duration,
    error: null,
    retryCount: 0,
    isNativeRecording: false,
    createdAt: now,
    updatedAt: now,
    audioAttempt: attempt,
  }
}

/** What arrived of a cancelled upload stays there until the cloud can be reached and nothing else is being sent. */
function isBeingDeleted(file: File | undefined): boolean {
  const { withdrawn } = useUploadStore.getState()
  return file !== undefined && withdrawn.some(({ sessionId }) => sessionId === fileKey(file))
}

function findUpload(id: string): UploadQueueItem | undefined {
  return useUploadStore.getState().queue.find((item) => item.id === id)
}
