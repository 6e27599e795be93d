/**
 * A repair of the account's store can lose recordings whose files are still here. They are then listed on this computer
 * again, and those that were in the account's Trash come back in the Trash.
 */
import { existsSync } from 'node:fs'
import { requestCloud } from '@main/cloud/client'
import { assertPassGoesOn, type Sender } from '@main/cloud/cloud-pass'
import { listLocalAudioPaths, stagingIdFromLocalAudioPath } from '@main/database/local/audio-paths'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { readSyncState, writeSyncState } from '@main/database/sync/sync-state'
import { trashLocalRecording } from '@main/offline/editing/trash/trash'
import { getStagingPath } from '@main/offline/recordings/staging-file'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import { parseJson } from '@shared/json'
import * as z from 'zod'
import { restoreLocalCopyIfCloudGone } from './recordings/start'

const log = createLogger('LostRecordings')

/** The account's Trash as it was last seen: after a repair, nobody else knows what had been in it. */
const accountTrash = z.object({ repairedAt: z.string().nullable(), transcriptIds: z.array(z.string()) })

const sessionsReply = z.object({ sessions: z.array(z.object({ transcript_id: z.string().nullish() })) })

/** To be called once what the account has deleted for good is gone here too. What fails is done in the next round. */
export async function restoreLostRecordings(
  sender: Sender,
  recordings: LocalRecordings,
  repairedAt: string | null,
): Promise<void> {
  try {
    await compareWithAccount(sender, recordings, repairedAt)
  } catch (error) {
    await assertPassGoesOn(error, sender.signal)
    log.warn(`the recordings here were not compared with the account: ${errorMessage(error)}`)
  }
}

async function compareWithAccount(sender: Sender, recordings: LocalRecordings, repairedAt: string | null) {
  const { db, userId } = sender
  const key = `account_trash:${userId}` as const
  const before = accountTrash.safeParse(parseJson(readSyncState(db, key) ?? '')).data
  const isRepaired = repairedAt !== (before?.repairedAt ?? null)
  const listed = isRepaired ? await listTranscriptIds(sender, '/api/v1/protected/sessions') : []
  const transcriptIds = await listTranscriptIds(sender, '/api/v1/protected/sessions/trash')
  if (isRepaired) {
    const isDone = await restoreMissing(
      sender,
      recordings,
      new Set([...listed, ...transcriptIds]),
      before?.transcriptIds,
    )
    if (!isDone) return
  }
  writeSyncState(db, key, JSON.stringify({ repairedAt, transcriptIds } satisfies z.infer<typeof accountTrash>))
}

async function restoreMissing(
  { db, userId, signal }: Sender,
  recordings: LocalRecordings,
  present: Set<string>,
  trashed: string[] = [],
): Promise<boolean> {
  let isDone = true
  let count = 0
  for (const { server_transcript_id: transcriptId, local_audio_path: path } of listLocalAudioPaths(db, userId)) {
    const stagingId = stagingIdFromLocalAudioPath(path)
    if (present.has(transcriptId) || !stagingId || !existsSync(getStagingPath(stagingId, '.json'))) continue
    if (signal.aborted) return false
    const { outcome } = await restoreLocalCopyIfCloudGone(db, userId, transcriptId)
    if (outcome === 'unknown') isDone = false
    if (outcome !== 'restored') continue
    count++
    const row = trashed.includes(transcriptId) && getSyncRowByStagingId(db, userId, stagingId)
    if (row) await trashLocalRecording(recordings, db, row)
  }
  if (count > 0) log.info(`${count} recordings that the account has lost are listed here again`)
  return isDone
}

async function listTranscriptIds({ userId, signal }: Sender, path: `/api/${string}`): Promise<string[]> {
  const { sessions } = sessionsReply.parse(await requestCloud(path, { owner: userId, signal }))
  return sessions.flatMap(({ transcript_id: id }) => id ?? [])
}
