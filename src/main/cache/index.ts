import { blueprints } from '@bridge/namespaces/blueprints'
import { type CalendarEvent, calendar } from '@bridge/namespaces/calendar'
import { offlineFts } from '@bridge/namespaces/offline/fts'
import { blueprint } from '@bridge/schemas/blueprints'
import { event } from '@bridge/schemas/calendar'
import { runInBackground } from '@main/background'
import { getCachedBlueprints, replaceBlueprintCache } from '@main/database/cache/blueprint-cache'
import { cacheCalendarEvents, getCachedCalendarEvents } from '@main/database/cache/calendar-events'
import { searchTranscripts } from '@main/database/cache/transcript-search'
import { getDatabase, isDatabaseUnavailable } from '@main/database/connection'
import { forUser } from '@main/database/for-user'
import { cleanupOldSessions, resetStuckSessions } from '@main/database/uploads/recording-sessions'
import { collapseDuplicateNonTerminalUploads, resetStuckUploads } from '@main/database/uploads/upload-queue'
import { combineStops, type Stop } from '@main/lifecycle'
import { valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { getCurrentUserId, onUserChanged } from '@main/session'
import * as z from 'zod'
import { setCacheOwner, withCurrentOwner } from './ownership'
import { serveCache } from './serve-cache'
import { servePromptCache } from './serve-prompts'

const MAX_HITS = 200

const hitLimit = z
  .number()
  .positive()
  .transform((limit) => Math.min(Math.ceil(limit), MAX_HITS))
  .optional()
  .catch(undefined)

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

function serveSearch(): void {
  serve(offlineFts, {
    searchTranscripts: { args: [z.string(), hitLimit], run: valueOr([], forUser(searchTranscripts)) },
  })
}

function serveBlueprints(): void {
  serve(blueprints, {
    getCached: valueOr(
      [],
      forUser((db) => getCachedBlueprints(withCurrentOwner(db))),
    ),
    updateCache: {
      args: [z.array(blueprint)],
      run: forUser((db, _, list) => replaceBlueprintCache(withCurrentOwner(db), list)),
    },
  })
}

/** Of whoever is signed in: the events that start between the two times. */
export function getOwnCalendarEvents(from: number, to: number): CalendarEvent[] {
  return getCurrentUserId() ? getCachedCalendarEvents(withCurrentOwner(getDatabase()), from, to) : []
}

function serveCalendar(): void {
  serve(calendar, {
    getEvents: { args: [z.number(), z.number()], run: (_, from, to) => getOwnCalendarEvents(from, to) },
    cacheEvents: {
      args: [z.array(event), z.array(z.string()).optional()],
      run: valueOr(
        { cached: 0 },
        forUser((db, _, events, incomplete) => {
          cacheCalendarEvents(withCurrentOwner(db), events, { incomplete })
          return { cached: events.length }
        }),
      ),
    },
  })
}
