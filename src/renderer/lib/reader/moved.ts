/**
 * An open recording gets its cloud id as soon as its text is in the account. For the person it is the same page: what was
 * read stays until it is read again, and what began under the earlier id ends under the present one.
 */
import { desktop, logFailure } from '@renderer/lib/desktop'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { AppError } from '@shared/errors'
import type { StagingId } from '@shared/ids'
import type { IpcResult } from '@shared/results'
import type { OpenRecording } from './open-recording'

const present = new Map<string, string>()

onSignOutCleanup(() => present.clear())

/** For work that goes on while the recording is open, and then stores something of it. */
export function presentIdOf(id: string): string {
  return present.get(id) ?? id
}

/** The id that a recording of this computer has in the account. Null while its text is only here. */
export async function findInAccount(localId: string): Promise<string | null> {
  const found = await desktop.transcript.resolveTranscriptId(localId).catch(logFailure('[Reader] id in the account:'))
  return found?.transcriptId ?? null
}

/**
 * Saves a change where the recording's text is. That may have gone to the account since the page read it, as it was before:
 * then the change is made there too. Rejects with the code of a refusal.
 */
export async function saveChange<Saved>(
  { id, onlyHere }: Pick<OpenRecording, 'id' | 'onlyHere'>,
  saveHere: (stagingId: StagingId) => Promise<IpcResult<Saved, string>>,
  saveInAccount: (transcriptId: string) => Promise<Saved>,
): Promise<Saved> {
  if (!onlyHere) return saveInAccount(id)
  const reply = await saveHere(onlyHere)
  const transcriptId = await findInAccount(id)
  if (transcriptId) {
    const saved = await saveInAccount(transcriptId)
    // The page may have read it there already.
    void queryClient.invalidateQueries({ queryKey: queryKeys.transcript(transcriptId) })
    return saved
  }
  if (!reply.ok) throw new AppError(reply.code, reply.error)
  return reply
}

export function carryOver(from: string, to: string): void {
  present.set(from, to)
  for (const { queryKey, state } of queryClient.getQueryCache().findAll()) {
    // The detail has another shape there.
    if (queryKey[0] === queryKeys.transcriptDetails[0] || !queryKey.includes(from)) continue
    const key = queryKey.map((part) => (part === from ? to : part))
    // Old enough to be read again at once.
    if (state.data !== undefined && queryClient.getQueryData(key) === undefined)
      queryClient.setQueryData(key, state.data, { updatedAt: 1 })
  }
}
