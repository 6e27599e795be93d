import { startTestCloud } from '@test/fixtures/cloud'
import { expect, test } from 'vitest'

test.each([
  ['PATCH /profiles/me', [], 'The body must be an object'],
  ['PATCH /profiles/me', { full_name: 7 }, 'full_name must be text of 0 to 200 characters'],
  ['POST /events', { name: '' }, 'name must be text of 1 to 100 characters'],
  ['POST /events', { name: 'a', properties: [] }, 'properties must be an object'],
  ['PUT /profiles/me/ai-consent', {}, 'status must be one of granted, denied'],
  ['PUT /notifications/preferences', { email_notifications: 1 }, 'email_notifications must be true or false'],
  ['GET /sessions?limit=0', undefined, 'limit must be a whole number from 1 to 999999'],
])('%s with %j is refused: %s', async (request, body, error) => {
  const cloud = await startTestCloud()
  const [method = '', path = ''] = request.split(' ')
  const reply = await cloud.call(await cloud.createAccount(), method, path, body)
  expect(reply).toEqual({ status: 400, body: { code: 'VALIDATION_ERROR', error } })
})
