/**
 * The account's Trash deletes for good what it has kept for a month. What this computer still has of such a recording then
 * goes too. Only the service's own list of them counts: a recording that is merely missing somewhere may still be wanted.
 */
import { setImmediate } from 'node:timers/promises'
import { requestCloud } from '@main/cloud/client'
import { assertPassGoesOn, assertReachable, CloudPass, type Sender } from '@main/cloud/cloud-pass'
import { deleteCachedTranscript } from '@main/database/cache/cached-transcripts'
import { eraseDeletedWords } from '@main/database/cache/transcript-search'
import { eraseDeletedRows } from '@main/database/erase'
import { readSyncState, writeSyncState } from '@main/database/sync/sync-state'
import type { Service } from '@main/lifecycle'
import { forgetCloudMeeting } from '@main/meeting/rows'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { createLogger } from '@node/log'
import type { EmptiedRecordings } from '@shared/cloud/sessions'
import { errorMessage } from '@shared/errors'
import { isNonEmptyText, isRecord } from '@shared/json'
import { HOUR } from '@shared/time/durations'
import { restoreLostRecordings } from './lost-recordings'

const log = createLogger('EmptiedTrash')

const INTERVAL_MS = 6 * HOUR

export function startEmptiedTrash({ recordings }: { recordings: LocalRecordings }): Service {
  const pass = new CloudPass('[EmptiedTrash] what the account has deleted', (sender) =>
    followAccount(sender, recordings),
  )
  return { afterStartUp: () => pass.startRounds(INTERVAL_MS), stop: () => pass.stop() }
}

export async function followAccount(sender: Sender, recordings: LocalRecordings): Promise<void> {
  const account = await forgetEmptied(sender)
  if (account) await restoreLostRecordings(sender, recordings, account.repairedAt)
}

/** Returns what the service says of the account, once all that it has deleted is gone here. */
async function forgetEmptied({ db, userId, signal }: Sender): Promise<{ repairedAt: string | null } | null> {
  await assertReachable()
  const key = `emptied_trash_read:${userId}` as const
  const after = encodeURIComponent(readSyncState(db, key) ?? '')
  const request = requestCloud(`/api/v1/protected/sessions/emptied?after=${after}`, { owner: userId, signal })
  const reply = await request.catch(async (error: unknown) => {
    await assertPassGoesOn(error, signal)
    // The next round is soon enough: an older service does not know the question at all.
    log.warn(`the list was not read: ${errorMessage(error)}`)
  })
  const ids = readTranscriptIds(reply)
  let failedCount = 0
  for (const id of ids) {
    // A new computer gets the list of years, and nothing waits for this.
    await setImmediate()
    if (signal.aborted) return null
    try {
      deleteCachedTranscript(db, userId, id)
      await forgetCloudMeeting(db, userId, id)
    } catch (error) {
      failedCount++
      log.warn(`${id} is not deleted here yet: ${errorMessage(error)}`)
    }
  }
  const last = ids.at(-1)
  if (!last) return readAccount(reply)
  // The cached text has left with an earlier reading of the list, but not yet the index of the search.
  await eraseDeletedWords(db, signal)
  eraseDeletedRows(db)
  // Else all of them are read again.
  if (failedCount > 0 || signal.aborted) return null
  writeSyncState(db, key, last)
  return readAccount(reply)
}

function readAccount(reply: unknown): { repairedAt: string | null } | null {
  if (!isRecord(reply) || !Array.isArray(reply.transcriptIds)) return null
  return { repairedAt: isNonEmptyText(reply.repairedAt) ? reply.repairedAt : null }
}

function readTranscriptIds(reply: unknown): EmptiedRecordings['transcriptIds'] {
  const ids = isRecord(reply) ? reply.transcriptIds : null
  return Array.isArray(ids) ? ids.filter((id) => typeof id === 'string' && id !== '') : []
}
