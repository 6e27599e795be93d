/** The one list of recordings, wherever each of them lives. */

import type { ArrivedRecording } from '@bridge/namespaces/offline/queue'
import { badReply } from '@renderer/lib/cloud/client'
import { desktop, isUnserved } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { keepKnownRows, listTranscripts } from '@renderer/lib/transcript/requests'
import { Emitter, type Unsubscribe } from '@shared/events'
import { isNonEmptyText, isRecord } from '@shared/json'
import { copiesOf } from '@shared/recordings/copies'
import type { IpcResult } from '@shared/results'
import { MINUTE, SECOND } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import { useCallback } from 'react'
import {
  isListedLocally,
  localRowToTranscript,
  mergeAndDedup,
  strandedRowToSyntheticTranscript,
  type Transcript,
  withCopiesHere,
} from './entries'
import { finishedCountLine } from './finished-count'
import { libraryWords } from './words'
import { writeThrough } from './write-through'

export const TRANSCRIPTS_KEY = queryKeys.transcripts

/** Enough for a first screen of the densest list, and a bound on the work before it however large the library is. */
export const STARTUP_SEED_LIMIT = 200

queryClient.setQueryDefaults(TRANSCRIPTS_KEY, {
  structuralSharing: (before, now) => (Array.isArray(before) && Array.isArray(now) ? keepKnownRows(before, now) : now),
})

const cloudList = new Emitter<{ read: [rows: Transcript[]] }>()

/** After each successful read, with the cloud's rows alone. */
export function onCloudListRead(listener: (rows: Transcript[]) => void): Unsubscribe {
  return cloudList.on('read', listener)
}

const TRANSCRIPT_LIST = {
  queryKey: TRANSCRIPTS_KEY,
  queryFn: () => fetchTranscriptList(),
  staleTime: 2 * MINUTE,
  refetchOnWindowFocus: true,
}

/** After a failure `data` still holds what this computer knows, if that is anything. */
export function useTranscripts() {
  return useQuery(TRANSCRIPT_LIST)
}

/** Something of the list as it was last read. It leaves the reading to others. */
function useFromList<Data>(select: (recordings: Transcript[]) => Data): Data | undefined {
  return useQuery({ queryKey: TRANSCRIPTS_KEY, queryFn: fetchTranscriptList, enabled: false, select }).data
}

/** The count line when some recordings are only on this computer. */
export function useOnlyHereLine(): string | undefined {
  const { t } = useT(libraryWords)
  const select = useCallback(
    (recordings: Transcript[]) =>
      recordings.every((recording) => copiesOf(recording).inAccount) ? null : finishedCountLine(recordings, t),
    [t],
  )
  return useFromList(select) ?? undefined
}

export function useHasRecordings(): boolean {
  return useFromList(hasRows) === true
}

/** Its row in the list, as far as that is known. */
export function useKnownRecording(id: string | null): Transcript | undefined {
  return useFromList(useCallback((recordings) => recordings.find((each) => each.id === id), [id]))
}

/** In which language each recording was spoken, where that is known. */
export function useSpokenLanguages(): ReadonlyMap<string, string | null> | undefined {
  return useFromList(languagesOf)
}

/** The recording that became of an upload, once the cloud has written its words. Without ids, it reads nothing. */
export function useTranscriptIdOfMedia(mediaIds: readonly (string | null)[]): string | undefined {
  const list = useQuery({ ...TRANSCRIPT_LIST, enabled: mediaIds.some(isNonEmptyText) })
  return list.data?.find(({ mediaId }) => mediaIds.includes(mediaId))?.id
}

const languagesOf = (recordings: Transcript[]) => new Map(recordings.map(({ id, language }) => [id, language]))

const hasRows = (recordings: Transcript[]) => recordings.length > 0

/** Until the cloud has responded in this page, there may be more than what was kept from last time. */
export function isProvisional(list: ReturnType<typeof useTranscripts>): boolean {
  return !list.error && (!list.data || (list.isFetching && list.dataUpdatedAt < performance.timeOrigin))
}

let readCount = 0

/** A cloud that is slow or away hides nothing: meanwhile the list shows its last known rows and the local ones. */
export async function fetchTranscriptList(): Promise<Transcript[]> {
  const userId = getCurrentUserId()
  const read = ++readCount
  // Once a later read has begun, nobody waits for this one, and what it found is older than what is shown and kept.
  const isCurrent = () => getCurrentUserId() === userId && readCount === read
  const showMeanwhile = (rows: Transcript[]) => {
    const shown = queryClient.getQueryState(TRANSCRIPTS_KEY)
    if (!isCurrent() || (rows.length === 0 && !shown?.data)) return
    queryClient.setQueryData(TRANSCRIPTS_KEY, rows, { updatedAt: shown?.dataUpdatedAt ?? 0 })
  }

  const cloudRequest = readCloudRows().then(
    (rows) => ({ rows }),
    (error: unknown) => ({ error }),
  )
  const here = await readLocalEntries()
  const firstScreen = shownCloudRows() ? [] : await readKeptRows(STARTUP_SEED_LIMIT)
  showMeanwhile(merge(shownCloudRows() ?? firstScreen, here))

  const cloud = await cloudRequest
  if ('error' in cloud) {
    const kept = await readKeptRows()
    if (kept.length > 0) showMeanwhile(merge(kept, here))
    throw cloud.error
  }
  if (isCurrent()) {
    void keepCloudRows(cloud.rows)
    cloudList.emit('read', cloud.rows)
  }
  // What was on its way when the account was asked may have arrived before it answered.
  const isSending = here.local.some(({ syncTransient }) => syncTransient)
  return merge(cloud.rows, isSending ? await readLocalEntries() : here)
}

