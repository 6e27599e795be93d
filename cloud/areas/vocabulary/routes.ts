import { userRouter } from '@cloud/areas/account/user-router'
import { readBody, text } from '@cloud/http/input'
import { notFound } from '@cloud/http/refusal'
import { isTermPackFamily } from '@shared/cloud/term-packs'
import * as z from 'zod'
import { getTermPack, getTermPacks, setPackWordHidden, setTermPack } from './term-packs'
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

  .get('/preferences/term-packs', (c) => c.json(getTermPacks(c.var.store, c.var.user.id)))

  .put('/preferences/term-packs/families/:family', async (c) => {
    const family = c.req.param('family')
    if (!isTermPackFamily(family)) throw notFound('Subject')
    const { enabled } = await readBody(c, { enabled: z.boolean() })
    setTermPack(c.var.store, c.var.user.id, family, enabled)
    return c.json(getTermPacks(c.var.store, c.var.user.id))
  })

  .get('/preferences/term-packs/:packId', (c) => c.json(getTermPack(c.var.store, c.var.user.id, c.req.param('packId'))))

  .put('/preferences/term-packs/:packId/hidden', async (c) => {
    const change = await readBody(c, { word: text(200, 1), hidden: z.boolean() })
    return c.json(setPackWordHidden(c.var.store, c.var.user.id, c.req.param('packId'), change))
  })
