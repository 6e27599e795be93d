/*
 * Tests sign-up, passwords, sessions and provider sign-in from the outside, against a service that
 * each test starts for itself. The helpers play the two sides of a person: `device` is the real
 * auth client, `submit` and `callbackOf` stand for the browser that posts forms and follows
 * redirects. E-mails are read back through `mailTo`, and time passes only in the sense that a test
 * moves the clock with `advanceClock`. Most proofs end in a sign-in, a refresh or a profile
 * request, because those show whether a password or token really works.
 */
import { once } from 'node:events'
import { readdirSync, readFileSync } from 'node:fs'
import { type IncomingMessage, request } from 'node:http'
import { join } from 'node:path'
import { deliverMail } from '@cloud/areas/mail/mail'
import { APP_EMAIL_REDIRECT, AUTH_PATH, SIGN_IN_PROVIDERS, SIGN_UP_PATH } from '@shared/cloud/sign-in'
import { DAY, HOUR, MINUTE } from '@shared/time/durations'
import { GoTrueClient, type Provider } from '@supabase/auth-js'
import { startTestCloud, type TestCloud } from '@test/fixtures/cloud'
import { describe, expect, test } from 'vitest'

/**
 * The port is arbitrary, since a loopback callback may have any. The query is there to prove that
 * it survives the way back.
 */
const CALLBACK = 'http://127.0.0.1:43117/auth/callback?state=one-time'
const MARA = { name: 'Mara Lindqvist', email: 'mara@example.com', password: 'correct horse battery' }

/** The client that the pages use, on a device of its own. */
function device(cloud: TestCloud) {
  // Nothing is stored and nothing is refreshed in the background, so two devices share no session
  // and a token changes only when a test asks for it.
  return new GoTrueClient({ url: cloud.url + AUTH_PATH, persistSession: false, autoRefreshToken: false })
}

function submit(url: string, fields: Record<string, string>) {
  // `manual` keeps the redirect itself as the reply, so that its status and `Location` can be
  // checked.
  return fetch(url, { method: 'POST', body: new URLSearchParams(fields), redirect: 'manual' })
}

function newestLink(cloud: TestCloud, email: string): string {
  // `mailTo` lists the newest e-mail first. The fallback text is no address, so a fetch of it
  // fails and names the cause.
  return cloud.mailTo(email)[0]?.link ?? 'no e-mail arrived'
}

async function refresh(cloud: TestCloud, refresh_token = '') {
  const { data, error } = await device(cloud).refreshSession({ refresh_token })
  // One of the two fields is usually undefined. `toEqual` ignores undefined fields, which is why
  // tests can compare with `{ token }` or `{ status }` alone.
  return { token: data.session?.refresh_token, status: error?.status }
}

async function profileStatus(cloud: TestCloud, accessToken: string): Promise<number> {
  const headers = { Authorization: `Bearer ${accessToken}` }
  // Any protected route would do: 200 means that the access token counts, 401 that it does not.
  return (await fetch(`${cloud.url}/api/v1/protected/profiles/me`, { headers })).status
}

async function providerUrl(cloud: TestCloud, provider: Provider, redirectTo = CALLBACK): Promise<string> {
  // `skipBrowserRedirect` makes the client return the address instead of trying to open it.
  const { data } = await device(cloud).signInWithOAuth({ provider, options: { redirectTo, skipBrowserRedirect: true } })
  return data.url ?? ''
}

/** Where a provider's page sends the browser, and with which fields. */
async function callbackOf(reply: Response) {
  const location = reply.headers.get('Location')
  // A redirect carries the fields in its fragment. Without one the reply is a page whose form
  // posts them on as hidden inputs, so they are read from the markup.
  if (location) {
    const [to, fragment] = location.split('#')
    return { by: 'fragment', to, fields: Object.fromEntries(new URLSearchParams(fragment)) }
  }
  const page = await reply.text()
  const inputs = page.matchAll(/type="hidden" name="(\w+)" value="([^"]*)"/g)
  const fields = Object.fromEntries([...inputs].map(([, name, value]) => [name, value]))
  return { by: 'form', to: page.match(/action="([^"]*)"/)?.[1], fields }
}

