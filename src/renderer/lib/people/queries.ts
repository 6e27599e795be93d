/** Everything about people is the service's own: a change is shown once the service has it, by reading again. */

import type { DeviceOnlyVoice } from '@bridge/namespaces/offline/voice-in-person'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { SHARE_SUGGESTIONS_QUERY_KEY } from '@renderer/lib/sharing/suggestions'
import { assignDeviceOnlyVoices, readDeviceOnlyVoices, refreshVoices } from '@renderer/lib/voice/queries'
import { deleteVoiceProfile, getSameVoicePairs, resyncLocalVoiceprint } from '@renderer/lib/voice/requests'
import type { CalendarMatchRecording } from '@shared/cloud/calendar'
import type {
  CompanyChoice,
  PeopleSort,
  PersonCompany,
  PersonEmailDecision,
  PersonRef,
  PersonRename,
  PersonSummary,
  RecordingPerson,
} from '@shared/cloud/people'
import { copiesOf } from '@shared/recordings/copies'
import { MINUTE } from '@shared/time/durations'
import { useInfiniteQuery, useMutation, useQuery } from '@tanstack/react-query'
import { useEffect, useMemo } from 'react'
import {
  decideCalendarMatch,
  getCalendarMatches,
  getPerson,
  getPersonEmailOptions,
  getRecordingPeople,
  getTidySuggestions,
  listPeople,
  mergePeople,
  type PeopleView,
  removePersonAlias,
  renameCompany,
  renamePerson,
  runCalendarMatch,
  setNotSamePerson,
  setPeopleVisibility,
  setPersonCompany,
  setPersonEmail,
  setTidyDismissal,
} from './requests'

/** The beginning of the review's key. */
const CALENDAR_MATCHES_QUERY_KEY = ['calendar-matches']

interface PeopleListOptions {
  company?: string | null
  view?: PeopleView
  /** Reads on until everybody is there, as a search needs it. */
  loadAll?: boolean
}

export function usePeopleList(sort: PeopleSort, options: PeopleListOptions = {}) {
  const { company = null, view = 'active', loadAll = false } = options
  const userId = useUserId()
  const list = useInfiniteQuery({
    queryKey: [...queryKeys.people, userId, 'list', sort, company, view],
    queryFn: ({ pageParam }) => listPeople({ sort, company, view, cursor: pageParam }),
    initialPageParam: null as string | null,
    getNextPageParam: ({ nextCursor }) => nextCursor,
    enabled: userId !== null,
    staleTime: MINUTE,
    // The rows of the last sort stay until the new ones are there, but never those of another account.
    placeholderData: (previous, query) => (query?.queryKey[1] === userId ? previous : undefined),
  })
  const { data, hasNextPage, isFetching, isFetchingNextPage, isFetchNextPageError, fetchNextPage } = list
  // After a failure the next page waits until the list has been read again.
  const canLoadMore = hasNextPage && !isFetching && !isFetchNextPageError
  const isNextWanted = loadAll && canLoadMore
  useEffect(() => {
    if (isNextWanted) void fetchNextPage()
  }, [isNextWanted, fetchNextPage])

  const first = data?.pages[0]
  return {
    people: useMemo(() => data?.pages.flatMap(({ people }) => people) ?? [], [data]),
    total: first?.total ?? 0,
    matching: first?.matching ?? 0,
    companies: first?.companies ?? [],
    hiddenCount: first?.hiddenCount ?? 0,
    isLoading: list.isLoading,
    isError: list.isError,
    error: list.error,
    isFetching: isFetching && !isFetchingNextPage,
    refetch: list.refetch,
    hasMore: hasNextPage,
    canLoadMore,
    loadMore: fetchNextPage,
  }
}

export function usePerson(key: string | null) {
  const userId = useUserId()
  return useQuery({
    queryKey: [...queryKeys.people, userId, 'detail', key],
    queryFn: () => getPerson(key ?? ''),
    enabled: key !== null && userId !== null,
    staleTime: MINUTE,
    retry: false,
  })
}

export function usePersonEmailOptions(key: string, enabled: boolean) {
  const userId = useUserId()
  return useQuery({
    queryKey: [...queryKeys.people, userId, 'email-options', key],
    queryFn: () => getPersonEmailOptions(key),
    enabled: enabled && userId !== null,
    staleTime: MINUTE,
    retry: false,
  })
}

/** The invited people of a recording in the cloud. None when they cannot be read. */
export function useRecordingPeople(transcriptId: string | null): RecordingPerson[] {
  const userId = useUserId()
  const id = (transcriptId && copiesOf({ id: transcriptId }).inAccount) || ''
  const { data = [] } = useQuery({
    queryKey: [...queryKeys.people, userId, 'in-recording', id],
    queryFn: () => readRecordingPeople(id),
    enabled: id !== '' && userId !== null,
    staleTime: MINUTE,
    retry: false,
  })
  return data
}

export async function readRecordingPeople(transcriptId: string): Promise<RecordingPerson[]> {
  try {
    return await getRecordingPeople(transcriptId)
  } catch (error) {
    console.warn('[People] recording people unavailable:', error)
    return []
  }
}

export function useTidySuggestions() {
  const userId = useUserId()
  return useQuery({
    queryKey: [...queryKeys.people, userId, 'tidy'],
    queryFn: getTidySuggestions,
    enabled: userId !== null,
    staleTime: MINUTE,
    retry: false,
  })
}

/** People whose voices sound like one. */
export function useSameVoicePairs(enabled: boolean) {
  const userId = useUserId()
  return useQuery({
    queryKey: [...queryKeys.people, userId, 'same-voice'],
    queryFn: getSameVoicePairs,
    enabled: enabled && userId !== null,
    staleTime: MINUTE,
    retry: false,
  })
}

