import { boolean, nullable, object, oneOf, optional, readBody, text } from '@cloud/http/input'
import { userRouter } from '@cloud/http/router'
import {
  APPEARANCE_MODES,
  DARK_LOOKS,
  LIGHT_LOOKS,
  READY_EMAIL_CONTENTS,
  SUMMARY_DETAILS,
  SUMMARY_STYLES,
} from '@shared/cloud/preferences'
import { changePreferences, getPreferences } from './preferences'

const appearance = object({ mode: oneOf(APPEARANCE_MODES), light: oneOf(LIGHT_LOOKS), dark: oneOf(DARK_LOOKS) })

export const preferenceRoutes = userRouter()
  .get('/ai/preferences', (c) => c.json(getPreferences(c.var.store, c.var.user.id, 'ai')))
  .patch('/ai/preferences', async (c) => {
    const changes = await readBody(c, {
      appearance: optional(appearance),
      providerId: optional(text(100, 1)),
      model: optional(text(200, 1)),
    })
    return c.json(changePreferences(c.var.store, c.var.user.id, 'ai', changes))
  })

  .get('/notifications/preferences', (c) => c.json(getPreferences(c.var.store, c.var.user.id, 'notifications')))
  .put('/notifications/preferences', async (c) => {
    const changes = await readBody(c, {
      summary_style: optional(oneOf(SUMMARY_STYLES)),
      summary_detail: optional(oneOf(SUMMARY_DETAILS)),
      summary_bold_keywords: optional(boolean),
      email_notifications_enabled: optional(boolean),
      email_notifications: optional(boolean),
      email_ready_content: optional(oneOf(READY_EMAIL_CONTENTS)),
    })
    return c.json(changePreferences(c.var.store, c.var.user.id, 'notifications', changes))
  })

  .get('/preferences/ui-language', (c) => c.json(getPreferences(c.var.store, c.var.user.id, 'uiLanguage')))
  .put('/preferences/ui-language', async (c) => {
    const changes = await readBody(c, { uiLanguage: nullable(text(35, 2)) })
    return c.json(changePreferences(c.var.store, c.var.user.id, 'uiLanguage', changes))
  })
