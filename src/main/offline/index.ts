import { serveLocalRecordings } from '@main/offline/recordings/serve'
import { serveLocalTranscriptReads } from '@main/offline/transcripts/serve'
import { serveSync } from '@main/sync/serve'

/** Starts everything that has to do with recordings made and kept on this computer. */
export function startOfflineArea(): void {
  serveLocalRecordings()
  serveLocalTranscriptReads()
  serveSync()
}
