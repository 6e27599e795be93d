/*
 * Runs followTranscription against a faked cloud and a faked clock, and checks when it asks, what
 * it resolves with and which toast it shows.
 */
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { fakeCloud, json, REFRESH, sessionReply, storeSession, unreachable } from '@test/pages/fake-cloud'
import { watchToasts } from '@test/pages/toasts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { followTranscription } from './follow-transcription'

/** The fake clock runs until all of them are answered. */
async function followAll(mediaIds: string[]): Promise<(string | null)[]> {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let outcomes: (string | null)[] | undefined
  // Not awaited: the polls wait on the fake clock, which moves only in the loop below.
  void Promise.all(mediaIds.map((id) => followTranscription(id, 'Talk'))).then((all) => {
    outcomes = all
  })
  while (!outcomes) await vi.advanceTimersByTimeAsync(100)
  return outcomes
}

test('many files under way do not ask for their state all at once', async () => {
  const cloud = fakeCloud()
  await storeSession()
  const times: number[] = []
  cloud.answer('GET /transcribe', () => {
    times.push(Date.now())
    return Response.json({ status: 'completed' })
  })
  await followAll(Array.from({ length: 10 }, (_, index) => `m${index}`))
  expect(times).toHaveLength(10)
  // Ten requests half a second apart span nine gaps, 4500 ms; without the gap they would all fall
  // together after the first wait.
  expect((times.at(-1) ?? 0) - (times[0] ?? 0)).toBeGreaterThanOrEqual(4000)
})

test.each([
  [FAILURE_SENTENCES.cloudStorageFull, FAILURE_SENTENCES.cloudStorageFull],
  ['ffmpeg: exit code 1', 'It is in the cloud, but could not be transcribed. Check that it plays and has sound.'],
])('a transcription that ended with "%s" says what the person can do', async (error_text, said) => {
  const cloud = fakeCloud()
  // The computer was asleep, and has no network yet.
  await storeSession({ secondsLeft: -1 })
  // The session has run out, so it must be renewed first. That fails once, which has to count as
  // "ask again" and not as the end.
  cloud.answer(REFRESH, unreachable, json(sessionReply('next')))
  const toasts = watchToasts()
  cloud.answer('GET /transcribe', json({ status: 'failed' }))
  // The first look at the media fails too, so the whole round is repeated; still, just one toast
  // may appear.
  cloud.answer('GET /media/m1', unreachable, json({ error_text }))
  expect(await followAll(['m1'])).toEqual([said])
  expect(toasts()).toEqual([`error: Talk was not transcribed. ${said}`])
})
