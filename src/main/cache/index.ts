import { runInBackground } from '@main/background'
import { getDatabase, isDatabaseUnavailable } from '@main/database/connection'
import { resetStuckSessions } from '@main/database/uploads/recording-sessions'
import { collapseDuplicateNonTerminalUploads, resetStuckUploads } from '@main/database/uploads/upload-queue'
import { serveMeeting } from '@main/meeting/serve'
import { serveSaveQueue } from '@main/meeting/serve-save-queue'
import { onUserChanged } from '@main/session'
import { serveUploadQueue } from '@main/sync/serve-upload-queue'
import { setCacheOwner } from './ownership'
import { serveCache } from './serve-cache'
import { servePromptCache } from './serve-prompts'
import { serveSearch } from './serve-search'
import { serveBlueprints, serveCalendar } from './serve-snapshots'

/** Serves the namespaces that read from tables, and keeps one account's caches from the next one. */
export function serveStoredData(): void {
  onUserChanged((userId) => {
    if (userId) setCacheOwner(getDatabase(), userId)
  })
  if (!isDatabaseUnavailable()) runInBackground('[Main] settling the uploads of the last run', settleInterruptedWork)
  serveCache()
  serveSearch()
  servePromptCache()
  serveBlueprints()
  serveCalendar()
  serveMeeting()
  serveSaveQueue()
  serveUploadQueue()
}

/** Before any page reads these queues: nothing is recording or uploading in a process that has just started. */
function settleInterruptedWork(): void {
  const db = getDatabase()
  resetStuckSessions(db)
  resetStuckUploads(db)
  collapseDuplicateNonTerminalUploads(db)
}
