/** What a person changes of who spoke: the name of a label, or the speaker of some lines. */

import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import type { segmentSpeakerChange } from '@bridge/schemas/local-recordings'
import type { Emitter } from '@shared/events'
import type { StagingTranscript, TranscriptSegment } from '@shared/recordings/transcript'
import { type IpcFailure, refusal } from '@shared/results'
import { sameSpeakerName, speakerNameFor, withSpeakerName } from '@shared/speakers/names'
import { applySegmentSpeakerChangeToNestedWords } from '@shared/speakers/speaker-change'
import { toMilliseconds } from '@shared/time/durations'
import type * as z from 'zod'
import type { BusyRecordings } from './busy'
import { shownSpeakerNames } from './detail'
import type { LocalRecordingEvents } from './events'
import { changeStagingFile } from './staging-file'

export const LABEL_REQUIRED = refusal('INVALID_INPUT', 'clientStagingId, label and name are required')
export const LINES_REQUIRED = refusal('INVALID_INPUT', 'clientStagingId, the lines and a change are required')

const SPEAKERS_PENDING = refusal('SPEAKERS_PENDING', 'The speakers of this recording are still being added')
const LINES_CHANGED = refusal('LINES_CHANGED', 'The transcript changed; read it again')

export async function setSpeakerName(
  events: Emitter<LocalRecordingEvents>,
  row: OfflineSyncRow,
  label: string,
  typedName: string,
) {
  let previousName = ''
  const changed = await changeSpeakers<never>(row, (file) => {
    previousName = speakerNameFor(file.speakerNames, label) ?? ''
    return { ...file, speakerNames: withSpeakerName(file.speakerNames, label, typedName) }
  })
  if ('ok' in changed) return changed
  const { speakerNames = {} } = changed.file
  const name = speakerNameFor(speakerNames, label)
  if (name && !sameSpeakerName(name, previousName)) events.emit('speaker-named', row, label, name)
  return { speakerNames }
}

export async function setSegmentSpeaker(
  busy: BusyRecordings,
  row: OfflineSyncRow,
  request: z.infer<typeof segmentSpeakerChange>,
) {
  const { from, through, change, laterSameSpeaker, check } = request
  const changed = await changeSpeakers(row, (file) => {
    // New lines are on their way, and would take the place of these.
    if (busy.reasonFor(row.client_staging_id) === 'redo') return SPEAKERS_PENDING
    if (!readsAs(file.segments[from], check.first) || !readsAs(file.segments[through], check.last)) return LINES_CHANGED
    const { segments } = applySegmentSpeakerChangeToNestedWords(file.segments, from, through, change, {
      laterSameSpeaker,
    })
    return { ...file, segments }
  })
  return 'ok' in changed ? changed : undefined
}

/** Refuses while the speakers are still being worked out: that work would overwrite the change. */
async function changeSpeakers<Refusal extends IpcFailure<string>>(
  row: OfflineSyncRow,
  change: (file: StagingTranscript) => StagingTranscript | Refusal,
): Promise<{ file: StagingTranscript } | Refusal | typeof SPEAKERS_PENDING> {
  let refused: Refusal | typeof SPEAKERS_PENDING = SPEAKERS_PENDING
  const file = await changeStagingFile(row.staging_json_path, row.client_staging_id, (stored) => {
    if (stored.speakersPending && row.state === 'enriching') return null
    // A mark that nobody will clear any more would hide the person's names together with the guessed ones.
    const result = change({ ...stored, speakersPending: false, speakerNames: shownSpeakerNames(stored, false) })
    if ('segments' in result) return result
    refused = result
    return null
  })
  return file ? { file } : refused
}

/** To the millisecond, since pages count in those. */
function readsAs(segment: TranscriptSegment | undefined, { start, text }: { start: number; text: string }): boolean {
  return segment?.text.trim() === text.trim() && toMilliseconds(segment.start) === toMilliseconds(start)
}
