/*
 * Links a job to the page of its recording, and tells whether a path already shows that recording.
 */
import type { LocalWorkJob } from '@bridge/namespaces/offline/local-work'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import { decodeSegment } from '@renderer/lib/navigation/paths'
import { asStagingId } from '@shared/ids'
import { localIdOf } from '@shared/recordings/ids'

export function localWorkRecordingHref(job: Pick<LocalWorkJob, 'recordingId'>): string | null {
  return job.recordingId ? recordingHref(job.recordingId) : null
}

/** A recording on this computer has several addresses; any of them counts. */
export function isOnRecordingPage(path: string, recordingId: string): boolean {
  // No match gives an empty array, so `segment` is undefined and the answer is false.
  const [, reader, segment] = /^\/(transcripts|transcript\/local)\/([^/]+)/.exec(path) ?? []
  if (!segment) return false
  const id = decodeSegment(segment)
  // Comparing the addresses instead of the ids lets different spellings of one id match. The
  // transcript/local form carries a staging id, which has to become a recording id first.
  return recordingHref(reader === 'transcripts' ? id : localIdOf(asStagingId(id))) === recordingHref(recordingId)
}
