import { serveSync } from '../sync/serve'
import { serveLocalRecordings } from './recordings/serve'
import { serveLocalTranscriptReads } from './transcripts/serve'

/** Starts everything that has to do with recordings made and kept on this computer. */
export function startOfflineArea(): void {
  serveLocalRecordings()
  serveLocalTranscriptReads()
  serveSync()
}
