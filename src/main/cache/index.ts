import { runInBackground } from '../background'
import { getDatabase, isDatabaseUnavailable } from '../database/connection'
import { resetStuckSessions } from '../database/uploads/recording-sessions'
import { collapseDuplicateNonTerminalUploads, resetStuckUploads } from '../database/uploads/upload-queue'
import { serveMeeting } from '../meeting/serve'
import { serveSaveQueue } from '../meeting/serve-save-queue'
import { onUserChanged } from '../session'
import { serveUploadQueue } from '../sync/serve-upload-queue'
import { handCachesTo } from './ownership'
import { serveCache } from './serve-cache'
import { servePromptCache } from './serve-prompts'
import { serveSearch } from './serve-search'
import { serveBlueprints, serveCalendar } from './serve-snapshots'

/** Serves the namespaces that answer from tables, and keeps one account's caches from the next one. */
export function serveStoredData(): void {
  onUserChanged((userId) => {
    if (userId) handCachesTo(getDatabase(), userId)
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
