import { desktop, logFailure } from '@renderer/lib/desktop'
import { statusOf } from '@renderer/lib/errors/friendly'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { channelToOtherWindows } from '@renderer/lib/session/other-windows'
import { deleteTranscript } from '@renderer/lib/transcript/requests'
import { forgetUnsentNotes } from '@renderer/lib/transcript/unsent-notes'
import { AppError } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import { copiesOf } from '@shared/recordings/copies'
import { stagingIdOf } from '@shared/recordings/ids'
import type { Transcript } from './entries'
import { RECORDING_LISTS } from './refresh-everywhere'
import { writeThrough } from './write-through'

const otherWindows = channelToOtherWindows<string[]>('quorvel-deleted-recordings')

export function followDeletions(): Unsubscribe {
  return otherWindows.listen(forgetHere)
}

/** Deletes a recording for good, here and in the account. */
export async function deleteTranscriptUniversal(id: string): Promise<void> {
  const { onlyHere } = copiesOf({ id })
  if (onlyHere) {
    const reply = await desktop.offline.queue.deleteLocalRow(onlyHere)
    if (!reply.ok) throw new AppError(reply.code, `Local delete failed (${reply.code}): ${reply.error}`)
    return
  }
  // Not found: another device was quicker.
  await deleteTranscript(id).catch((error) => (statusOf(error) === 404 ? undefined : Promise.reject(error)))
  forgetUnsentNotes(id)
  await writeThrough('a deletion', desktop.cache.deleteTranscript(id))
  await desktop.meeting.forgetCloudMeeting(id).catch(logFailure('[Library] the notes of a deleted meeting stay:'))
}

/** They were deleted, or moved to the trash. No window goes on showing them, and each reads its lists again. */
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
