/** The files that are brought in from cloud storage. They stay while the person looks at other pages. */
import { desktop, logFailure } from '@renderer/lib/desktop'
import { describeJobRefusal } from '@renderer/lib/local-mode/job-failure'
import { isSupported } from '@renderer/lib/media/supported-files'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { downloadStorageFile, importStorageFile } from '@renderer/lib/storage-providers/requests'
import { createProgressGate } from '@renderer/lib/upload/progress-gate'
import type { StorageFile, StorageProviderId } from '@shared/cloud/storage-providers'
import { create } from 'zustand'
import { describeCloudFailure } from '../cloud/failure'
import {
  type CloudRequest,
  followMedia,
  notifyUploaded,
  transcribeMedia,
  trashRecordingOf,
} from '../cloud/upload-media'
import { takeTurn } from '../files/take-turns'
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
import { spoolResponseToDisk } from './spool'

export interface StorageImport extends Import {
  id: string
  /** Missing for a job from before this page was loaded. */
  source?: {
    provider: StorageProviderId
    file: StorageFile
    /** The same for every try, by which the cloud knows the file again. A cancelled try takes its own to the trash. */
    importId: string
  }
  /** Of the download to this computer, in percent. */
  progress?: number
}

const useRows = create<{ rows: StorageImport[] }>(() => ({ rows: [] }))
const running = new Map<string, AbortController>()

/** Nobody has cancelled these: what the cloud takes in stays. */
const SIGNED_OUT = 'signed out'

onSignOutCleanup(() => {
  for (const controller of running.values()) controller.abort(SIGNED_OUT)
  useRows.setState({ rows: [] })
})

export function useStorageImports(): StorageImport[] {
  const outcomes = useJobOutcomes()
  return useRows(({ rows }) => rows).map((row) => withOutcome(row, outcomes))
}

export async function followStorageJobs(): Promise<void> {
  const earlier = (await followPanelJobs('cloud')).map((job) => ({ ...job, id: crypto.randomUUID() }))
  useRows.setState(({ rows }) => ({ rows: [...earlier, ...rows] }))
}

export function isMediaFile({ name, mimeType = '', isFolder }: StorageFile): boolean {
  return !isFolder && (/^(audio|video)\//.test(mimeType) || isSupported({ name, type: mimeType }))
}

export function newImport(provider: StorageProviderId, file: StorageFile): StorageImport {
  const source = { provider, file, importId: crypto.randomUUID() }
  return { id: crypto.randomUUID(), name: file.name, status: 'pending', source }
}

/** The cloud takes the files in by itself. Called again for one that failed, it goes on where that ended. */
export function transcribeInCloud(rows: readonly StorageImport[], request: CloudRequest): void {
  for (const row of rows) {
    void run({ ...row, progress: undefined, isKeptHere: false }, async (signal) => {
      const userId = getCurrentUserId()
      const cloudMediaId = row.cloudMediaId ?? (await importMedia(row, request, userId))
      try {
        signal.throwIfAborted()
        update(row.id, { cloudMediaId })
        // What was taken in just now is being transcribed already.
        if (row.cloudMediaId) await transcribeMedia(cloudMediaId, row.name, request, { userId, signal })
        else followMedia(cloudMediaId, row.name)
      } catch (error) {
        if (signal.aborted && signal.reason !== SIGNED_OUT)
          void trashRecordingOf(cloudMediaId).catch(logFailure('[Cloud import] it stays in the cloud:'))
        throw error
      }
      notifyUploaded(row.name)
      return { status: 'completed' }
    })
  }
}

/** A cancel does not cut the import short: nobody would know what the cloud has taken in by then. */
async function importMedia(
  { source }: StorageImport,
  { projectIds, options }: CloudRequest,
  userId: string | null,
): Promise<string> {
  if (!source) throw new Error('This file is no longer known')
  const { file, importId } = source
  const request = { fileId: file.id, importId, projectIds, transcription: options }
  return (await importStorageFile(source.provider, request, { userId })).mediaId
}

/** This computer downloads the files, and queues each as soon as it is here. */
export function transcribeHere(rows: readonly StorageImport[], options: JobOptions): void {
  for (const row of rows) {
    const { id, name, source } = row
    const isKeptHere = options.cloudSyncOptedOut
    void run({ ...row, cloudMediaId: undefined, progress: 0, isKeptHere }, async (signal) => {
      if (!source) throw new Error('This file is no longer known')
      const { provider, file } = source
      const gate = createProgressGate((progress) => update(id, { progress }))
      try {
        const response = await downloadStorageFile(provider, file.id, { userId: getCurrentUserId(), signal })
        const spoolId = await spoolResponseToDisk(response, desktop.offline.hub, {
          extension: name.match(/\.\w{1,8}$/)?.[0],
          onProgress: (bytes) => file.size && gate.report((bytes / file.size) * 100),
        })
        if (signal.aborted) {
          await desktop.offline.hub.cloudSpoolAbort(spoolId)
          signal.throwIfAborted()
        }
        const reply = await desktop.offline.hub.transcribeCloudSpool({ ...options, spoolId, sourceFilename: name })
        if (!reply.ok) return { status: 'error', error: describeJobRefusal(reply) }
        if (signal.aborted) await cancelJob(reply.jobId)
        return { status: 'queued', offlineJobId: reply.jobId }
      } finally {
        gate.cancel()
      }
    })
  }
}

export async function retryStorageJob({ id, offlineJobId }: StorageImport): Promise<void> {
  if (offlineJobId) update(id, await retryJob(offlineJobId))
}

/** For a file that is not yet a job, or in the cloud. */
export function cancelImport({ id, source }: StorageImport): void {
  running.get(id)?.abort()
  const next = source && { ...source, importId: crypto.randomUUID() }
  update(id, { status: 'cancelled', progress: undefined, cloudMediaId: undefined, source: next })
}

export function removeImport(row: StorageImport): void {
  forgetFailedJob(row)
  useRows.setState(({ rows }) => ({ rows: rows.filter(({ id }) => id !== row.id) }))
}

async function run(row: StorageImport, work: (signal: AbortSignal) => Promise<Partial<StorageImport>>): Promise<void> {
  const { id } = row
  const controller = new AbortController()
  const { signal } = controller
  forgetFailedJob(row)
  running.set(id, controller)
  put({ ...row, status: 'sending', error: undefined, errorDetail: undefined, offlineJobId: undefined })
  try {
    const outcome = await takeTurn(signal, () => work(signal))
    if (!signal.aborted) update(id, { progress: undefined, ...outcome })
  } catch (error) {
    if (signal.aborted) return
    console.warn('[Cloud import] a file was not brought in:', error)
    update(id, { status: 'error', progress: undefined, ...describeCloudFailure(error) })
  } finally {
    if (running.get(id) === controller) running.delete(id)
  }
}

function put(row: StorageImport): void {
  useRows.setState(({ rows }) => ({
    rows: rows.some(({ id }) => id === row.id) ? rows.map((each) => (each.id === row.id ? row : each)) : [...rows, row],
  }))
}

function update(id: string, changes: Partial<StorageImport>): void {
  useRows.setState(({ rows }) => ({ rows: rows.map((row) => (row.id === id ? { ...row, ...changes } : row)) }))
}