describe('creating an account', () => {
  test('ends at the callback of the application with a session, and at no other address', async () => {
    const cloud = await startTestCloud()
    const signUp = (redirect_to: string) =>
      submit(`${cloud.url}${SIGN_UP_PATH}&${new URLSearchParams({ redirect_to })}`, MARA)
    // The foreign address is ignored, so this account waits unconfirmed for its link. That is why
    // the next sign-up with the same address may replace it, while the third meets a confirmed
    // account and gets 422.
    expect((await signUp('https://elsewhere.example/auth/callback')).headers.get('Location')).toMatch(/^\/mailbox/)

    const { to, fields } = await callbackOf(await signUp(CALLBACK))
    // The empty mailbox shows that the confirmation e-mail of the first try was deleted along the
    // way.
    expect([to, await profileStatus(cloud, fields.access_token), cloud.mailTo(MARA.email)]).toEqual([CALLBACK, 200, []])
    expect((await device(cloud).signInWithPassword(MARA)).error).toBeNull()
    expect((await signUp(CALLBACK)).status).toBe(422)
  })

  test('leads to the mailbox, and the password works once the link there was opened', async () => {
    const cloud = await startTestCloud()
    // Spaces and capitals are typed on purpose: the later sign-ins spell the address differently
    // and must still reach the same account.
    const created = await submit(cloud.url + SIGN_UP_PATH, { ...MARA, email: ' Mara@Example.com ' })
    const mailbox = await (await fetch(cloud.url + created.headers.get('Location'))).text()

    // The password is right, so the refusal names the missing confirmation instead of invalid
    // credentials.
    const early = await device(cloud).signInWithPassword(MARA)
    expect(early.error).toMatchObject({ status: 400, code: 'email_not_confirmed', message: 'Email not confirmed' })

    await fetch(cloud.url + mailbox.match(/href="(\/confirm[^"]+)"/)?.[1])
    const { data } = await device(cloud).signInWithPassword({ ...MARA, email: 'MARA@example.com' })
    expect(data.user).toMatchObject({ email: MARA.email, user_metadata: { full_name: MARA.name } })
  })

  test('speaks the language of the browser, in the e-mail too', async () => {
    const cloud = await startTestCloud()
    const headers = { 'Accept-Language': 'de-AT,en;q=0.5' }
    const form = await (await fetch(cloud.url + SIGN_UP_PATH, { headers })).text()
    expect(form).toMatch(/<html lang="de".*<h1>Erstelle dein Konto</s)

    // Posted without the language header. The German subject below therefore follows the browser
    // that opens the mailbox, not the one that signed up.
    await submit(cloud.url + SIGN_UP_PATH, MARA)
    const mailbox = await (await fetch(`${cloud.url}/mailbox?to=${MARA.email}`, { headers })).text()
    expect(mailbox).toContain('Bestätige deine E-Mail')
  })

  // Each case spoils one field of a form that is otherwise good, so exactly one note may appear.
  // The taken address passes the checks of the form and is refused by `register`.
  test.each([
    { typed: { email: 'mara' }, field: 'email' },
    { typed: { email: 'taken@example.com' }, field: 'email' },
    { typed: { password: 'short' }, field: 'password' },
    { typed: { name: 'x'.repeat(201) }, field: 'name' },
  ])('marks $field and sends nothing for $typed', async ({ typed, field }) => {
    const cloud = await startTestCloud()
    await cloud.createAccount({ email: 'taken@example.com' })
    const form = { ...MARA, ...typed }
    const page = await (await submit(cloud.url + SIGN_UP_PATH, form)).text()

    expect([...page.matchAll(/id="(\w+)-note" class="note problem"/g)].map(([, name]) => name)).toEqual([field])
    expect(cloud.mailTo(form.email)).toEqual([])
  })

  test('a second try for an unconfirmed address replaces the first, link and password', async () => {
    const cloud = await startTestCloud()
    await submit(cloud.url + SIGN_UP_PATH, { ...MARA, password: 'the first password' })
    const firstLink = newestLink(cloud, MARA.email)
    // Goes through without a wait, because signing up does not ask for the cooldown that `/resend`
    // and `/recover` check.
    await submit(cloud.url + SIGN_UP_PATH, MARA)

    // The first link belonged to the account that the second try deleted. The newest one confirms
    // the account that has the second password.
    expect((await fetch(firstLink)).status).toBe(410)
    expect((await fetch(newestLink(cloud, MARA.email))).status).toBe(200)
    expect((await device(cloud).signInWithPassword(MARA)).error).toBeNull()
  })

  test('a link grows old after a day, and another is sent at most once a minute', async () => {
    const cloud = await startTestCloud()
    const resend = () =>
      device(cloud).resend({ type: 'signup', email: MARA.email, options: { emailRedirectTo: APP_EMAIL_REDIRECT } })
    await submit(cloud.url + SIGN_UP_PATH, MARA)
    // The e-mail from signing up counts as well, so the first resend already comes too soon.
    expect((await resend()).error).toMatchObject({ status: 429, code: 'over_email_send_rate_limit' })

    cloud.advanceClock(DAY)
    expect((await fetch(newestLink(cloud, MARA.email))).status).toBe(410)
    expect((await resend()).error).toBeNull()
    // The last e-mail now lies an hour ahead. Measured naively it would block resending for more
    // than an hour, but it must not count.
    cloud.advanceClock(-HOUR)
    expect((await resend()).error, 'the clock was set back').toBeNull()
    expect((await fetch(newestLink(cloud, MARA.email))).status).toBe(200)
  })

  test('what was typed is shown as text on every page', async () => {
    const cloud = await startTestCloud()
    // The quote and bracket would end an attribute and open a tag if a page put the text in
    // unescaped.
    const typed = { ...MARA, name: '"><script>', email: '"><script>@example.com' }
    const google = await providerUrl(cloud, 'google')
    // The added "g" keeps the two addresses apart, so that the provider's account does not take
    // the one for the sign-up below.
    await submit(google, { ...typed, email: `g${typed.email}` })
    await submit(cloud.url + SIGN_UP_PATH, typed)
    await device(cloud).resetPasswordForEmail(typed.email)

    const pages = [
      submit(cloud.url + SIGN_UP_PATH, { ...typed, password: '' }),
      fetch(`${cloud.url}/mailbox`),
      fetch(newestLink(cloud, typed.email)),
      fetch(google),
    ]
    for (const reply of await Promise.all(pages)) {
      const page = await reply.text()
      // Both checks are needed: the escaped text proves that the typed value is on the page at
      // all, the second that it did not become markup.
      expect(page).toContain('&lt;script&gt;')
      expect(page).not.toContain('<script>')
    }
  })
})

