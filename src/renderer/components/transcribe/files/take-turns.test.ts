import { fakeCloud, json, storeSession, unreachable } from '@test/pages/fake-cloud'
import { expect, onTestFinished, test, vi } from 'vitest'
import { takeTurn } from './take-turns'

test('files that wait are sent once an outage is over, except those that were cancelled', async () => {
  const cloud = fakeCloud()
  await storeSession()
  cloud.answer('GET /upload/capabilities', unreachable)
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const cancelled = new AbortController()
  const sent: string[] = []
  const ended: string[] = []
  const send = (name: string, { signal } = new AbortController()) =>
    takeTurn(signal, async () => void sent.push(name)).finally(() => ended.push(name))
  const outcomes = Promise.allSettled([send('a', cancelled), send('b'), send('c')])
  const until = async (isReached: () => boolean) => {
    while (!isReached()) await vi.advanceTimersByTimeAsync(1000)
  }
  await until(() => cloud.requestsOf('GET /upload/capabilities').length > 3)
  cancelled.abort()
  await until(() => ended.includes('a'))
  expect(sent).toEqual([])
  cloud.answer('GET /upload/capabilities', json({}))
  await until(() => ended.length === 3)
  expect(sent.sort()).toEqual(['b', 'c'])
  expect((await outcomes).map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled'])
})
