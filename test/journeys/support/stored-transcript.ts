import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { QueueJobUpdateEvent } from '@bridge/namespaces/offline/hub'
import type { StagingTranscript } from '@shared/recordings/transcript'

/** What a job has left on the disk. Throws unless `ending` is that of a completed job. */
export function readStoredTranscript(userDataDir: string, ending: QueueJobUpdateEvent): StagingTranscript {
  if (ending.type !== 'completed') throw new Error(`The job stored nothing: ${JSON.stringify(ending)}`)
  return JSON.parse(readFileSync(join(userDataDir, 'offline-staging', `${ending.clientStagingId}.json`), 'utf8'))
}