describe('passwords', () => {
  test('after five wrong ones, also sent together, an address gets one attempt a minute', async () => {
    const cloud = await startTestCloud()
    const [mara, jonas] = await cloud.createTwoAccounts()
    const statusOf = async (email: string, password: string) =>
      (await device(cloud).signInWithPassword({ email, password })).error?.status ?? 200

    // One to six spaces make six spellings of one address. They share one count after normalising:
    // the first five raise it from 1 to 5, and the sixth finds it no longer below five.
    const guesses = await Promise.all([1, 2, 3, 4, 5, 6].map((n) => statusOf(mara.email + ' '.repeat(n), 'a guess')))
    expect(guesses.sort()).toEqual([400, 400, 400, 400, 400, 429])
    // Even the right password has to wait now, while another address is not affected.
    expect([await statusOf(mara.email, mara.password), await statusOf(jonas.email, jonas.password)]).toEqual([429, 200])

    cloud.advanceClock(MINUTE)
    // A minute after the last counted attempt one more is let through. It moves the time forward,
    // so the next is refused again; refused attempts do not move it.
    expect([await statusOf(mara.email, 'a guess'), await statusOf(mara.email, 'a guess')]).toEqual([400, 429])
    cloud.advanceClock(MINUTE)
    expect([await statusOf(mara.email, mara.password), await statusOf(mara.email, 'a typo')]).toEqual([200, 400])

    // The typo above was the first after the count was cleared. Four more bring it to five, and
    // the one after that is refused.
    for (const status of [400, 400, 400, 400, 429]) expect(await statusOf(mara.email, 'a typo')).toBe(status)
    cloud.advanceClock(-HOUR)
    expect(await statusOf(mara.email, mara.password), 'the clock was set back').toBe(200)
  })

  test('a wrong one, an unknown address and an account without one are refused alike', async () => {
    const cloud = await startTestCloud()
    const unconfirmed = await cloud.createAccount({ isConfirmed: false })
    await submit(await providerUrl(cloud, 'google'), { email: 'google@example.com' })

    for (const email of [unconfirmed.email, 'nobody@example.com', 'google@example.com']) {
      // The unconfirmed account must not answer `email_not_confirmed` here, since the password is
      // wrong.
      const { error } = await device(cloud).signInWithPassword({ email, password: '' })
      expect(error).toMatchObject({ status: 400, code: 'invalid_credentials', message: 'Invalid login credentials' })
    }
  })

  test('changing it refuses one that is easily guessed, and signs out the other devices only', async () => {
    const cloud = await startTestCloud()
    const mara = await cloud.createAccount()
    const other = cloud.signIn(mara)
    const client = device(cloud)
    await client.signInWithPassword(mara)

    // One case for each rule: too short, on the list once it is in lower case, and "ab" five times
    // over.
    for (const password of ['short', 'Password123', 'ababababab']) {
      expect((await client.updateUser({ password })).error).toMatchObject({ code: 'weak_password' })
    }
    // Set with "é" as one character and used below as "e" with a combining accent. Both become the
    // same text under NFKC before the key is derived.
    expect((await client.updateUser({ password: 'caf\u00e9 au lait' })).error).toBeNull()
    expect((await client.getUser()).error).toBeNull()
    expect(await profileStatus(cloud, other.access_token)).toBe(401)
    expect((await device(cloud).signInWithPassword({ ...mara, password: 'cafe\u0301 au lait' })).error).toBeNull()
  })

  test('a reset link works once, and ends the old password and every session', async () => {
    const cloud = await startTestCloud()
    const mara = await cloud.createAccount()
    const before = cloud.signIn(mara)
    await device(cloud).resetPasswordForEmail(mara.email, { redirectTo: 'https://elsewhere.example/app/account' })
    const link = newestLink(cloud, mara.email)
    // The requested address is ignored: the link leads to the service's own page.
    expect(link).toContain(`${cloud.url}/app/account?`)

    // A refused password must not use the link up, or the posts that follow would both get 410.
    expect((await submit(link, { password: 'short' })).status).toBe(422)
    // Sent at the same moment, so that a link checked and used up in separate steps would let both
    // through.
    const together = await Promise.all([1, 2].map(() => submit(link, { password: 'a new sentence' })))
    expect(together.map(({ status }) => status).sort()).toEqual([303, 410])

    expect(await refresh(cloud, before.refresh_token)).toEqual({ status: 400 })
    expect((await device(cloud).signInWithPassword(mara)).error).not.toBeNull()
    expect((await device(cloud).signInWithPassword({ ...mara, password: 'a new sentence' })).error).toBeNull()
  })

  test('a change that a stolen session began before a reset does not undo the reset', async () => {
    const cloud = await startTestCloud()
    const mara = await cloud.createAccount()
    const body = JSON.stringify({ password: 'the sentence of a thief' })
    // `body.length` counts characters, which equals the bytes only because the text is plain
    // ASCII.
    const headers = { Authorization: `Bearer ${cloud.signIn(mara).access_token}`, 'Content-Length': body.length }
    const heldBack = request(`${cloud.url}${AUTH_PATH}/user`, { method: 'PUT', headers })
    // Sends the headers alone. The service can accept the token and then waits for a body that
    // comes only after the reset.
    heldBack.flushHeaders()
    // Makes sure that the request has arrived before the reset begins; otherwise it might be
    // refused at the door and prove nothing.
    await expect.poll(() => cloud.requestsTo('/user')).toHaveLength(1)

    await device(cloud).resetPasswordForEmail(mara.email)
    await submit(newestLink(cloud, mara.email), { password: 'a new sentence' })
    const [reply] = (await once(heldBack.end(body), 'response')) as [IncomingMessage]
    // `resume` discards the body of the reply, so that the connection is not left waiting for a
    // reader.
    expect(reply.resume().statusCode).toBe(401)
    expect((await device(cloud).signInWithPassword({ ...mara, password: 'a new sentence' })).error).toBeNull()
  })

  test('changing it ends a reset link that was still open, and deletes no other e-mail', async () => {
    const cloud = await startTestCloud()
    const mara = await cloud.createAccount()
    const message = { to: mara.email, text: '', linkLabel: '', linkPath: '/' }
    // These two are not about signing in, so a password change has to leave them alone.
    deliverMail(cloud.service.store, { ...message, kind: 'ready:1', subject: 'Ready' })
    deliverMail(cloud.service.store, { ...message, kind: 'voice:1', subject: 'Delete your voice' })
    const client = device(cloud)
    await client.resetPasswordForEmail(mara.email)
    const link = newestLink(cloud, mara.email)
    await client.signInWithPassword(mara)
    await client.updateUser({ password: 'a new sentence' })

    expect((await fetch(link)).status).toBe(410)
    // Only the reset e-mail is gone; the other two remain, newest first.
    expect(cloud.mailTo(mara.email)).toMatchObject([{ subject: 'Delete your voice' }, { subject: 'Ready' }])
    // Somebody else may still have the voice.
    await cloud.call(mara, 'DELETE', '/account')
    expect(cloud.mailTo(mara.email)).toMatchObject([{ subject: 'Delete your voice' }])
  })

  test('neither an old reset link nor a confirmation link sets one', async () => {
    const cloud = await startTestCloud()
    await submit(cloud.url + SIGN_UP_PATH, MARA)
    // Carries the key of a confirmation link to the page that sets passwords, where it must not be
    // accepted.
    const confirmation = newestLink(cloud, MARA.email).replace('/confirm', '/app/account')
    await device(cloud).resetPasswordForEmail(MARA.email)
    // Old enough to end the reset link but not the confirmation link, which lasts a day. That one
    // must fail for its kind, not its age.
    cloud.advanceClock(HOUR)

    for (const link of [confirmation, newestLink(cloud, MARA.email)]) {
      expect((await submit(link, { password: 'a new sentence' })).status).toBe(410)
    }
  })

  test('asking for a reset does not tell the caller whether the account exists; the mailbox does', async () => {
    const cloud = await startTestCloud()
    expect((await device(cloud).resetPasswordForEmail('nobody@example.com')).error).toBeNull()
    // The owner of the mailbox learns what the caller is not told.
    expect(cloud.mailTo('nobody@example.com')).toMatchObject([{ subject: 'No account has this address' }])
  })
})

