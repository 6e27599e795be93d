import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { delay } from '@shared/time/delay'
import { SECOND } from '@shared/time/durations'
import { isFinalRefusal } from '@shared/upload/retry'
import { getTranscriptionStatus } from './requests'

const POLL_MS = 5 * SECOND

/** Reads the library again now, and once the words are written: the cloud announces neither. Never rejects. */
export async function refreshLibraryWhenTranscribed(mediaId: string): Promise<void> {
  const userId = getCurrentUserId()
  refreshLibrary()
  do await delay(POLL_MS)
  while (getCurrentUserId() === userId && (await isBeingTranscribed(mediaId, userId)))
  refreshLibrary()
}

async function isBeingTranscribed(mediaId: string, userId: string | null): Promise<boolean> {
  try {
    const { status } = await getTranscriptionStatus(mediaId, { userId })
    return status === 'queued' || status === 'processing'
  } catch (error) {
    // Without a network it is asked again.
    return !isFinalRefusal(error)
  }
}

function refreshLibrary(): void {
  for (const queryKey of [queryKeys.transcripts, queryKeys.sessions, queryKeys.userStats]) {
    void queryClient.invalidateQueries({ queryKey })
  }
}
