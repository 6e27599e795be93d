import { userRouter } from '@cloud/areas/account/user-router'
import { readBody, text } from '@cloud/http/input'
import * as z from 'zod'
import { renameSpeakers } from './speakers'

const rename = z.object({ id: text(200, 1), displayName: text(1000) })

export const speakerRoutes = userRouter().patch('/transcripts/:id/speakers', async (c) => {
  const { speakers } = await readBody(c, { speakers: z.array(rename).min(1).max(200) })
  return c.json({ success: true, speakers: renameSpeakers(c.var.store, c.var.user.id, c.req.param('id'), speakers) })
})