describe('sessions', () => {
  test('a refresh token can be repeated until its successor is used, also across a restart', async () => {
    const cloud = await startTestCloud()
    const first = cloud.signIn(await cloud.createAccount()).refresh_token
    const { token: second } = await refresh(cloud, first)
    expect(second).not.toBe(first)

    await cloud.stop()
    await cloud.start()
    // A client that lost the reply may ask again and gets the very same successor, even from a
    // restarted service.
    expect(await refresh(cloud, first)).toEqual({ token: second })

    // Using the second token shows that it arrived, so the first ends here. The third must still
    // work after the late repeat of the first.
    const { token: third } = await refresh(cloud, second)
    expect(await refresh(cloud, first)).toEqual({ status: 400 })
    expect(await refresh(cloud, third)).toEqual({ token: expect.any(String) })
  })

  test('signing out ends this device at once and leaves the other', async () => {
    const cloud = await startTestCloud()
    const mara = await cloud.createAccount()
    const [laptop, desk] = [cloud.signIn(mara), cloud.signIn(mara)]
    const client = device(cloud)
    await client.setSession(laptop)

    expect((await client.signOut({ scope: 'local' })).error).toBeNull()
    // The token has most of its hour left; it is refused because its session is gone.
    expect(await profileStatus(cloud, laptop.access_token)).toBe(401)
    expect(await refresh(cloud, laptop.refresh_token)).toEqual({ status: 400 })
    expect(await profileStatus(cloud, desk.access_token)).toBe(200)
  })

  test('an access token counts only as it was signed, and for an hour', async () => {
    const cloud = await startTestCloud()
    const [mara, jonas] = await cloud.createTwoAccounts()
    const token = cloud.signIn(mara).access_token
    const [header, payload, signature] = token.split('.')
    // A header that claims no signature is needed. It is joined with a genuine payload and an
    // empty signature.
    const unsigned = Buffer.from('{"alg":"none"}').toString('base64url')
    const otherPayload = cloud.signIn(jonas).access_token.split('.')[1]

    // Nothing, an unreadable text, an unsigned token, and the payload of one user under the
    // signature of another.
    for (const forged of ['', 'é', `${unsigned}.${payload}.`, `${header}.${otherPayload}.${signature}`]) {
      expect(await profileStatus(cloud, forged)).toBe(401)
    }
    cloud.advanceClock(59 * MINUTE)
    expect(await profileStatus(cloud, token)).toBe(200)
    cloud.advanceClock(MINUTE)
    expect(await profileStatus(cloud, token)).toBe(401)
  })

  test('tokens that were expired on command are mended by a refresh', async () => {
    const cloud = await startTestCloud()
    const mara = await cloud.createAccount()
    const session = cloud.signIn(mara)
    cloud.expireAccessTokens(mara)

    // Shows that the command took effect; otherwise the refresh below would prove nothing.
    expect(await profileStatus(cloud, session.access_token)).toBe(401)
    const { data } = await device(cloud).refreshSession(session)
    expect(await profileStatus(cloud, data.session?.access_token ?? '')).toBe(200)
  })

  test('the data folder holds no password and no refresh token', async () => {
    const cloud = await startTestCloud()
    await submit(cloud.url + SIGN_UP_PATH, MARA)
    await fetch(newestLink(cloud, MARA.email))
    const first = (await device(cloud).signInWithPassword(MARA)).data.session?.refresh_token
    const { token: second } = await refresh(cloud, first)

    // Read as `latin1`, each byte becomes one character, so plain text can be found inside binary
    // files too.
    const stored = readdirSync(cloud.dataDir).map((file) => readFileSync(join(cloud.dataDir, file), 'latin1'))
    const secrets = [MARA.email, MARA.password, first, second]
    // The address is expected to be found, which shows that the search works. A missing token
    // becomes an empty text, which is contained in everything, so it fails the test instead of
    // passing unnoticed.
    expect(secrets.filter((secret) => stored.join().includes(secret ?? ''))).toEqual([MARA.email])
  })
})

