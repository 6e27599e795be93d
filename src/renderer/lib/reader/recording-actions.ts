/** What can be done with an open recording as a whole. Each goes to where the recording is kept. */

import { sendJson } from '@renderer/lib/cloud/client'
import { confirmed } from '@renderer/lib/cloud/confirmed'
import { apiPath } from '@renderer/lib/cloud/path'
import { desktop } from '@renderer/lib/desktop'
import { restoreSession, trashSession } from '@renderer/lib/library/session-requests'
import { writeOptimistically } from '@renderer/lib/optimistic'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { renameMedia } from '@renderer/lib/transcript/media-requests'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { AppError } from '@shared/errors'
import type { IpcResult } from '@shared/results'
import type { OpenRecording } from './open-recording'

/** Returns the name as it was stored. */
export async function renameRecording({ id, onlyHere, detail }: OpenRecording, name: string): Promise<string> {
  const queryKey = queryKeys.transcript(id)
  const stored = await writeOptimistically({
    read: () => queryClient.getQueryData<TranscriptDetail>(queryKey)?.fileName,
    show: (fileName) =>
      queryClient.setQueryData(queryKey, (shown?: TranscriptDetail) => shown && { ...shown, fileName }),
    value: name,
    async save() {
      if (onlyHere) return okOrThrow(await desktop.offline.queue.renameLocalRow(onlyHere, name)).title
      return (await renameMedia(detail.mediaId, name)).name
    },
    reread: () => queryClient.invalidateQueries({ queryKey }),
  })
  for (const queryKey of [queryKeys.transcript(id), queryKeys.transcripts])
    void queryClient.invalidateQueries({ queryKey })
  return stored
}

/** Moves it to the trash, and returns how to bring it back. */
export async function trashRecording({ onlyHere, detail }: OpenRecording): Promise<() => Promise<void>> {
  const { trashLocalRow, restoreLocalRow } = desktop.offline.queue
  if (onlyHere) okOrThrow(await trashLocalRow(onlyHere))
  else await trashSession(detail.sessionId)
  refreshLists()
  return async () => {
    if (onlyHere) okOrThrow(await restoreLocalRow(onlyHere))
    else await restoreSession(detail.sessionId)
    refreshLists()
  }
}

/** Takes a recording of somebody else out of the person's own list. */
export async function removeSharedRecording(id: string): Promise<void> {
  confirmed(await sendJson('DELETE', apiPath`/transcripts/${id}/sharing/remove-me`), { success: true })
  refreshLists()
}

function refreshLists(): void {
  for (const queryKey of [queryKeys.transcripts, ['sessions'], ['stats'], ['local-trash']]) {
    void queryClient.invalidateQueries({ queryKey })
  }
}

function okOrThrow<Value>(reply: IpcResult<Value, string>) {
  if (!reply.ok) throw new AppError(reply.code, reply.error)
  return reply
}
