import { userRouter } from '@cloud/areas/account/user-router'
import { readBody, text } from '@cloud/http/input'
import * as z from 'zod'
import { replaceText } from './replace-text'

const request = {
  find: text(1000, 1).regex(/\S/),
  replace: text(1000),
  addToDictionary: z.boolean(),
  occurrence: z.int().min(0).optional(),
  summary: z.literal(true).optional(),
}

export const correctionRoutes = userRouter().post('/transcripts/:id/text/replace', async (c) =>
  c.json(replaceText(c.var.store, c.var.user.id, c.req.param('id'), await readBody(c, request))),
)
