/** The files of the upload panel. They stay while the person looks at other pages. */
import type { PriorCompletedJob } from '@bridge/namespaces/offline/hub'
import { desktop } from '@renderer/lib/desktop'
import { friendlyErrorMessage } from '@renderer/lib/errors'
import { getT } from '@renderer/lib/i18n'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { tryDecodeAudioData, tryMediaElement } from '@renderer/lib/upload/duration'
import type { Seconds } from '@shared/time/durations'
import { create } from 'zustand'
import { followPanelJobs, type Import, useJobOutcomes, withOutcome } from '../imports'
import type { JobOptions } from '../options/use-local-transcription-routing'
import { importWords } from '../words'

export interface UploadFile extends Import {
  id: string
  /** Missing for a job from before this page was loaded, which therefore can't be retried. */
  file?: File
  duration?: Seconds
  /** The earlier run, when the file was refused as already transcribed. */
  alreadyTranscribedPrior?: PriorCompletedJob
}

const useRows = create<{ rows: UploadFile[] }>(() => ({ rows: [] }))

onSignOutCleanup(() => useRows.setState({ rows: [] }))

export function useUploadFiles(): UploadFile[] {
  const outcomes = useJobOutcomes()
  return useRows((state) => state.rows).map((row) => withOutcome(row, outcomes))
}

export async function followUploadJobs(): Promise<void> {
  const earlier = (await followPanelJobs('upload')).map((job) => ({ ...job, id: crypto.randomUUID() }))
  useRows.setState(({ rows }) => ({ rows: withoutReplacedRows([...earlier, ...rows]) }))
}

/** A file that is in the list and not finished is not added twice. */
export function addFiles(files: readonly File[]): void {
  const { rows } = useRows.getState()
  const open = rows.filter((row) => withOutcome(row, useJobOutcomes.getState()).status !== 'completed')
  const added = files
    .filter((file) => !open.some((row) => row.file && isSameFile(row.file, file)))
    .map((file) => ({ id: crypto.randomUUID(), name: file.name, status: 'pending' as const, file }))
  useRows.setState({ rows: withoutReplacedRows([...rows, ...added]) })
  void measureDurations(added)
}

export function removeFile(id: string): void {
  useRows.setState(({ rows }) => ({ rows: rows.filter((row) => row.id !== id) }))
}

export function canStart({ file, status }: UploadFile): boolean {
  return file !== undefined && (status === 'pending' || status === 'error' || status === 'cancelled')
}

/** Queues the files in their order. Returns the id of the first that was transcribed before: the person decides. */
export async function startUploads(rows: readonly UploadFile[], options: JobOptions): Promise<string | undefined> {
  const toSend = rows.filter((row) => options.force || !row.alreadyTranscribedPrior)
  const forgotten = { offlineJobId: undefined, error: undefined, alreadyTranscribedPrior: undefined }
  for (const { id } of toSend) update(id, { ...forgotten, status: 'starting' })
  for (const { id, file } of toSend) if (file) update(id, await transcribeFileOffline(file, options))
  return useRows.getState().rows.find((row) => row.alreadyTranscribedPrior && rows.some(({ id }) => id === row.id))?.id
}

async function transcribeFileOffline(file: File, options: JobOptions): Promise<Partial<UploadFile>> {
  try {
    const audioPath = await desktop.audio.getPathForFile(file)
    if (!audioPath) return { status: 'error', error: getT(importWords).t('uploadPipeNoLongerAvailable') }
    const reply = await desktop.offline.hub.transcribeFile({ ...options, audioPath, sourceFilename: file.name })
    if (reply.ok) return { status: 'queued', offlineJobId: reply.jobId }
    return { status: 'error', ...(reply.prior ? { alreadyTranscribedPrior: reply.prior } : { error: reply.error }) }
  } catch (error) {
    return { status: 'error', error: friendlyErrorMessage(error) }
  }
}

/** One after the other: a decoder holds its whole file in memory. */
async function measureDurations(rows: readonly { id: string; file: File }[]): Promise<void> {
  for (const { id, file } of rows) {
    update(id, { duration: (await tryMediaElement(file)) ?? (await tryDecodeAudioData(file)) })
  }
}

/** A failed row without its file asks for that file to be chosen again. It goes once that is done. */
function withoutReplacedRows(rows: UploadFile[]): UploadFile[] {
  const chosenNames = new Set(rows.map(({ file }) => file?.name))
  return rows.filter(({ file, status, name }) => file || status !== 'error' || !chosenNames.has(name))
}

function update(id: string, changes: Partial<UploadFile>): void {
  useRows.setState(({ rows }) => ({ rows: rows.map((row) => (row.id === id ? { ...row, ...changes } : row)) }))
}

function isSameFile(one: File, other: File): boolean {
  return one.name === other.name && one.size === other.size && one.lastModified === other.lastModified
}
