import { apiPath } from '@renderer/lib/cloud/path'
import type { MessageKey } from '@renderer/lib/i18n'
import { readOrphanModeHint } from '@renderer/lib/recovery/orphans/route'
import { isInUse, sessionIdsOfSave } from '@renderer/lib/recovery/recoverable-shapes'
import { validateFinalizeResponse } from '@renderer/lib/upload/finalize-reply'
import { followTranscription } from '@renderer/lib/upload/follow-transcription'
import { postLive } from '@renderer/lib/upload/live-multipart'
import type { Recoverable } from '@renderer/meeting/recovery/recoverables'
import { SESSION_RUNNING } from '@shared/cloud/finalize'
import type { recoverWords } from './words'

type Problem = MessageKey<typeof recoverWords>

const PROBLEMS: Record<string, Problem> = {
  [SESSION_RUNNING]: 'recoverFromCloudRunning',
  EMPTY_RECORDING: 'recoverFromCloudEmpty',
  NOT_FOUND: 'recoverFromCloudUnknown',
  SESSION_DISCARDED: 'recoverFromCloudDiscarded',
}

/** Has the cloud save what it received of a recording. Rejects when it cannot be reached. */
export async function recoverFromCloud(
  sessionId: string,
  recordingName: string,
  rows: readonly Recoverable[],
): Promise<{ transcriptId: string } | { problem: Problem }> {
  if (rows.some((row) => idsOf(row).includes(sessionId))) return { problem: 'recoverFromCloudListed' }
  if (isInUse(sessionId)) return { problem: 'recoverFromCloudRunning' }
  // Not even its id leaves this computer.
  if ((await readOrphanModeHint(sessionId)) === 'local') return { problem: 'recoverFromCloudKeptHere' }
  const { ok, status, text, body } = await postLive(apiPath`/streaming/session/${sessionId}/recover`, { recordingName })
  const problem = PROBLEMS[String(body?.code)]
  if (problem) return { problem }
  if (!ok) throw Object.assign(new Error(text), { status })
  const { transcriptId, mediaId } = validateFinalizeResponse(body, status)
  void followTranscription(mediaId, recordingName)
  return { transcriptId }
}

function idsOf(row: Recoverable): string[] {
  return row.kind === 'sqlite-queue' ? sessionIdsOfSave(row.save) : [row.sessionId]
}
