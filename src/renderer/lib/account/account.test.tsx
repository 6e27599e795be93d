/*
 * Drives the auth store, the session functions and the browser sign-in against a fake cloud and a
 * fake desktop bridge, while sessions go through the browser's own IndexedDB. A test queues the
 * service's answers, acts, then looks at the store, the stored session and the calls the main
 * process received. The store is one module-wide object that lives through all tests, so the hooks
 * bring it back to signed out and undo timers and spies. Effects that no returned promise covers
 * are awaited with `expect.poll`.
 */
import { auth } from '@bridge/namespaces/auth'
import { cache } from '@bridge/namespaces/cache'
import { type RecordingState, recording } from '@bridge/namespaces/recording'
import { OfflineAuthBanner } from '@renderer/components/session/OfflineAuthBanner'
import { queryClient } from '@renderer/lib/query-client'
import {
  flushSigninCallbackFailures,
  MAX_AGE_MS,
  recordSigninCallbackFailure,
} from '@renderer/lib/reports/signin-failures'
import { getAccessToken } from '@renderer/lib/session/access-token'
import { forceSignOut, useSignOutPostponed } from '@renderer/lib/session/force-sign-out'
import { refreshIfExpiringSoon } from '@renderer/lib/session/keep-alive'
import { confirmOnline } from '@renderer/lib/session/offline-grace'
import { refreshSession } from '@renderer/lib/session/refresh'
import { deleteValue, writeValue } from '@renderer/lib/session/session-database'
import { readStoredSession, saveSession } from '@renderer/lib/session/stored-session'
import { namespacedCacheKey, onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { fakeCloud, json, REFRESH, sessionReply, storeSession, unreachable } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { useAuthStore } from './auth-store'
import { OAUTH_TIMEOUT_MS } from './browser-sign-in'

const PASSWORD = 'POST /auth/v1/token?grant_type=password'
/**
 * Stands for a refusal of the refresh token itself. The tests hold it apart from a 500 or an
 * unreachable service, after which the session must stay.
 */
const refused = json({ message: 'Invalid Refresh Token' }, 400)
/**
 * A function, because `getState()` returns a snapshot: a stored result would go on showing the old
 * user after a sign-in.
 */
const store = () => useAuthStore.getState()

let cloud: ReturnType<typeof fakeCloud>

beforeEach(async () => {
  cloud = fakeCloud()
  // A value left by an earlier test would otherwise have a say in whether the next sign-in clears
  // user data.
  await deleteValue('data-owner')
  // Only the first call in this page starts anything. Later ones get the same settled promise, so
  // the poll below is what waits for the user of the previous test to disappear.
  await store().initialize()
  await expect.poll(() => store().user).toBeNull()
})

afterEach(() => {
  confirmOnline()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Uses one word for both the user and the token: `mara` gives the user id `mara` and the access
 * token `access-mara`.
 */
function signInAs(userId: string) {
  cloud.answer(PASSWORD, json(sessionReply(userId, userId)))
  return store().signIn(`${userId}@example.com`, 'secret')
}

/**
 * Sets what the main process answers when asked about recording, with this window as the owner.
 */
function records(state: RecordingState) {
  fakeDesktop.handle(recording.getState, () => ({ ...state, isOwner: true, interrupted: null }))
}

describe('the access token', () => {
  // `secondsLeft` counts from now to the expiry, so -1 is a token that has just run out. With 30
  // left the token still comes back although the service is unreachable. A 500 yields no token,
  // but it is no refusal, so the session remains.
  test.each([
    { name: 'a fresh one is used', secondsLeft: 600, answer: unreachable, token: 'access-first' },
    { name: 'an old one is renewed', secondsLeft: -1, answer: json(sessionReply('second')), token: 'access-second' },
    {
      name: 'its last seconds are used without the service',
      secondsLeft: 30,
      answer: unreachable,
      token: 'access-first',
    },
    { name: 'there is none while the service fails', secondsLeft: -1, answer: json({}, 500), token: null },
  ])('$name, and the session stays', async ({ secondsLeft, answer, token }) => {
    await storeSession({ secondsLeft })
    cloud.answer(REFRESH, answer)
    expect(await getAccessToken()).toBe(token)
    expect(await readStoredSession()).not.toBeNull()
  })

  test('a window that comes second takes what the first one stored', async () => {
    const seenByBoth = await storeSession()
    // Answers are used in order. If the second call asked the service it would meet the refusal,
    // so `access-second` can only come from what the first call stored.
    cloud.answer(REFRESH, json(sessionReply('second')), refused)
    await refreshSession(seenByBoth)
    expect(await refreshSession(seenByBoth)).toMatchObject({
      kind: 'renewed',
      session: { access_token: 'access-second' },
    })
  })

  // Only being offline and having grace left together save the session; each of the other rows
  // lacks one of the two.
  test.each([
    { onLine: false, mayUseGrace: true, stays: true },
    { onLine: false, mayUseGrace: false, stays: false },
    { onLine: true, mayUseGrace: true, stays: false },
  ])('a refusal with online $onLine and grace $mayUseGrace keeps the session: $stays', async (given) => {
    const state = { mayUseGrace: given.mayUseGrace, daysRemaining: 5, graceExpiresAt: 1, lastOnlineAt: 1, graceDays: 7 }
    fakeDesktop.handle(auth.getOfflineState, () => ({ success: true as const, state }))
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(given.onLine)
    cloud.answer(REFRESH, refused)
    render(<OfflineAuthBanner />)
    await storeSession({ secondsLeft: -1 })

    // No row yields a token, not even the one that keeps the session: grace keeps the person
    // signed in but does not revive an expired token.
    expect(await getAccessToken()).toBeNull()

    await expect.poll(async () => (await readStoredSession()) !== null).toBe(given.stays)
    // The 5 is `daysRemaining` from the state above, so the banner must appear exactly when the
    // session stays.
    await expect.poll(() => page.getByText('You stay signed in for 5 more days').query() !== null).toBe(given.stays)
  })

  test('the keep-alive renews shortly before the end and never signs out', async () => {
    expect(await refreshIfExpiringSoon()).toBe('no-session')
    const { expires_at } = await storeSession()
    // The refusal is first in line, so the `fresh` result below also shows that no request was
    // made; otherwise the next call would not get `failed`.
    cloud.answer(REFRESH, refused, json(sessionReply('second')))
    expect(await refreshIfExpiringSoon()).toBe('fresh')
    // `expires_at` is in seconds and the argument in milliseconds. It plays the current time, here
    // the very moment of expiry. The refusal leaves the session in place, which is why the next
    // call can still renew it.
    expect(await refreshIfExpiringSoon(expires_at * 1000)).toBe('failed')
    expect(await refreshIfExpiringSoon(expires_at * 1000)).toBe('refreshed')
  })

  // Three kinds of damage: no object at all, an object without the other fields, and a complete
  // one whose expiry is not a number.
  test.each(['text', { access_token: 'a' }, { ...sessionReply('x'), expires_at: 'soon' }])(
    'the damaged session %j counts as none',
    async (damaged) => {
      await writeValue('session', damaged)
      expect(await getAccessToken()).toBeNull()
    },
  )

  test('a renewed session that the disk does not take is not lost to this window', async () => {
    const first = await storeSession()
    cloud.answer(REFRESH, json(sessionReply('second')))
    // With every write failing, the disk still holds the first session, so `access-second` has to
    // come from memory.
    vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
      throw new DOMException('full', 'QuotaExceededError')
    })
    await refreshSession(first)
    expect(await getAccessToken()).toBe('access-second')
  })
})

describe('signing in and out', () => {
  test('the page shows a user only after the main process knows them', async () => {
    const shownWhenPushed: unknown[] = []
    // Notes which user the store shows at the moment the main process is told. A null in the first
    // entry proves the order: main process first, page second.
    fakeDesktop.handle(auth.setCurrentUser, () => void shownWhenPushed.push(store().user))
    await signInAs('mara')
    expect(shownWhenPushed[0]).toBeNull()
    expect(store()).toMatchObject({ user: { id: 'mara' }, isLoading: false })
    expect(fakeDesktop.callsOf(auth.setToken).at(-1)?.[0]?.token).toBe('access-mara')
    expect(namespacedCacheKey('layout', 'width')).toBe('layout:mara:width')
  })

  test('the profile of the last page load is there before the service responds', async () => {
    const profile = { id: 'mara', full_name: 'Mara Lind' }
    fakeDesktop.handle(cache.getUserProfile, () => ({ profile }))
    // A promise that never settles keeps the service silent, so the profile can only be the cached
    // copy.
    cloud.answer('GET /profiles/me', () => new Promise(() => {}))
    await storeSession({ userId: 'mara' })
    await expect.poll(() => store().userProfile).toEqual(profile)
  })

  test('signing out works without the service', async () => {
    await signInAs('mara')
    // The local session must go even if the service never hears of the sign-out, and the person
    // sees no error.
    cloud.answer('POST /auth/v1/logout', unreachable)
    await store().signOut()
    expect(store()).toMatchObject({ user: null, error: null, isLoading: false })
    expect(await readStoredSession()).toBeNull()
  })

  test('a sign-out that fails names the user to the main process again', async () => {
    await signInAs('mara')
    // Fails one delete only. The session therefore survives, and following it again sends `mara`
    // after the null that `signOut` pushed first.
    vi.spyOn(IDBObjectStore.prototype, 'delete').mockImplementationOnce(() => {
      throw new Error('disk')
    })
    await store().signOut()
    expect(store()).toMatchObject({ user: { id: 'mara' }, error: expect.any(String), isLoading: false })
    expect(fakeDesktop.callsOf(auth.setCurrentUser).slice(-2)).toEqual([[null], ['mara']])
  })

  // `cleaned` lists the arguments of each expected call. When mara returns, her data on disk is
  // kept; when tomas comes, one call clears the data of mara.
  test.each([
    { next: 'mara', cleaned: [] },
    { next: 'tomas', cleaned: [['mara']] },
  ])('a forced sign-out empties the page at once, and the disk when $next comes: $cleaned', async (given) => {
    await signInAs('mara')
    const reset = vi.fn()
    const stop = onSignOutCleanup(reset)
    queryClient.setQueryData(['transcripts'], ['secret'])

    await forceSignOut({ ...sessionReply('mara'), expires_at: 0 })
    await expect.poll(() => store().user).toBeNull()
    expect(queryClient.getQueryData(['transcripts'])).toBeUndefined()
    expect(reset).toHaveBeenCalled()
    // Unregisters the callback, which would otherwise run at the sign-outs of later tests too.
    stop()

    await signInAs(given.next)
    expect(fakeDesktop.callsOf(cache.clearAllUserData)).toEqual(given.cleaned)
  })

  // Two ways out of the wait: the recording stops and the refusal takes effect, or a renewed
  // session replaces the refused one and stays. The expiry 2e9 is in seconds and lies in 2033.
  test.each([
    { until: 'the recording ends', stays: false, end: async () => records({ kind: 'none' }) },
    { until: 'it is renewed', stays: true, end: () => saveSession({ ...sessionReply('second'), expires_at: 2e9 }) },
  ])('a refused session is kept for a recording until $until', async ({ stays, end }) => {
    records({ kind: 'meeting' })
    // Not awaited yet, because the promise stays open while the recording runs.
    const signingOut = forceSignOut(await storeSession(), { cleansUp: true })
    await expect.poll(useSignOutPostponed.getState).toBe(true)
    expect(fakeDesktop.callsOf(cache.clearAllUserData)).toEqual([])

    await end()
    await signingOut

    expect((await readStoredSession()) !== null).toBe(stays)
    expect(useSignOutPostponed.getState()).toBe(false)
  })
})

describe('signing in through the browser', () => {
  beforeEach(() => {
    // With `isLocalhost` true the attempt counts as a `loopback` callback.
    fakeDesktop.handle(auth.getOAuthRedirectUrl, () => ({
      url: 'http://127.0.0.1:1/',
      isLocalhost: true,
      build: 'installer' as const,
    }))
    fakeDesktop.handle(auth.openOAuth, () => ({ success: true as const }))
  })

  test('only the newest attempt times out', async () => {
    // Fakes just these two functions, so dates and other timers keep running normally.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    // The second call replaces the first before its browser has opened. The google attempt then
    // finds that it is no longer current and sets no timer, so only Apple is named.
    await Promise.all([store().signInWithSSO('google'), store().signInWithSSO('apple')])
    vi.advanceTimersByTime(OAUTH_TIMEOUT_MS)
    expect(store()).toMatchObject({ error: 'Apple did not answer.', oauthPending: null, isLoading: false })
  })

  test('a browser that does not open is a failure', async () => {
    // The refusal becomes a thrown error, which both rejects the call and reaches the store
    // through the `oauth-error` event.
    fakeDesktop.handle(auth.openOAuth, () => ({ success: false, error: 'No browser' }))
    await expect(store().signInWithSSO('google')).rejects.toThrow('No browser')
    expect(store()).toMatchObject({ error: expect.stringContaining('No browser'), oauthPending: null })
  })

  test('failed attempts are reported once the person is in, unless they are old', async () => {
    // Signing in flushes failures by itself, so it comes first and leaves the ones recorded below
    // to the explicit calls.
    await signInAs('mara')
    const now = Date.now()
    // One millisecond too old is dropped, 30 seconds ago reports 30, and a time 5 seconds ahead
    // reports 0 instead of -5.
    for (const at of [now - MAX_AGE_MS - 1, now - 30_000, now + 5_000]) {
      recordSigninCallbackFailure({ method: 'google', build: 'installer', reason: 'timeout', callback: 'loopback', at })
    }
    flushSigninCallbackFailures(now)
    // The second flush must add nothing; a repeat would show up as further numbers in the list.
    flushSigninCallbackFailures(now)

    const secondsReported = async () => {
      // A request body can be read once only, and the poll runs this repeatedly, hence the clone.
      const events = await Promise.all(cloud.requestsOf('POST /events').map((request) => request.clone().json()))
      return events.flatMap((event) => event.properties.seconds_before_signin ?? [])
    }
    await expect.poll(secondsReported).toEqual([30, 0])
  })
})
