/** The save queue, which lets a save go on after a crash. A write that is refused throws. */
import type { SaveCompletion, SaveQueueRow } from '@bridge/namespaces/save-queue'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { findBackupIdBySessionId } from '@renderer/lib/recovery/backups/find'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import type { FinalizeResult } from '@shared/cloud/finalize'
import { AppError } from '@shared/errors'
import type { IpcSuccessResult } from '@shared/results'
import { recoveryKeyOf, type SavePipelineInput } from './input'
import { LOG_TAG, saveBreadcrumb, shortened } from './log'
import { contentOfInput } from './row-input'

/** A failed row with this count waits for the person. */
export const MAX_FINALIZE_ATTEMPTS = 3

/** Creates the meeting's row, or fills the one that its live upload or an earlier try has left. Returns the row. */
export async function openRow(input: SavePipelineInput): Promise<SaveQueueRow> {
  const id = input.meetingSessionId
  const backupId = await findBackupIdBySessionId(recoveryKeyOf(input), getCurrentUserId())
  const content = { ...contentOfInput(input), ...(backupId && { backup_id: backupId }) }
  const reply = await desktop.saveQueue.insert({ ...content, id, status: 'pending_upload', retry_count: 0 })
  const { inserted } = orThrow(reply, 'insertQueue')
  const row = await desktop.saveQueue.get(id)
  if (!row) throw new AppError('NOT_FOUND', `No save-queue row for ${id}`)
  if (inserted || savedIdsOf(row)) return row

  if (row.status === 'failed') {
    console.warn(`${LOG_TAG} Reopening failed save row`, id, row.error_message)
    const data = { previousError: shortened(row.error_message), retryCount: row.retry_count }
    saveBreadcrumb('upload: reopened a failed row for a new save', data)
  }
  const changes = { ...content, retry_count: 0, error_message: null }
  await updateRow(id, changes)
  return { ...row, ...changes }
}

export async function updateRow(id: string, changes: Partial<SaveQueueRow>): Promise<void> {
  orThrow(await desktop.saveQueue.update(id, changes), 'updateQueue')
}

export async function deleteRow(id: string): Promise<void> {
  orThrow(await desktop.saveQueue.delete(id), 'deleteQueue')
}

/** Never rejects. A row that was refused stays as it is, for recovery. */
export async function markCompleted(id: string, options?: SaveCompletion): Promise<boolean> {
  const reply = await desktop.saveQueue
    .markCompleted(id, options)
    .catch(logFailure(`${LOG_TAG} markCompleted IPC failed:`))
  if (reply && !reply.success) {
    console.error(`${LOG_TAG} markCompleted invariant violation for`, id, reply.code, reply.error, reply.details)
  }
  return reply?.success === true
}

/** Null until the recording is in the library. */
export function savedIdsOf({ transcript_id, media_id }: SaveQueueRow): FinalizeResult | null {
  return transcript_id && media_id ? { transcriptId: transcript_id, mediaId: media_id } : null
}

function orThrow<Data>(reply: IpcSuccessResult<Data>, step: string): Data {
  if (!reply.success) throw new AppError('WRITE_FAILED', `${step} failed: ${reply.error}`)
  return reply
}
