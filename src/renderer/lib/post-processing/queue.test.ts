import { type PostProcessingJobView, postProcessing } from '@bridge/namespaces/post-processing'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { expect, test } from 'vitest'
import { enqueueBulk, estimateBulk } from './queue'
import { loadPostProcessing, usePostProcessingStore } from './store'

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

test('what ended before this start is not told again', async () => {
  await pushCurrentUserToMain('mara')
  const { startedAt } = fakeDesktop.launchValues
  const job = (queueItemId: string, completedAt: number | null) =>
    ({ queueItemId, completedAt, status: completedAt ? 'completed' : 'running' }) as PostProcessingJobView
  const jobs = [job('yesterday', startedAt - 1), job('today', startedAt + 1), job('now', null)]
  fakeDesktop.handle(postProcessing.getQueue, () => jobs)
  await loadPostProcessing('mara')
  expect(usePostProcessingStore.getState().items.map((item) => item.queueItemId)).toEqual(['today', 'now'])
})
