import { withLocalCollections } from '@renderer/lib/collections/memberships'
import { useCollections, useLocalMemberships } from '@renderer/lib/collections/queries'
import { getT, type Translator, useT } from '@renderer/lib/i18n'
import type { Transcript } from '@renderer/lib/library/entries'
import { isProvisional, useTranscripts } from '@renderer/lib/library/queries'
import { listSessions } from '@renderer/lib/library/session-requests'
import { useSessions } from '@renderer/lib/library/sessions'
import { libraryWords } from '@renderer/lib/library/words'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { nameInList } from '@renderer/lib/reader/display-name'
import { keepLast } from '@renderer/lib/session/keep-last'
import { useUploadStore } from '@renderer/lib/upload/store'
import type { WorkSession } from '@shared/cloud/sessions'
import type { Unsubscribe } from '@shared/events'
import { SECOND } from '@shared/time/durations'
import { hashKey, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useMemo, useRef } from 'react'
import {
  buildLibraryItems,
  eachWhenIdle,
  type LibraryItem,
  type LibraryNames,
  madeOnce,
  mediaOf,
  workingStage,
} from './items'
import {
  apply,
  forgetWindowUploads,
  type MirroredUpload,
  mediaOfFailedUploads,
  sessionsAheadOfTranscripts,
  settleWindowUploads,
  useWindowUploads,
  withoutFailedUploads,
} from './window-uploads'

export interface LibraryItems {
  items: readonly LibraryItem[]
  /** Nothing can be shown yet. */
  isLoading: boolean
  /** The lists have been read: what is missing now does not exist. */
  loaded: boolean
  /** Nothing could be read, here or in the account. */
  isError: boolean
  /** The account did not answer; the rows are what this computer knows. */
  isStale: boolean
  error: Error | null
  isFetching: boolean
  refetch(): void
}

const NO_ROWS: Transcript[] = []
const NO_SESSIONS: WorkSession[] = []

const WORK_POLL_MS = 5 * SECOND
/** Work is new. The whole list can have thousands of sessions. */
const NEWEST_SESSIONS = 50

/** Where every page of the library gets its rows. */
export function useLibraryItems(): LibraryItems {
  const list = useTranscripts()
  const transcripts = list.data ?? NO_ROWS
  const uploads = useMirroredUploads()
  const sessions = useCurrentSessions(uploads.length > 0)
  useSettledLists(uploads, sessions, transcripts)
  const names = useLibraryNames()

  const { memberships } = useLocalMemberships()
  const { collections } = useCollections()
  const items = useMemo(
    () => withCollections(itemsOf(transcripts, sessions, uploads, names), memberships, collections),
    [transcripts, sessions, uploads, names, memberships, collections],
  )

  const hasRows = list.data !== undefined
  return {
    items,
    isLoading: items.length === 0 && isProvisional(list),
    loaded: hasRows && !isProvisional(list),
    isError: !hasRows && list.error !== null,
    isStale: hasRows && list.error !== null,
    error: list.error,
    isFetching: list.isFetching,
    refetch: () => void list.refetch(),
  }
}

const withCollections = keepLast(withLocalCollections<LibraryItem>)

const itemsOf = keepLast(
  (transcripts: Transcript[], sessions: WorkSession[], uploads: MirroredUpload[], names: LibraryNames) => {
    // The upload's own row knows how far it is, and stays until the transcript has one.
    const mirrored = new Set(uploads.map(({ mediaId }) => mediaId))
    const others = sessions.filter((session) => !mediaOf(session).some((id) => mirrored.has(id)))
    return buildLibraryItems({ transcripts, sessions: others, uploads }, names)
  },
)

