/** What the banner does through the normal save of a meeting. A recovery returns whether the library has it now. */
import type { SaveQueueRow } from '@bridge/namespaces/save-queue'
import { desktop } from '@renderer/lib/desktop'
import { discardRecoverableSiblings } from '@renderer/lib/recovery/discard-siblings'
import { readOrphanModeHint } from '@renderer/lib/recovery/orphans/route'
import { sessionIdsOfSave } from '@renderer/lib/recovery/recoverable-shapes'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { markEndAsUnheard, readBackedUpMeeting } from '@renderer/meeting/save/backed-up-meeting'
import { readWav } from '@renderer/meeting/save/find-audio'
import type { SavePipelineInput } from '@renderer/meeting/save/input'
import { inputOfRow } from '@renderer/meeting/save/resume'
import { markCompleted, updateRow } from '@renderer/meeting/save/rows'
import { meetingSaveService } from '@renderer/meeting/save/service'
import { type Milliseconds, toMilliseconds } from '@shared/time/durations'
import type { Recoverable } from './recoverables'

export async function retrySave(id: string): Promise<boolean> {
  // The listed row has only the beginning of the notes.
  const save = await desktop.saveQueue.get(id)
  if (!save) return false
  if (save.status === 'failed') await meetingSaveService.manualRetry(save.id)
  else await meetingSaveService.startPipeline(await inputOfRow(save))
  return Boolean((await desktop.saveQueue.get(save.id))?.media_id)
}

/** After a full disk the WAV lacks its end, and the whole recording is in this window only. Null when it is not. */
export async function retryFromMemory(sessionId: string): Promise<boolean | null> {
  const meetingId = meetingSaveService.findUnsavedMeeting(sessionId)
  if (!meetingId) return null
  await meetingSaveService.manualRetry(meetingId)
  return Boolean((await desktop.saveQueue.get(meetingId))?.media_id)
}

export async function discardSave(save: SaveQueueRow): Promise<void> {
  await meetingSaveService.abortSession(save.id)
  const sessionIds = sessionIdsOfSave(save)
  await discardRecoverableSiblings({ sessionIds, backupId: save.backup_id, currentUserId: getCurrentUserId() })
}

/** The row stays, for it ties the recording to its line times. So do the backups, which may be its only sound. */
export async function keepWithoutNotes({ id }: SaveQueueRow): Promise<void> {
  // A failed row cannot be completed.
  await updateRow(id, { status: 'enhancing' })
  if (!(await markCompleted(id))) throw new Error(`The save of ${id} was not completed`)
}

export async function saveSoundToCloud(row: Recoverable, title: string): Promise<boolean> {
  const input = await readInput(row, title)
  if (input.streamingSessionId) await markEndAsUnheard(input.streamingSessionId, input.transcriptTurns)
  await meetingSaveService.startPipeline(input)
  if (!(await desktop.saveQueue.get(input.meetingSessionId))?.audio_path) return false
  await discardRecoverableSiblings({ sessionIds: [row.sessionId], currentUserId: getCurrentUserId() })
  return true
}

async function readInput(row: Recoverable, title: string): Promise<SavePipelineInput> {
  const { kind, sessionId } = row
  const soundAlone: SavePipelineInput = {
    meetingSessionId: sessionId,
    title,
    notes: '',
    transcriptTurns: [],
    transcriptText: '',
    attendees: [],
    templateId: null,
    modelId: null,
    projectId: null,
    skipEnhance: true,
    streamingSessionId: null,
    endedAt: endOf(row),
  }
  const { meetingSessionId = sessionId, ...backedUp } = await readBackedUpMeeting(sessionId)
  const save = await desktop.saveQueue.get(meetingSessionId)
  // The person chose to save the words without it. They are a recording already, and this becomes another.
  if (save?.media_id && !save.audio_path) return soundAlone

  const meeting = {
    ...soundAlone,
    ...backedUp,
    meetingSessionId,
    title,
    notes: (await desktop.notes.load(meetingSessionId))?.raw_content ?? '',
  }
  // Only the cloud's own recordings have a browser backup. Of any other session it knows nothing.
  const isStreamed = kind === 'indexeddb' || (await readOrphanModeHint(sessionId)) === 'cloud'
  return isStreamed
    ? { ...meeting, streamingSessionId: sessionId }
    : { ...meeting, audioBlob: await readWav(sessionId) }
}

/** The browser's backup is made at Stop, and a WAV that was stopped is not changed afterwards. */
function endOf(row: Recoverable): Milliseconds {
  if (row.kind === 'disk-completed') return Date.parse(row.wav.modifiedAt)
  return row.createdAtMs + toMilliseconds(row.estimatedDurationSec ?? 0)
}
