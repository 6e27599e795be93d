/** Blueprints and calendar events, as the signed-in user's pages last delivered them. */
import { blueprints } from '@bridge/namespaces/blueprints'
import { calendar } from '@bridge/namespaces/calendar'
import { getCachedBlueprints, replaceBlueprintCache } from '@main/database/cache/blueprint-cache'
import { cacheCalendarEvents, getCachedCalendarEvents } from '@main/database/cache/calendar-events'
import { getDatabase } from '@main/database/connection'
import { ownAnswerOr, requireUserId } from '@main/database/replies'
import { serve } from '@main/serve'
import { getCurrentUserId } from '@main/session'
import { handedOver } from './ownership'

export function serveBlueprints(): void {
  serve(blueprints, {
    getCached: () => ownAnswerOr([], blueprints.getCached, (db) => getCachedBlueprints(handedOver(db))),
    updateCache: (_, list) => {
      requireUserId()
      replaceBlueprintCache(handedOver(getDatabase()), list)
    },
  })
}

export function serveCalendar(): void {
  serve(calendar, {
    getEvents: (_, from, to) =>
      getCurrentUserId() ? getCachedCalendarEvents(handedOver(getDatabase()), from, to) : [],
    cacheEvents: (_, events) => ({
      cached: ownAnswerOr(0, calendar.cacheEvents, (db) => {
        cacheCalendarEvents(handedOver(db), events)
        return events.length
      }),
    }),
  })
}
