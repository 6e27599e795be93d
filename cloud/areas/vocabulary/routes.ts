import { userRouter } from '@cloud/areas/account/user-router'
import { readBody, text } from '@cloud/http/input'
import * as z from 'zod'
import { getVocabulary, setVocabulary, takeBackLearned } from './vocabulary'

const MOST_TERMS_SENT = 10_000

export const vocabularyRoutes = userRouter()
  .get('/preferences/vocabulary', (c) => c.json(getVocabulary(c.var.store, c.var.user.id)))

  .put('/preferences/vocabulary', async (c) => {
    const { terms } = await readBody(c, { terms: z.array(z.string()).max(MOST_TERMS_SENT) })
    return c.json(setVocabulary(c.var.store, c.var.user.id, terms))
  })

  .post('/preferences/vocabulary/learned', async (c) => {
    const { term } = await readBody(c, { term: text(200, 1), action: z.literal('undo') })
    takeBackLearned(c.var.store, c.var.user.id, term)
    return c.json(getVocabulary(c.var.store, c.var.user.id))
  })
