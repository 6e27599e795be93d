import type { StagingId } from '../ids'
import { isLocalOnlyTranscriptId, localIdsOf, stagingIdOf } from './ids'

/**
 * A recording is one recording with up to two copies: what this computer has of it, and what is in the account. Its text
 * moves to the account; its files stay. Whoever does something with a recording asks this model which copy does it, never
 * the form of an id:
 *
 * - sound, film, screenshots, a summary and chapters: `here` if it is set, else the account
 * - title, words, names, notes, items, trash: the account, or `onlyHere` while that has no text
 * - speakers or transcript again, a trim, attaching a film: on this computer `onlyHere`; the account has ways of its own
 */
export interface RecordingCopies {
  /** The files on this computer. Every bridge call about them names this id. */
  here: StagingId | null
  /** The same, as long as nothing of its text is in the account. No request to the cloud may name it. */
  onlyHere: StagingId | null
  /** The transcript in the account. */
  inAccount: string | null
}

/** An open recording, or a row of the library. `clientStagingId` is what the main process found here of it. */
export interface KnownRecording {
  id: string
  clientStagingId?: StagingId | null
}

export function copiesOf(recording: KnownRecording): RecordingCopies {
  const { id, clientStagingId = null } = recording
  if (!isLocalOnlyTranscriptId(id)) return { here: clientStagingId, onlyHere: null, inAccount: id }
  const stagingId = stagingIdOf(id)
  return { here: stagingId, onlyHere: stagingId, inAccount: null }
}

/** Under each of these, work that began earlier may still name the recording. */
export function allIdsOf(recording: KnownRecording): string[] {
  const { here } = copiesOf(recording)
  return here ? [recording.id, here, ...localIdsOf(here)] : [recording.id]
}
