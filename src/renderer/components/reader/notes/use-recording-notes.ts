import { desktop } from '@renderer/lib/desktop'
import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import { getTranscriptNotes } from '@renderer/lib/transcript/requests'
import { useSubscription } from '@renderer/lib/use-subscription'
import { type SaveEvent, saveEvents } from '@renderer/meeting/save/events'
import { resendEnhancedNotes, saveEnhancedNotes } from '@renderer/meeting/save/notes-storage'
import { isLocalOnlyTranscriptId, localIdsOf } from '@shared/recordings/ids'
import { useQuery, useQueryClient } from '@tanstack/react-query'

export interface RecordingNotes {
  own: string
  /** With the markers of the AI text. */
  enhanced: string
}

/** The last edit of each recording's notes that is on its way. A page that opens meanwhile must not read the old text. */
const saving = new Map<string, Promise<unknown>>()

const onSaveEvent = (listener: (event: SaveEvent) => void) => saveEvents.on('save-event', listener)

export function useRecordingNotes({ id, local }: RecordingDetail) {
  const queries = useQueryClient()
  const queryKey = ['recording-notes', id]
  const query = useQuery({
    queryKey,
    queryFn: () => loadNotes(id),
    gcTime: 0,
    retry: false,
    networkMode: 'always',
    refetchOnWindowFocus: false,
    refetchOnReconnect: false,
  })

  function setEnhanced(enhanced: string) {
    queries.setQueryData<RecordingNotes>(queryKey, (notes) => notes && { ...notes, enhanced })
  }

  // After a failed store the event holds the only copy.
  useSubscription(onSaveEvent, async (event) => {
    const ids: string[] = local ? localIdsOf(local.stagingId) : [id]
    if (event.type !== 'enhance-complete' || !ids.includes(event.transcriptId)) return
    if (query.data) setEnhanced(event.enhancedMarkdown)
    else await query.refetch()
  })
  useSubscription(desktop.offline.hub.onAutoEnhanceComplete, ({ ok, clientStagingId }) => {
    if (ok && clientStagingId === local?.stagingId) void query.refetch()
  })
  // A recovered meeting gets its notes just after it is listed.
  useSubscription(desktop.offline.queue.onRecordingsChanged, () => {
    if (local && !query.data?.own && !query.data?.enhanced) void query.refetch()
  })

  /** Rejects when they were not saved. */
  async function saveEnhanced(markdown: string): Promise<void> {
    const save = saveEnhancedNotes(id, id, markdown)
    saving.set(
      id,
      save.catch(() => {}),
    )
    setEnhanced(markdown)
    await save
  }

  return {
    notes: query.data,
    hasFailed: query.isError,
    isLoading: query.isPending,
    reload: query.refetch,
    saveEnhanced,
  }
}

async function loadNotes(id: string): Promise<RecordingNotes> {
  await saving.get(id)
  if (isLocalOnlyTranscriptId(id)) {
    const row = await desktop.notes.load(id)
    return { own: row?.raw_content ?? '', enhanced: row?.enhanced_content ?? '' }
  }
  const unsent = await resendEnhancedNotes(id)
  const { notes } = await getTranscriptNotes(id)
  return { own: notes?.contentMarkdown ?? '', enhanced: unsent ?? notes?.enhancedContent ?? '' }
}
