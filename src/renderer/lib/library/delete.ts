import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { channelToOtherWindows } from '@renderer/lib/session/other-windows'
import type { Unsubscribe } from '@shared/events'
import { stagingIdOf } from '@shared/recordings/ids'
import type { Transcript } from './entries'
import { RECORDING_LISTS } from './refresh-everywhere'

const otherWindows = channelToOtherWindows<string[]>('quorvel-deleted-recordings')

export function followDeletions(): Unsubscribe {
  return otherWindows.listen(forgetHere)
}

/** Recordings were deleted, or moved to the trash. No window goes on showing them, and each reads its lists again. */
export function forgetRecordings(ids: string[]): void {
  forgetHere(ids)
  otherWindows.broadcast(ids)
}

function forgetHere(ids: string[]): void {
  const gone = new Set(ids.map(nameOfRecording))
  const hasGone = (shown: string) => gone.has(nameOfRecording(shown))
  queryClient.setQueryData<Transcript[]>(queryKeys.transcripts, (rows) => rows?.filter(({ id }) => !hasGone(id)))
  void queryClient.resetQueries({
    queryKey: queryKeys.transcriptDetails,
    predicate: ({ queryKey }) => hasGone(String(queryKey[1])),
  })
  // This also drops a read that began before the deletion, which would bring the row back.
  for (const queryKey of RECORDING_LISTS) void queryClient.invalidateQueries({ queryKey })
}

/** The id of the toast that offers to take a recording out of the trash, and has to go once that is no longer there. */
export function undoToastOf(id: string): string {
  return `trashed:${nameOfRecording(id)}`
}

/** One on this computer has two forms of its id. */
function nameOfRecording(id: string): string {
  return stagingIdOf(id) ?? id
}
