/*
 * Checks the bodies of the two correction requests and passes them on with the signed-in user and
 * the transcript id. The reply to a replacement carries the lines that a later undo sends back.
 */
import { userRouter } from '@cloud/areas/account/user-router'
import { storedWord } from '@cloud/areas/transcripts/stored-content'
import { readBody, text } from '@cloud/http/input'
import type { RestoreTextReply } from '@shared/cloud/corrections'
import * as z from 'zod'
import { replaceText, restoreText } from './replace-text'

/**
 * The pattern refuses a `find` made of blanks alone.
 */
const request = {
  find: text(1000, 1).regex(/\S/),
  replace: text(1000),
  addToDictionary: z.boolean(),
  occurrence: z.int().min(0).optional(),
  matches: z.int().min(0).optional(),
  summary: z.literal(true).optional(),
}

const replacedLine = z.object({
  index: z.int().min(0),
  text: z.string(),
  words: z.array(storedWord).optional(),
  replacedBy: z.string(),
})

export const correctionRoutes = userRouter()
  .post('/transcripts/:id/text/replace', async (c) =>
    c.json(replaceText(c.var.store, c.var.user.id, c.req.param('id'), await readBody(c, request))),
  )
  .post('/transcripts/:id/text/restore', async (c) => {
    // An undo repeats the original words, because they identify the recorded correction that has
    // to be forgotten.
    const { find, replace } = request
    const body = await readBody(c, { find, replace, lines: z.array(replacedLine), summary: z.array(replacedLine) })
    const restored = restoreText(c.var.store, c.var.user.id, c.req.param('id'), body)
    return c.json<RestoreTextReply>({ success: true, restored })
  })