/** Wherever their voice is kept, people are recognised under the name that they have on People. */
async function renameVoices(isTheirs: (voice: DeviceOnlyVoice) => boolean, person: PersonRef): Promise<void> {
  const ids = (await readDeviceOnlyVoices()).filter(isTheirs).map(({ id }) => id)
  await assignDeviceOnlyVoices(ids, person)
  resyncLocalVoiceprint()
}

/** Each of the three is done once the lists on screen show it. */
export function usePeopleMerge() {
  const merge = useMutation({
    mutationFn: ({ from, into }: { from: string; into: string }) => mergePeople(from, into),
    async onSuccess({ person }, { from }) {
      await renameVoices(({ personKey }) => personKey === from, person)
      await refreshPeople()
    },
  })
  const undo = useMutation({
    mutationFn: removePersonAlias,
    async onSuccess(removed, key) {
      await renameVoices(({ formerKeys = [] }) => formerKeys.includes(key), removed)
      // The transcripts may have got a name back.
      await queryClient.invalidateQueries()
    },
  })
  const notSame = useMutation({
    mutationFn: ({ key, other, refuse }: { key: string; other: string; refuse: boolean }) =>
      setNotSamePerson(key, other, refuse),
    onSuccess: refreshPeople,
  })
  return { merge: merge.mutateAsync, undo: undo.mutateAsync, notSame: notSame.mutateAsync }
}

export function usePersonEmail() {
  return useMutation({
    mutationFn: ({ key, email, decision }: { key: string; email: string; decision: PersonEmailDecision }) =>
      setPersonEmail(key, email, decision),
    onSuccess: refreshPeopleAndShares,
  }).mutateAsync
}

export function usePeopleVisibility() {
  return useMutation({
    mutationFn: ({ keys, ...state }: { keys: string[] } & Pick<PersonSummary, 'hidden' | 'notPerson'>) =>
      setPeopleVisibility(keys, state),
    onSuccess: refreshPeopleAndShares,
  }).mutateAsync
}

export function useRenamePerson() {
  return useMutation({
    mutationFn: ({ key, ...rename }: { key: string } & PersonRename) => renamePerson(key, rename),
    onSuccess({ renamedSpeakers, personKey, name }, { key, alsoInTranscripts }) {
      void renameVoices((voice) => voice.personKey === key, { key: personKey, name })
      // The name stands in transcripts, lists and search results.
      if (alsoInTranscripts && renamedSpeakers > 0) void queryClient.invalidateQueries()
      else refreshPeopleAndShares()
    },
  }).mutateAsync
}

export function useCompanyActions() {
  const rename = useMutation({
    mutationFn: ({ key, name }: PersonCompany) => renameCompany(key, name),
    onSuccess: () => void refreshPeople(),
  })
  const setForPerson = useMutation({
    mutationFn: ({ key, company }: { key: string; company: CompanyChoice }) => setPersonCompany(key, company),
    onSuccess: () => void refreshPeople(),
  })
  return { rename: rename.mutateAsync, setForPerson: setForPerson.mutateAsync }
}

export function useTidyDismissal() {
  return useMutation({ mutationFn: setTidyDismissal, onSuccess: refreshPeople }).mutateAsync
}

/** Undefined when it cannot be read: the page then has no review. */
export function useCalendarMatches(): CalendarMatchRecording[] | undefined {
  const userId = useUserId()
  const { data } = useQuery({
    queryKey: [...CALENDAR_MATCHES_QUERY_KEY, userId],
    queryFn: getCalendarMatches,
    enabled: userId !== null,
    staleTime: MINUTE,
    retry: false,
  })
  return data?.recordings
}

/** Both are done once the review shows it. The guests of a meeting come to People and to the recording, or leave them. */
export function useCalendarMatchActions() {
  const refreshReview = () => queryClient.invalidateQueries({ queryKey: CALENDAR_MATCHES_QUERY_KEY })
  function onSuccess(): Promise<void> {
    refreshPeopleAndShares()
    for (const queryKey of [queryKeys.transcripts, queryKeys.transcriptDetails]) {
      // Read again when somebody next looks at it: People shows no guests of a recording.
      void queryClient.invalidateQueries({ queryKey, refetchType: 'none' })
    }
    return refreshReview()
  }
  // The meeting may have left the calendar since.
  const onError = () => void refreshReview()
  const decide = useMutation({ mutationFn: decideCalendarMatch, onSuccess, onError })
  const run = useMutation({ mutationFn: runCalendarMatch, onSuccess })
  return { decide: decide.mutateAsync, run: run.mutateAsync }
}

/** Deletes one sample of somebody's voice. */
export function useForgetVoice() {
  return useMutation({ mutationFn: (id: string) => deleteVoiceProfile(id), onSuccess: refreshPeopleAndVoices })
    .mutateAsync
}

/** Withdraws an open request. */
export function useCancelVoiceRequest() {
  const cancel = (id: string) => deleteVoiceProfile(id, 'cancelled')
  return useMutation({ mutationFn: cancel, onSuccess: refreshPeopleAndVoices }).mutateAsync
}

/** Nobody waits for it. */
export function refreshPeopleAndVoices(): void {
  void refreshPeople()
  void refreshVoices()
}

/** Resolves when what is on screen has been read again. */
function refreshPeople(): Promise<void> {
  return queryClient.invalidateQueries({ queryKey: queryKeys.people })
}

/** For what the share dialogs show too. Nobody waits for it. */
export function refreshPeopleAndShares(): void {
  void refreshPeople()
  void queryClient.invalidateQueries({ queryKey: SHARE_SUGGESTIONS_QUERY_KEY })
}

function useUserId(): string | null {
  return useAuthStore((state) => state.user?.id ?? null)
}
