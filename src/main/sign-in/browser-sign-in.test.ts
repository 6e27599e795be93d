/*
 * Runs sign-ins end to end: real HTTP requests to the loopback server, deep links and an in-app
 * window, all against a fake shell. `begin` opens an attempt and gives its redirect address, a
 * test sends fields back to it by one of the `ROADS`, and `outcomes` shows what reached the main
 * window's page. The open attempt and the signed-in user are module state that outlives a test, so
 * the shell, the window and the user are set anew before each one, and a new attempt ends the one
 * before it.
 */
import { execFile, execFileSync } from 'node:child_process'
import { createServer } from 'node:net'
import { promisify } from 'node:util'
import { handleDeepLink } from '@main/app/launches'
import { setCloudLocation } from '@main/cloud/addresses'
import { setCurrentUserId } from '@main/session'
import { setMainWindow } from '@main/window/main-window'
import type { FakeShell, FakeWindow } from '@shell/fake'
import { installFakeShell } from '@test/fixtures/shell'
import { beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { CALLBACK_PORT } from './callback-server'
import { startSignIn } from './serve'

const FIELDS = 'access_token=access&refresh_token=refresh'
const TOKENS = { accessToken: 'access', refreshToken: 'refresh' }

// With the fixed port taken, by us or by another application, every attempt here has to find one of its own.
beforeAll(() => {
  // Without a listener, the `error` event of a port already in use would be thrown. That case is
  // welcome here: the port is taken either way.
  const squatter = createServer().on('error', () => {})
  squatter.listen(CALLBACK_PORT, '127.0.0.1')
  // Vitest runs a function returned from `beforeAll` as the teardown.
  return () => void squatter.close()
})

let shell: FakeShell
let main: FakeWindow

beforeEach(() => {
  shell = installFakeShell()
  main = shell.openWindow()
  setMainWindow(main)
  // The table of addresses further down relies on this `webUrl`: a packaged app opens port 4000 of
  // localhost but not port 5000.
  setCloudLocation({ apiUrl: 'https://localhost:4001', webUrl: 'http://localhost:4000' })
  startSignIn()
  // A user left over from an earlier test would make `belongsToOpenAttempt` refuse every callback.
  setCurrentUserId(null)
})

const begin = async () => new URL((await main.page.call<{ url: string }>('auth:get-oauth-redirect-url')).url)
const outcomes = () => main.page.pushed('auth:oauth-callback').flat()
/**
 * The string body goes out as plain text, not as a form; `readForm` parses it without looking at
 * the content type.
 */
const post = (url: URL | string, body: string) => fetch(url, { method: 'POST', body, headers: { connection: 'close' } })

/**
 * Each road carries the state in the query. The fields travel in the body for the two posts and in
 * the fragment for the link.
 */
const ROADS = {
  'a form post': (redirect: URL, fields: string) => post(redirect, fields),
  'the token callback': ({ origin, search }: URL, fields: string) => post(`${origin}/auth/token${search}`, fields),
  'a link': ({ search }: URL, fields: string) => handleDeepLink(`quorvel://auth/callback${search}#${fields}`),
}

test.each(Object.entries(ROADS))(
  '%s signs in once, and only with the value of the open attempt',
  async (_name, send) => {
    const earlier = await begin()
    const redirect = await begin()
    // Delivery to the main window also shows it, so a window that stays hidden is a second sign
    // that nothing was delivered.
    main.hide()
    // No state, an empty one, one of the wrong length, and that of the ended attempt. The last has
    // the right length, 24 bytes as 32 characters, so it gets past the length check to the
    // comparison itself.
    for (const search of ['', '?state=', '?state=guess', earlier.search]) {
      await send(new URL(redirect.pathname + search, redirect), FIELDS)
    }
    expect([outcomes(), main.isVisible()]).toEqual([[], false])

    await send(redirect, FIELDS)
    // The first send ended the attempt, so this one finds none open and adds no second outcome.
    await send(redirect, FIELDS)
    expect([outcomes(), main.isVisible()]).toEqual([[TOKENS], true])
  },
)

test.each(Object.entries(ROADS))('%s changes nothing once somebody has signed in another way', async (_name, send) => {
  const redirect = await begin()
  await main.page.call('auth:set-current-user', 'mara')
  main.hide()
  for (const fields of ['error=denied', FIELDS]) await send(redirect, fields)
  expect([outcomes(), main.isVisible()]).toEqual([[], false])
  // The template leaves a space where `hidden` would stand, so this matches only when the stale
  // section is the visible one.
  expect(await (await post(redirect, FIELDS)).text()).toMatch(/<section id="stale" >/)
})

// `outcomeOf` prefers the description, but `answerFormPost` passes on just the short `error`,
// hence two results for the same fields. An access token without a refresh token counts as a
// failure with no text of its own.
test.each([
  { road: 'the token callback', fields: 'error=denied&error_description=You+said+no', error: 'You said no' },
  { road: 'a form post', fields: 'error=denied&error_description=You+said+no', error: 'denied' },
  { road: 'a link', fields: 'access_token=only', error: 'Unknown OAuth error' },
] as const)('$road with $fields reports "$error"', async ({ road, fields, error }) => {
  await ROADS[road](await begin(), fields)
  expect(outcomes()).toEqual([{ error }])
})

// Only root can act as another user.
test.runIf(process.getuid?.() === 0)('another user of this computer cannot answer an open attempt', async () => {
  // The request below carries the correct state, so what sets it apart is the user who owns the
  // connection.
  const redirect = await begin()
  const body = 'access_token=theirs&refresh_token=theirs'
  const head = `POST /auth/token${redirect.search} HTTP/1.1\r\nHost: localhost\r\nContent-Length: ${body.length}\r\n\r\n`
  const sendAnd = (next: string) => {
    const connect = `process.setuid(2002); const socket = require('node:net').connect(${redirect.port}, '127.0.0.1')`
    return ['-e', `${connect}; socket.write(${JSON.stringify(head + body)}, () => ${next})`]
  }
  // Awaited, not synchronous: the server runs in this process and could not reply while the event
  // loop was blocked.
  await promisify(execFile)(process.execPath, sendAnd("socket.once('data', () => process.exit())"))
  // This one has left before its request is read here, when the system no longer knows whose it was.
  execFileSync(process.execPath, sendAnd('process.exit()'))
  await post(redirect, FIELDS)
  expect(outcomes()).toEqual([TOKENS])
})

test('a huge body is cut off and ends nothing; after the sign-in the server closes', async () => {
  const redirect = await begin()
  // `readForm` throws past 65,536 bytes and the response is destroyed, so `fetch` rejects.
  // `handleOAuthTokens` is never reached, which leaves the attempt open for the next post.
  await expect(post(redirect, `${FIELDS}&${'x'.repeat(1_000_000)}`)).rejects.toThrow()
  expect(await (await post(redirect, FIELDS)).text()).toContain('You can close this tab and return to Quorvel.')
  expect(outcomes()).toEqual([TOKENS])
  await expect.poll(() => fetch(redirect).catch(() => 'closed')).toBe('closed')
})

test('on a busy computer too, the browser gets its last page before the server closes', async () => {
  // Just `setTimeout` is faked: the sockets and the `setImmediate` of the loop below must go on
  // running.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const reply = post(await begin(), FIELDS)
  // The outcome is delivered before the page is rendered, so the loop ends while the reply may
  // still be on its way.
  while (outcomes().length === 0) await new Promise(setImmediate)
  // Beyond the two seconds of `LAST_ANSWER_MS`, so `server.close()` runs now; it lets a request in
  // progress finish.
  vi.advanceTimersByTime(3000)
  expect(await (await reply).text()).toContain('You can close this tab and return to Quorvel.')
})

test.each([
  { url: 'https://accounts.example/authorize', isPackaged: true, success: true },
  { url: 'http://localhost:4000/auth/v1/authorize', isPackaged: true, success: true },
  { url: 'http://localhost:5000/', isPackaged: true, success: false },
  { url: 'http://localhost:5000/', isPackaged: false, success: true },
  { url: 'http://localhost.example/', isPackaged: false, success: false },
  { url: 'file:///bin/sh', isPackaged: false, success: false },
  { url: '--help', isPackaged: false, success: false },
])('opening $url, packaged $isPackaged: $success', async ({ url, isPackaged, success }) => {
  shell.app.isPackaged = isPackaged
  expect(await main.page.call('auth:open-oauth', url)).toMatchObject({ success })
  // A refusal must also hand nothing to the desktop, not merely report failure.
  expect(shell.outside.urls).toEqual(success ? [url] : [])
})

describe('the window of our own', () => {
  async function open() {
    const redirect = await begin()
    // Not awaited, since the reply comes when the window's sign-in ends. Returned inside an
    // object, because an async function would wait for a promise returned bare.
    const reply = main.page.call('auth:startInAppAuth', 'https://accounts.example/authorize')
    await expect.poll(() => shell.windows.created.at(-1)).not.toBe(main)
    return { redirect, reply, window: shell.windows.created.at(-1) as FakeWindow }
  }

  test('takes the tokens from the issued address, not from one that only mentions it', async () => {
    const { redirect, reply, window } = await open()
    // Holds the right state and origin, but as part of another host's address.
    expect(window.page.navigate(`https://evil.example/${redirect.search}&next=${redirect.origin}#${FIELDS}`)).toBe(true)
    expect(window.page.navigate(`${redirect}#${FIELDS}`)).toBe(false)
    expect(await reply).toEqual({ success: true, ...TOKENS })
    // The tokens went to the caller waiting for `reply`, so the main page is pushed nothing.
    expect([window.isDestroyed(), outcomes()]).toEqual([true, []])
  })

  test('goes with its attempt when a newer one begins, and leaves that one open', async () => {
    const { reply, window } = await open()
    const newer = await begin()
    expect(window.isDestroyed()).toBe(true)
    expect(await reply).toEqual({ success: false, cancelled: true })
    await post(newer, FIELDS)
    expect(outcomes()).toEqual([TOKENS])
  })

  test('closing it cancels the attempt', async () => {
    const { redirect, reply, window } = await open()
    window.close()
    expect(await reply).toEqual({ success: false, cancelled: true })
    // The server still answers for a short while after the attempt ends, here with the stale page.
    expect((await post(redirect, FIELDS)).status).toBe(403)
  })
})
