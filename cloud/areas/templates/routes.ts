/*
 * Lets a signed-in person list, create, change and clone meeting templates. Built-in templates can
 * be listed and cloned, but a change to one finds nothing, as only stored rows are updated.
 */
import { userRouter } from '@cloud/areas/account/user-router'
import { readBody, text } from '@cloud/http/input'
import { notFound } from '@cloud/http/refusal'
import { getWords } from '@cloud/pages/words'
import { TEMPLATE_LIMITS as LIMITS, type TemplateReply, type TemplatesReply } from '@shared/cloud/templates'
import * as z from 'zod'
import { templateWords } from './built-in'
import { findTemplate, insertTemplate, listTemplates, updateTemplate } from './templates'

const COPY_SUFFIX = ' (copy)'

/**
 * Checks the body of both POST and PUT, so a change has to send the whole template and not just
 * what is new.
 */
const fields = {
  name: text(LIMITS.name, 1),
  emoji: text(LIMITS.name).nullable(),
  category: text(LIMITS.name, 1),
  meeting_context: text(LIMITS.text),
  sections_json: z.array(z.object({ heading: text(LIMITS.name), description: text(LIMITS.text) })).max(LIMITS.sections),
}

export const templateRoutes = userRouter()
  .get('/meeting-templates', (c) => {
    const { t } = getWords(c, templateWords)
    return c.json<TemplatesReply>({ templates: listTemplates(c.var.store, c.var.user.id, t) })
  })

  .post('/meeting-templates', async (c) =>
    c.json<TemplateReply>({ template: insertTemplate(c.var.store, c.var.user.id, await readBody(c, fields)) }),
  )

  .put('/meeting-templates/:id', async (c) => {
    // Undefined for a built-in template as well as for somebody else's, so both are answered as
    // not found.
    const template = updateTemplate(c.var.store, c.var.user.id, c.req.param('id'), await readBody(c, fields))
    if (!template) throw notFound('Template')
    return c.json<TemplateReply>({ template })
  })

  .post('/meeting-templates/:id/clone', (c) => {
    const original = findTemplate(c.var.store, c.var.user.id, c.req.param('id'), getWords(c, templateWords).t)
    if (!original) throw notFound('Template')
    // Leaves room for the 7 characters of the suffix, so the name of a copy stays within the limit
    // too.
    const name = original.name.slice(0, LIMITS.name - COPY_SUFFIX.length) + COPY_SUFFIX
    // The original's id, user_id and flags come along here, but insertTemplate picks out the
    // fields it stores and gives a new id.
    return c.json<TemplateReply>({ template: insertTemplate(c.var.store, c.var.user.id, { ...original, name }) })
  })