describe('signing in through the browser', () => {
  test.each(SIGN_IN_PROVIDERS)('%s hands back a session with the query kept, the same user each time', async (name) => {
    const cloud = await startTestCloud()
    const url = await providerUrl(cloud, name)
    const userIds = new Set()
    // The second round types no name, and the name from the first must still be there.
    for (const typed of [MARA, { email: MARA.email }]) {
      const { by, to, fields } = await callbackOf(await submit(url, typed))
      // Apple's result comes as a posted form, the others' in the fragment; both must keep the
      // query of the callback.
      expect({ by, to }).toEqual({ by: name === 'apple' ? 'form' : 'fragment', to: CALLBACK })

      const { data } = await device(cloud).setSession(fields)
      expect(data.user).toMatchObject({ email: MARA.email, user_metadata: { full_name: MARA.name } })
      userIds.add(data.user?.id)
    }
    expect(userIds.size).toBe(1)
  })

  test('a deep link gets its result in the fragment from Apple too, and cancelling is a result', async () => {
    const cloud = await startTestCloud()
    const deepLink = `${APP_EMAIL_REDIRECT}?state=one-time`
    // With a loopback callback Apple would post a form, but a deep link can only be opened, so the
    // fields have to be part of the address.
    expect(await callbackOf(await submit(await providerUrl(cloud, 'apple', deepLink), { cancel: 'yes' }))).toEqual({
      by: 'fragment',
      to: deepLink,
      fields: { error: 'access_denied', error_description: expect.any(String) },
    })
  })

  test('typing an address opens no account that has a password or another provider', async () => {
    const cloud = await startTestCloud()
    const google = await providerUrl(cloud, 'google')
    await cloud.createAccount({ email: 'password@example.com' })
    await cloud.createAccount({ email: 'unconfirmed@example.com', isConfirmed: false })
    await submit(await providerUrl(cloud, 'azure'), { email: 'microsoft@example.com' })
    const client = device(cloud)
    // This account begins at the provider and gets a password afterwards. From then on, typing its
    // address there must no longer open it.
    await client.setSession((await callbackOf(await submit(google, { email: 'later@example.com' }))).fields)
    await client.updateUser({ password: 'a password at last' })

    // The space and capitals check that a different spelling does not get around the rule.
    for (const name of [' PASSWORD', 'unconfirmed', 'microsoft', 'later']) {
      expect((await submit(google, { email: `${name}@example.com` })).status, name).toBe(422)
    }
  })

  // Near misses of the two callbacks: a longer host, the loopback address as a user name or inside
  // a query, a path that resolves to `/steal`, a longer deep link, another scheme, and no full
  // address at all.
  test.each([
    'https://elsewhere.example/auth/callback',
    'http://127.0.0.1.elsewhere.example/auth/callback',
    'http://127.0.0.1@elsewhere.example/auth/callback',
    'http://elsewhere.example/?http://127.0.0.1/auth/callback',
    'http://127.0.0.1:43117/auth/callback/../../steal',
    'quorvel://auth/callback.elsewhere',
    'javascript:alert(1)//auth/callback',
    '/auth/callback',
    '',
  ])('no token goes to "%s"', async (redirect) => {
    const cloud = await startTestCloud()
    const reply = await submit(await providerUrl(cloud, 'google', redirect), MARA)
    // Refused outright: without a `Location` the browser is sent nowhere, not even with an error.
    expect([reply.status, reply.headers.get('Location')]).toEqual([400, null])
  })
})
