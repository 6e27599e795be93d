import { runInBackground } from '@main/background'
import { getDatabase, isDatabaseUnavailable } from '@main/database/connection'
import { cleanupOldSessions, resetStuckSessions } from '@main/database/uploads/recording-sessions'
import { collapseDuplicateNonTerminalUploads, resetStuckUploads } from '@main/database/uploads/upload-queue'
import { combineStops, type Stop } from '@main/lifecycle'
import { onUserChanged } from '@main/session'
import { setCacheOwner } from './ownership'
import { serveCache } from './serve-cache'
import { servePromptCache } from './serve-prompts'
import { serveSearch } from './serve-search'
import { serveBlueprints, serveCalendar } from './serve-snapshots'

/** Serves the namespaces that read from tables, and keeps one account's caches from the next one. */
export function startCache(): Stop {
  const stopFollowingUser = onUserChanged((userId) => {
    if (!userId) return
    setCacheOwner(getDatabase(), userId)
    cleanupOldSessions(getDatabase(), userId)
  })
  if (!isDatabaseUnavailable()) runInBackground('[Main] settling the uploads of the last run', settleInterruptedWork)
  serveCache()
  serveSearch()
  const stopRefreshingPrompts = servePromptCache()
  serveBlueprints()
  serveCalendar()
  return combineStops(stopFollowingUser, stopRefreshingPrompts)
}

/** Before any page reads these queues: nothing is recording or uploading in a process that has just started. */
function settleInterruptedWork(): void {
  const db = getDatabase()
  resetStuckSessions(db)
  resetStuckUploads(db)
  collapseDuplicateNonTerminalUploads(db)
}
