/*
 * Checks the edges of setting up and rejoining a stream: what the session request contains, which
 * error a failed creation gives, and when a replay may be accepted. The creation cases run the
 * real request code against a fake cloud, while the other two call plain functions and need no
 * setup.
 */
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { expect, test } from 'vitest'
import { buildStreamingSessionBody, createStreamingSession } from './requests'
import { framesBeforeReplay } from './resume'

test('the request for a session names only what was chosen', () => {
  const nothing = { language: '', attendeeKeyterms: [], highAccuracyDiarization: false, startMeta: { projectIds: [] } }
  expect(buildStreamingSessionBody(nothing)).toEqual({})
  const startMeta = { projectIds: ['c-1', 'c-1', ' ', 'c-2'], calendarEventId: 'ev-1' }
  expect(buildStreamingSessionBody({ language: 'en', translationTarget: 'fr', startMeta })).toEqual({
    language: 'en',
    projectIds: ['c-1', 'c-2'],
    calendarEventId: 'ev-1',
    translation: { target: 'fr', on: false },
  })
})

test.each([
  [
    json({ error: 'LANGUAGE_NOT_LIVE', message: 'Only English' }, 409),
    { code: 'LANGUAGE_NOT_LIVE', message: 'Only English' },
  ],
  [
    () => new Response('<html>', { status: 500, statusText: 'Internal Server Error' }),
    { message: 'Internal Server Error' },
  ],
  [json({}, 503), { message: 'Live transcription could not start. Try again.' }],
  [json({ sessionId: 's-1' }), { code: 'BAD_REPLY' }],
])('a session that is not created says why (%#)', async (answer, error) => {
  // The answer and the stored session must both be in place before the call, which sends its
  // request with auth.
  fakeCloud().answer('POST /streaming/session', answer)
  await storeSession()
  await expect(createStreamingSession({})).rejects.toMatchObject(error)
})

// With `lastSeq` 10 and `replayCount` 3, the replay starts at 10 - 3 + 1 = 8, right after frame 7.
// A count of 4 would start at 7, and `replayFromSeq` 9 would skip frame 8, so both give null.
test.each([
  [{ replayFromSeq: 8 }, 7],
  [{ replayFromSeq: 5, lastSeq: 10, replayCount: 3 }, 7],
  [{ replayFromSeq: 0 }, null],
  [{ replayFromSeq: 1.5 }, null],
  [{ replayFromSeq: 9 }, null],
  [{ replayFromSeq: 8, lastSeq: 10 }, null],
  [{ replayFromSeq: 8, lastSeq: 10, replayCount: -1 }, null],
  [{ replayFromSeq: 8, lastSeq: 10, replayCount: 4 }, null],
])('after 7 frames, the replay %j follows frame %s', (frame, kept) => {
  expect(framesBeforeReplay(frame, 7)).toBe(kept)
})