/** To pack 10,000 rows at once would stop the page for a moment. */
const ROWS_A_WRITE = 500
const writtenRows = new WeakSet<Transcript>()
let listToKeep: Transcript[] | null = null

/**
 * Writes every row, because another window or the main process may have changed or removed it since, and what is new
 * goes first. A newer list takes the place of one that is still being written.
 */
async function keepCloudRows(rows: Transcript[]): Promise<void> {
  if (rows === listToKeep) return
  listToKeep = rows
  const userId = getCurrentUserId()
  const left = rows.toSorted((a, b) => Number(writtenRows.has(a)) - Number(writtenRows.has(b)))
  let listedIds = rows.map(({ id }) => id)
  // The parts that are left must not reach the next user's copy.
  while (listToKeep === rows && getCurrentUserId() === userId) {
    const part = left.splice(0, ROWS_A_WRITE)
    const isWritten = await writeThrough('transcripts', desktop.cache.setTranscripts(part, listedIds))
    if (isWritten) for (const row of part) writtenRows.add(row)
    if (!isWritten || left.length === 0) break
    listedIds = []
    // A page that is being opened goes first.
    await new Promise((resolve) => requestIdleCallback(resolve, { timeout: SECOND }))
  }
  if (listToKeep === rows) listToKeep = null
}

interface EntriesHere {
  local: Transcript[]
  arrived: ArrivedRecording[]
}

function merge(cloudRows: Transcript[], { local, arrived }: EntriesHere): Transcript[] {
  const onTheirWay = shownOnTheirWay(cloudRows, arrived)
  return withCopiesHere(mergeAndDedup([...onTheirWay, ...cloudRows], local), arrived)
}

async function readCloudRows(): Promise<Transcript[]> {
  const { transcripts } = await listTranscripts()
  if (!transcripts.every(isListRow)) throw badReply()
  return transcripts
}

function shownCloudRows(): Transcript[] | undefined {
  return queryClient.getQueryData<Transcript[]>(TRANSCRIPTS_KEY)?.filter((row) => copiesOf(row).inAccount)
}

/** Rows of this computer that the account has by now, until its own list tells them. */
function shownOnTheirWay(cloudRows: Transcript[], arrived: readonly ArrivedRecording[]): Transcript[] {
  const shown = queryClient.getQueryData<Transcript[]>(TRANSCRIPTS_KEY) ?? []
  const ids = new Set(cloudRows.map(({ id }) => id))
  const missing = arrived.filter(({ transcriptId }) => !ids.has(transcriptId)).map((each) => each.clientStagingId)
  const isMissing = new Set<string | null>(missing)
  return shown.filter((row) => isMissing.has(copiesOf(row).onlyHere))
}

async function readKeptRows(limit?: number): Promise<Transcript[]> {
  const rows: unknown[] = await desktop.cache.getTranscripts(limit).catch(() => [])
  return rows.filter(isListRow)
}

/** As much as a list cannot do without. */
function isListRow(row: unknown): row is Transcript {
  return isRecord(row) && isNonEmptyText(row.id) && typeof row.fileName === 'string'
}

/** The list never fails because of this computer. */
async function readLocalEntries(): Promise<EntriesHere> {
  const { listAllForUser, listStrandedStaging, listArrived } = desktop.offline.queue
  const [saved, stranded, arrived] = await Promise.all([
    dataOrNull(listAllForUser()),
    dataOrNull(listStrandedStaging()),
    dataOrNull(listArrived()),
  ])
  return {
    local: [
      ...(saved?.rows.filter(isListedLocally).map((row) => localRowToTranscript(row, saved.online)) ?? []),
      ...(stranded?.rows.map(strandedRowToSyntheticTranscript) ?? []),
    ],
    arrived: arrived?.recordings ?? [],
  }
}

async function dataOrNull<Data>(request: Promise<IpcResult<Data>>): Promise<Data | null> {
  try {
    const reply = await request
    return reply.ok ? reply : null
  } catch (error) {
    if (!isUnserved(error)) console.warn('[useTranscripts] the recordings on this computer could not be read:', error)
    return null
  }
}
