/*
 * Checks the guard that refuses work on a discarded session and the flush that reports discards to
 * the cloud. The main process is faked by handlers over an in-memory list, and `post` is injected,
 * so a test decides each answer the cloud gives. Confirmed ids collect in an array that the fake
 * list consults, which is how a confirmed discard drops out of later listings.
 */
import { audio } from '@bridge/namespaces/audio'
import { liveDiscard } from '@bridge/namespaces/live-discard'
import type { OrphanWav } from '@bridge/namespaces/wav-backups'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { expect, test, vi } from 'vitest'
import { assertLiveSessionNotDiscarded, isSessionDiscardedResponse } from './discard-guard'
import { flushPendingLiveDiscards, performLiveSessionDiscard, UNDO_MARGIN_MS } from './live-discard'

/** The main process's list, from id to the time of the request. Returns the ids that get confirmed. */
function pendingDiscards(requestedAt: Record<string, number>): string[] {
  const confirmed: string[] = []
  fakeDesktop.handle(liveDiscard.isDiscarded, (id) => id in requestedAt)
  fakeDesktop.handle(liveDiscard.markConfirmed, (id) => void confirmed.push(id))
  // The bound is exclusive, so a discard requested exactly at `before` is not listed. Without a
  // bound, every unconfirmed id is.
  fakeDesktop.handle(liveDiscard.unconfirmed, (before = Infinity) =>
    Object.entries(requestedAt).flatMap(([id, at]) => (at < before && !confirmed.includes(id) ? id : [])),
  )
  return confirmed
}

test('a discarded session is refused, and so is every session while the list cannot be read', async () => {
  await assertLiveSessionNotDiscarded('gone', 'finalize')

  pendingDiscards({ gone: 1 })
  await assertLiveSessionNotDiscarded('other', 'finalize')
  await expect(assertLiveSessionNotDiscarded('gone', 'finalize')).rejects.toMatchObject({
    code: 'SESSION_DISCARDED',
    status: 410,
    message: 'Session gone was discarded on this computer; refusing finalize',
  })

  // `other` passed a moment ago, so the rejection comes from the unreadable list alone: the guard
  // refuses when it cannot know.
  fakeDesktop.handle(liveDiscard.isDiscarded, () => Promise.reject(new Error('EIO')))
  await expect(assertLiveSessionNotDiscarded('other', 'finalize')).rejects.toThrow('EIO')
})

// Status and code must both match, and a body that is not JSON yields false instead of throwing.
test.each([
  [410, '{"code":"SESSION_DISCARDED"}', true],
  [410, '{"code":"GONE"}', false],
  [409, '{"code":"SESSION_DISCARDED"}', false],
  [410, '<html>', false],
])('%i with %s is the refusal of a discarded session: %s', (status, body, expected) => {
  expect(isSessionDiscardedResponse(status, body)).toBe(expected)
})

test.each([
  { answers: [503, 200], outcome: 'confirmed' },
  { answers: [410], outcome: 'confirmed' },
  { answers: [404], outcome: 'kept' },
  { answers: ['offline', 'offline', 'offline'], outcome: 'kept' },
])('a discard answered $answers is $outcome', async ({ answers, outcome }) => {
  const confirmed = pendingDiscards({ gone: 1 })
  const left = [...answers]
  const post = vi.fn(async () => {
    const answer = left.shift()
    // Rejects as `fetch` does when there is no network. The three 'offline' answers use up the
    // first try and both retries.
    if (typeof answer !== 'number') throw new TypeError('Failed to fetch')
    return answer
  })

  // An empty `backoffMs` turns both delays into 0 and still leaves two retries.
  expect(await performLiveSessionDiscard('gone', { post, backoffMs: [] })).toBe(outcome)
  expect(post).toHaveBeenCalledTimes(answers.length)
  expect(confirmed).toEqual(outcome === 'confirmed' ? ['gone'] : [])
})

test('a flush posts what can no longer be undone, once, and deletes only what an earlier run left unmarked', async () => {
  const { startedAt } = fakeDesktop.launchValues
  // With a margin of 10 s, `now` is 30 s after the start, so whatever was requested before the 20
  // s mark is due. `due` at 1 ms qualifies, `undoable` at 29 s does not.
  const now = startedAt + 3 * UNDO_MARGIN_MS
  pendingDiscards({ earlier: startedAt - 1, marked: startedAt - 1, due: startedAt + 1, undoable: now - 1000 })
  fakeDesktop.handle(audio.scanOrphans, () => [{ sessionId: 'marked', isDiscardPending: true } as OrphanWav])
  const post = vi.fn(async (_sessionId: string) => 200)

  // The second call gets the promise of the first, so no id is posted twice.
  await Promise.all([flushPendingLiveDiscards({ now, post }), flushPendingLiveDiscards({ now, post })])

  expect(post.mock.calls.flat()).toEqual(['earlier', 'marked', 'due'])
  expect(fakeDesktop.callsOf(audio.discardBySession)).toEqual([['earlier']])
})
