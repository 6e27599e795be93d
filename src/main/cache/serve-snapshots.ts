/** Blueprints and calendar events, as the signed-in user's pages last delivered them. */
import { blueprints } from '@bridge/namespaces/blueprints'
import { calendar } from '@bridge/namespaces/calendar'
import { getCachedBlueprints, replaceBlueprintCache } from '@main/database/cache/blueprint-cache'
import { cacheCalendarEvents, getCachedCalendarEvents } from '@main/database/cache/calendar-events'
import { getDatabase } from '@main/database/connection'
import { ownAnswerOr, requireUserId } from '@main/database/replies'
import { serve } from '@main/serve'
import { getCurrentUserId } from '@main/session'
import { withCurrentOwner } from './ownership'

export function serveBlueprints(): void {
  serve(blueprints, {
    getCached: () => ownAnswerOr([], blueprints.getCached, (db) => getCachedBlueprints(withCurrentOwner(db))),
    updateCache: (_, list) => {
      requireUserId()
      replaceBlueprintCache(withCurrentOwner(getDatabase()), list)
    },
  })
}

export function serveCalendar(): void {
  serve(calendar, {
    getEvents: (_, from, to) =>
      getCurrentUserId() ? getCachedCalendarEvents(withCurrentOwner(getDatabase()), from, to) : [],
    cacheEvents: (_, events) => ({
      cached: ownAnswerOr(0, calendar.cacheEvents, (db) => {
        cacheCalendarEvents(withCurrentOwner(db), events)
        return events.length
      }),
    }),
  })
}
