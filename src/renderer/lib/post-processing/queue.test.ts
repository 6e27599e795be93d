import { postProcessing } from '@bridge/namespaces/post-processing'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { expect, test } from 'vitest'
import { enqueueBulk, estimateBulk } from './queue'

const JOBS = { transcriptIds: ['t1'], togglesJson: '{}', targetLanguage: null }

test('a refusal fails the queueing with its code, and merely leaves the estimate open', async () => {
  await expect(enqueueBulk(JOBS)).rejects.toThrow('Sign in')
  await pushCurrentUserToMain('mara')
  await expect(enqueueBulk(JOBS)).rejects.toThrow('not available')

  const refuse = () => ({ code: 'BAD_INPUT' as const, error: 'no toggles' })
  fakeDesktop.handle(postProcessing.enqueueBulk, refuse)
  fakeDesktop.handle(postProcessing.estimateBulk, refuse)
  await expect(enqueueBulk(JOBS)).rejects.toThrow('The changes were not queued (BAD_INPUT): no toggles')
  expect(await estimateBulk(JOBS)).toBeNull()

  fakeDesktop.handle(postProcessing.enqueueBulk, ({ userId }) => ({ jobIds: [`job of ${userId}`] }))
  expect(await enqueueBulk(JOBS)).toEqual(['job of mara'])
})
