/** Blueprints and calendar events, as the signed-in user's pages last delivered them. */

import { blueprints } from '@bridge/namespaces/blueprints'
import { calendar } from '@bridge/namespaces/calendar'
import { blueprint } from '@bridge/schemas/blueprints'
import { event } from '@bridge/schemas/calendar'
import { getCachedBlueprints, replaceBlueprintCache } from '@main/database/cache/blueprint-cache'
import { cacheCalendarEvents, getCachedCalendarEvents } from '@main/database/cache/calendar-events'
import { getDatabase } from '@main/database/connection'
import { forUser } from '@main/database/for-user'
import { valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { getCurrentUserId } from '@main/session'
import * as z from 'zod'
import { withCurrentOwner } from './ownership'

/**
 * Reading has an empty list to fall back on. `updateCache` has no such wrapper, so an error in it
 * is not turned into a value here.
 */
export function serveBlueprints(): void {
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

/**
 * Both calls go through `withCurrentOwner` before they touch the events, as the blueprints do.
 */
export function serveCalendar(): void {
  serve(calendar, {
    getEvents: {
      args: [z.number(), z.number()],
      // Without `forUser`, the check for a signed-in user is made here, and has to come before the
      // database is opened. Being signed out gives an empty list; an error while reading is not
      // caught here.
      run: (_, from, to) =>
        getCurrentUserId() ? getCachedCalendarEvents(withCurrentOwner(getDatabase()), from, to) : [],
    },
    cacheEvents: {
      args: [z.array(event)],
      run: valueOr(
        { cached: 0 },
        forUser((db, _, events) => {
          cacheCalendarEvents(withCurrentOwner(db), events)
          // Counts the events received, so one that is sent twice counts twice. It is reached only
          // if storing did not throw; otherwise the reply is the fallback of 0.
          return { cached: events.length }
        }),
      ),
    },
  })
}
