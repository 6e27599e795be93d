/*
 * Lets signed-in users read and change their own preferences, with one pair of routes for each
 * subject. A change is checked against the allowed values, merged into the stored choices and
 * answered with the full set, defaults included. The user always comes from the session context,
 * never from the request.
 */
import { userRouter } from '@cloud/areas/account/user-router'
import { readBody, text } from '@cloud/http/input'
import {
  APPEARANCE_MODES,
  DARK_LOOKS,
  LIGHT_LOOKS,
  READY_EMAIL_CONTENTS,
  SUMMARY_DETAILS,
} from '@shared/cloud/preferences'
import { SUMMARY_STYLES } from '@shared/summary/styles'
import * as z from 'zod'
import { changePreferences, getPreferences } from './preferences'

/**
 * All three parts are required, because a given `appearance` replaces the stored one whole and a
 * missing part would be lost.
 */
const appearance = z.object({ mode: z.enum(APPEARANCE_MODES), light: z.enum(LIGHT_LOOKS), dark: z.enum(DARK_LOOKS) })

export const preferenceRoutes = userRouter()
  .get('/ai/preferences', (c) => c.json(getPreferences(c.var.store, c.var.user.id, 'ai')))
  .patch('/ai/preferences', async (c) => {
    // A field left out keeps its earlier choice. Null is refused, as `optional` admits only
    // absence.
    const changes = await readBody(c, {
      appearance: appearance.optional(),
      providerId: text(100, 1).optional(),
      model: text(200, 1).optional(),
    })
    return c.json(changePreferences(c.var.store, c.var.user.id, 'ai', changes))
  })

  .get('/notifications/preferences', (c) => c.json(getPreferences(c.var.store, c.var.user.id, 'notifications')))
  .put('/notifications/preferences', async (c) => {
    // Despite the PUT this changes only the fields given: sending just `summary_style` leaves the
    // email choices alone.
    const changes = await readBody(c, {
      summary_style: z.enum(SUMMARY_STYLES).optional(),
      summary_detail: z.enum(SUMMARY_DETAILS).optional(),
      summary_bold_keywords: z.boolean().optional(),
      email_notifications_enabled: z.boolean().optional(),
      email_notifications: z.boolean().optional(),
      email_ready_content: z.enum(READY_EMAIL_CONTENTS).optional(),
    })
    return c.json(changePreferences(c.var.store, c.var.user.id, 'notifications', changes))
  })

  .get('/preferences/ui-language', (c) => c.json(getPreferences(c.var.store, c.var.user.id, 'uiLanguage')))
  .put('/preferences/ui-language', async (c) => {
    // The field must be present but may be null, which is also the default, so null takes an
    // earlier choice of language back.
    const changes = await readBody(c, { uiLanguage: text(35, 2).nullable() })
    return c.json(changePreferences(c.var.store, c.var.user.id, 'uiLanguage', changes))
  })