/** After each read of the list, so that the library does not open with the work for 10,000 recordings. */
export function makeItemsAhead(): Unsubscribe {
  const listHash = hashKey(queryKeys.transcripts)
  let stop = () => {}
  const start = () => {
    stop()
    const names = namesIn(getT(libraryWords))
    stop = eachWhenIdle(queryClient.getQueryData<Transcript[]>(queryKeys.transcripts) ?? NO_ROWS, (row) =>
      madeOnce(row, names),
    )
  }
  start()
  return queryClient.getQueryCache().subscribe(({ type, query }) => {
    if (type === 'updated' && query.queryHash === listHash && query.state.fetchStatus === 'idle') start()
  })
}

const namesByLanguage = new Map<string, LibraryNames>()

/** The same on every visit of a page: the items of a library are kept for the names that they were made with. */
export function useLibraryNames(): LibraryNames {
  return namesIn(useT(libraryWords))
}

function namesIn({ t, locale }: Translator<typeof libraryWords>): LibraryNames {
  const untitled = t('libraryUntitled')
  const language = `${locale} ${untitled}`
  const names = namesByLanguage.get(language) ?? {
    transcript: (row) => (row.fileName.trim() ? nameInList(row) : untitled),
    session: ({ name }) => name?.trim() || untitled,
  }
  namesByLanguage.set(language, names)
  return names
}

/** All sessions, and while some are at work the newest ones as they are now. */
function useCurrentSessions(isSending: boolean): WorkSession[] {
  const failedMedia = useUploadStore(({ queue, withdrawn }) => mediaOfFailedUploads([...queue, ...withdrawn]))
  const all = listedOf(useSessions().data ?? NO_SESSIONS, failedMedia)
  const isAtWork = useMemo(() => isSending || workingOf(all).length > 0, [all, isSending])
  const newest = useQuery({
    queryKey: queryKeys.newestSessions,
    queryFn: async () => (await listSessions(null, NEWEST_SESSIONS)).sessions,
    enabled: isAtWork,
    refetchInterval: WORK_POLL_MS,
    retry: false,
  }).data
  return useMemo(() => {
    if (!isAtWork || !newest) return all
    const current = new Map(newest.map((session) => [session.id, session]))
    const known = new Set(all.map(({ id }) => id))
    const added = withoutFailedUploads(newest, failedMedia).filter(({ id }) => !known.has(id))
    return [...added, ...all.map((session) => current.get(session.id) ?? session)]
  }, [all, newest, isAtWork, failedMedia])
}

const listedOf = keepLast(withoutFailedUploads)

const uploadsOf = keepLast((held: Record<string, MirroredUpload>) => Object.values(held))

function useMirroredUploads(): MirroredUpload[] {
  const held = useWindowUploads((state) => state.uploads)
  useEffect(() => {
    apply(useUploadStore.getState().queue)
    return useUploadStore.subscribe((state, before) => apply(state.queue, before.queue))
  }, [])
  return uploadsOf(held)
}

/** Drops the uploads that have a better row, and reads the transcripts again when work has ended that they do not show. */
function useSettledLists(uploads: MirroredUpload[], sessions: WorkSession[], transcripts: Transcript[]): void {
  const queries = useQueryClient()
  const atWork = useRef(new Set<string>())
  const readFor = useRef(new Set<string>())
  useEffect(() => {
    const { resolved, finishedSessions } = settleWindowUploads(uploads, sessions, transcripts, Date.now())
    if (resolved.length > 0) forgetWindowUploads(resolved)

    const ahead = [...finishedSessions, ...sessionsAheadOfTranscripts(sessions, transcripts, atWork.current)]
    for (const { id } of workingOf(sessions)) atWork.current.add(id)
    if (ahead.every((id) => readFor.current.has(id))) return
    for (const id of ahead) readFor.current.add(id)
    for (const queryKey of [queryKeys.transcripts, queryKeys.sessions, queryKeys.userStats]) {
      void queries.invalidateQueries({ queryKey })
    }
  }, [uploads, sessions, transcripts, queries])
}

const workingOf = keepLast((sessions: WorkSession[]) => sessions.filter((session) => workingStage(session) !== null))
