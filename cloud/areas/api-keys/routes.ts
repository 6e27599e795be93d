import { userRouter } from '@cloud/areas/account/user-router'
import { readBody, text } from '@cloud/http/input'
import { notFound, Refusal } from '@cloud/http/refusal'
import { API_KEY_NAME_MAX, type ApiKeysReply, type NewApiKeyReply } from '@shared/cloud/api-keys'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { fillMainString } from '@shared/main-strings'
import { createApiKey, listApiKeys, revokeApiKey } from './keys'

const MOST_KEYS = 50

export const apiKeyRoutes = userRouter()
  .get('/api-keys', (c) => c.json<ApiKeysReply>({ keys: listApiKeys(c.var.store, c.var.user.id) }))

  .post('/api-keys', async (c) => {
    const { name } = await readBody(c, { name: text(API_KEY_NAME_MAX, 1).regex(/\S/, 'must not be blank') })
    const { store, user } = c.var
    if (listApiKeys(store, user.id).length >= MOST_KEYS) {
      const sentence = fillMainString(FAILURE_SENTENCES.apiKeysFull, { count: MOST_KEYS })
      throw new Refusal(409, 'TOO_MANY_KEYS', sentence)
    }
    return c.json<NewApiKeyReply>(createApiKey(store, user.id, name.trim()))
  })

  .delete('/api-keys/:id', (c) => {
    if (!revokeApiKey(c.var.store, c.var.user.id, c.req.param('id'))) throw notFound('API key')
    return c.json({ success: true })
  })
