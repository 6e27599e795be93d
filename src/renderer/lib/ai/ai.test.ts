import { meeting } from '@bridge/namespaces/meeting'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { expect, test } from 'vitest'
import { cloudAiDecision } from './cloud-ai-gate'
import { buildModelList, mergeWithLocal, ON_DEVICE_ROW, visibleModelsFor } from './model-list'
import { parseRateLimitResponse } from './rate-limit'

const KEPT_HERE = { allowed: true, scope: 'kept-on-this-computer', keptOnThisComputer: true, settingOn: false }

test.each([
  ['a cloud meeting', { ...KEPT_HERE, scope: 'cloud', keptOnThisComputer: false }, true],
  ['a meeting kept here that opted in', { ...KEPT_HERE, optedIn: true }, true],
  ['a yes for a meeting kept here without a reason', KEPT_HERE, false],
  ['an unknown scope', { ...KEPT_HERE, settingOn: true, scope: 'local' }, false],
  ['a failure', new Error('gone'), false],
])('cloud AI for %s', async (_, answer, allowed) => {
  fakeDesktop.handle(meeting.cloudAiDecision, () =>
    answer instanceof Error ? Promise.reject(answer) : (answer as never),
  )
  expect(await cloudAiDecision({ meetingSessionId: 'm' }, 'ask')).toMatchObject({ allowed })
})

test.each([
  ['2.5', '{"code":"RATE_LIMIT"}', { retryAfter: 3, message: 'Too many requests. Please wait 3s and try again.' }],
  ['', 'not JSON', { retryAfter: 60, feature: 'unknown' }],
  ['30', '{"code":"RATE_LIMIT","retryAfter":10,"message":"Wait"}', { retryAfter: 10, message: 'Wait' }],
  ['30', '{"code":"OTHER"}', null],
])('a 429 with Retry-After "%s" and %s', async (header, body, expected) => {
  const reply = await parseRateLimitResponse(new Response(body, { status: 429, headers: { 'Retry-After': header } }))
  expect(reply).toEqual(expected && expect.objectContaining(expected))
})

test('this computer comes after Default, and only staff see the gateway', () => {
  const reply = {
    providers: [
      { id: 'other', availableModels: ['x'] },
      { providerId: 'quorvel', availableModels: ['a', 'b'] },
    ],
  }
  const models = mergeWithLocal(buildModelList(reply), [ON_DEVICE_ROW])
  const valuesFor = (role: string) => visibleModelsFor(models, role).map(({ value }) => value)
  expect(valuesFor('admin')).toEqual(['', 'local-qwen3-auto', 'qv-a', 'qv-b'])
  expect(valuesFor('user')).toEqual(['', 'local-qwen3-auto'])
})
