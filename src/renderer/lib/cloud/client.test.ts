import { cache } from '@bridge/namespaces/cache'
import { file } from '@bridge/namespaces/file'
import { exportTranscriptNative } from '@renderer/lib/export/export-to-file'
import { exportQuery } from '@renderer/lib/export/requests'
import { updateSession } from '@renderer/lib/library/session-requests'
import { updateUserPreferences } from '@renderer/lib/preferences/requests'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { captureBlockingSignOut } from '@renderer/lib/recording/blocking-activity'
import { postEvent } from '@renderer/lib/reports/events'
import { readStoredSession, withSessionLock } from '@renderer/lib/session/stored-session'
import { getTranscript, listTranscripts, reEnhanceMeetingNotes } from '@renderer/lib/transcript/requests'
import { getScreenshots } from '@renderer/lib/transcript/screenshot-requests'
import {
  type CloudAnswer,
  fakeCloud,
  json,
  REFRESH,
  sessionReply,
  storeSession,
  unreachable,
} from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { describe, expect, onTestFinished, test } from 'vitest'
import { fetchWithAuth, fetchWithAuthRaw, readJsonWithLimit } from './client'
import { LocalItemInCloudRequestError } from './may-leave'
import { apiPath, withQuery } from './path'

const THINGS = apiPath`/things`
const post = (body: object) => ({ method: 'POST', body: JSON.stringify(body) })
const text =
  (body: string, status: number): CloudAnswer =>
  () =>
    new Response(body, { status })

async function signedInCloud() {
  const cloud = fakeCloud()
  await storeSession()
  return cloud
}

describe('a request', () => {
  test('is not sent without a session', async () => {
    const cloud = fakeCloud()
    await expect(fetchWithAuth(THINGS)).rejects.toMatchObject({ status: 401, code: 'AUTH_REQUIRED' })
    expect(cloud.requestsOf()).toEqual([])
  })

  test.each([
    { options: {}, type: /^application\/json$/ },
    { options: { headers: { 'content-type': 'text/plain' } }, type: /^text\/plain$/ },
    { options: { method: 'POST', body: new FormData() }, type: /^multipart\/form-data; boundary/ },
  ])('names its user, its client and its language, with the content type $type', async ({ options, type }) => {
    const cloud = await signedInCloud()
    await fetchWithAuthRaw(THINGS, options)
    expect(Object.fromEntries(cloud.requestsOf()[0]?.headers ?? [])).toEqual({
      authorization: 'Bearer access-first',
      'x-quorvel-client': 'desktop-linux@1.2.3',
      'accept-language': 'en',
      'content-type': expect.stringMatching(type),
    })
  })

  test.each([
    {
      answer: json({ error: 'Not found', code: 'GONE' }, 404),
      error: { status: 404, code: 'GONE', message: 'Not found' },
    },
    { answer: json({ message: 'Broken' }, 500), error: { status: 500, message: 'Broken' } },
    { answer: text('<html>', 502), error: { status: 502 } },
    { answer: text('<html>', 200), error: { code: 'BAD_REPLY' } },
    { answer: unreachable, error: { status: 0, code: 'NETWORK_ERROR' } },
  ])('fails with $error', async ({ answer, error }) => {
    const cloud = await signedInCloud()
    cloud.answer('GET /things', answer)
    await expect(readJsonWithLimit(THINGS)).rejects.toMatchObject({ name: 'APIError', ...error })
  })

  test('is given up when its body never ends', async () => {
    const cloud = await signedInCloud()
    cloud.answer('GET /things', () => new Response(new ReadableStream()))
    await expect(readJsonWithLimit(THINGS, 100)).rejects.toMatchObject({ status: 0, code: 'TIMEOUT' })
    await expect.poll(() => cloud.requestsOf()[0]?.signal.aborted).toBe(true)
  })

  test.each([200, 401])('answered with %i after its user has left gives nothing to the next one', async (status) => {
    const cloud = await signedInCloud()
    cloud.answer('GET /things', async () => {
      await storeSession({ userId: 'tomas' })
      return Response.json({ secret: true }, { status })
    })
    await expect(fetchWithAuth(THINGS)).rejects.toMatchObject({ status: 401 })
    expect(cloud.requestsOf()).toHaveLength(1)
    expect((await readStoredSession())?.user.id).toBe('tomas')
  })

  test.each([
    { name: 'an address of another host', send: () => fetchWithAuth('@evil.example/api/') },
    { name: 'an id that climbs', send: () => getTranscript('..') },
    { name: 'an empty id', send: () => getTranscript('') },
    { name: 'a local id in the path', send: () => getTranscript('local-staging:1') },
    { name: 'a local id in the body', send: () => reEnhanceMeetingNotes('local:1') },
    { name: 'a local id in a hand-made path', send: () => fetchWithAuthRaw(`${THINGS}/local%3A1`) },
    { name: 'a local id in the query', send: () => fetchWithAuthRaw(`${THINGS}?projectId=local:1`) },
    { name: 'a local id deep in a raw body', send: () => fetchWithAuthRaw(THINGS, post({ of: [{ id: 'local:1' }] })) },
    { name: 'a local folder', send: () => updateSession('1', { project_id: 'local:2' }) },
    { name: 'the export of a local recording', send: () => exportTranscriptNative('local:1', 'Name', 'txt') },
  ])('never leaves with $name', async ({ send }) => {
    const cloud = await signedInCloud()
    await expect(send()).rejects.toThrow()
    expect(cloud.requestsOf()).toEqual([])
  })

  test('leaves although the library lists a recording kept here, whose cloud ids are empty', async () => {
    const cloud = await signedInCloud()
    queryClient.setQueryData(queryKeys.transcripts, [{ id: 'local:1', mediaId: '', sessionId: '', syncScope: 'local' }])
    onTestFinished(() => queryClient.clear())
    await fetchWithAuthRaw(THINGS, post({ name: 'Budget' }))
    expect(cloud.requestsOf()).toHaveLength(1)
  })

  test('may carry typed text that looks like a local id', async () => {
    const cloud = await signedInCloud()
    await fetchWithAuthRaw(withQuery(THINGS, { search: 'local:news' }), post({ name: 'local:news' }))
    expect(cloud.requestsOf()).toHaveLength(1)
  })
})

const PRIVATE = { id: 'a', mediaId: 'm', sessionId: 's', syncScope: 'private' }

describe.each([
  { from: 'the list', tell: () => queryClient.setQueryData(queryKeys.transcripts, [PRIVATE]) },
  {
    from: 'its detail',
    tell: () => queryClient.setQueryData(queryKeys.transcript('a'), { ...PRIVATE, syncScope: 'local' }),
  },
  {
    from: 'only the main process',
    tell: () =>
      fakeDesktop.handle(cache.namesPrivateRecording, (ids) => ids.some((id) => ['a', 'm', 's'].includes(id))),
  },
])('a recording that $from calls private', ({ tell }) => {
  async function cloudWithPrivateRecording() {
    const cloud = await signedInCloud()
    tell()
    onTestFinished(() => queryClient.clear())
    return cloud
  }

  test.each<[string, RequestInit]>([
    [THINGS, post({ transcriptId: 'a' })],
    [THINGS, post({ context: [{ mediaIds: ['other', 'm'] }] })],
    [`${THINGS}?sessionId=s`, post({ message: 'Secret' })],
    [apiPath`/transcripts/a/notes`, { ...post({ contentMarkdown: 'Secret' }), method: 'PUT' }],
    [apiPath`/media/m/retranscribe`, { method: 'POST' }],
    [apiPath`/transcripts/a/sync-scope/../notes`, { method: 'PATCH' }],
  ])('is refused in %s %j', async (endpoint, request) => {
    const cloud = await cloudWithPrivateRecording()
    await expect(fetchWithAuthRaw(endpoint, request)).rejects.toThrow(LocalItemInCloudRequestError)
    expect(cloud.requestsOf()).toEqual([])
  })

  test('can be read, deleted and given another level', async () => {
    const cloud = await cloudWithPrivateRecording()
    await fetchWithAuthRaw(apiPath`/transcripts/a`)
    await fetchWithAuthRaw(apiPath`/sessions/s`, { method: 'DELETE' })
    await fetchWithAuthRaw(apiPath`/transcripts/a/sync-scope`, { ...post({ resourceId: 'a' }), method: 'PATCH' })
    expect(cloud.requestsOf()).toHaveLength(3)
  })
})

describe('after a 401', () => {
  const refused = json({ error: 'Unauthorized' }, 401)
  const renewed = json(sessionReply('second'))

  test('many requests share one refresh and are sent once more', async () => {
    const cloud = await signedInCloud()
    cloud.answer(REFRESH, renewed)
    cloud.answer('GET /things', (request) =>
      request.headers.get('authorization') === 'Bearer access-second' ? Response.json({}) : refused(request),
    )
    await Promise.all([1, 2, 3].map(() => fetchWithAuth(THINGS)))
    expect(cloud.requestsOf(REFRESH)).toHaveLength(1)
  })

  test.each([
    { name: 'a refused refresh', refresh: json({ message: 'Invalid Refresh Token' }, 400), retry: refused, ends: true },
    { name: 'a refresh without a token', refresh: json({}), retry: refused, ends: true },
    { name: 'a second 401', refresh: renewed, retry: refused, ends: true },
    { name: 'a lost connection', refresh: unreachable, retry: refused, ends: false },
    { name: 'a failing sign-in service', refresh: json({}, 503), retry: refused, ends: false },
    { name: 'a rate limit', refresh: json({}, 429), retry: refused, ends: false },
    { name: "a proxy's page", refresh: text('<html>', 403), retry: refused, ends: false },
    { name: 'a retry that is lost', refresh: renewed, retry: unreachable, ends: false },
    { name: 'a retry that fails', refresh: renewed, retry: json({}, 500), ends: false },
  ])('$name ends the session: $ends', async ({ refresh, retry, ends }) => {
    const cloud = await signedInCloud()
    cloud.answer(REFRESH, refresh)
    cloud.answer('GET /things', refused, retry)

    await expect(fetchWithAuth(THINGS)).rejects.toThrow()
    // A sign-out that has begun is through once these two steps of its own are.
    await captureBlockingSignOut()
    const session = await withSessionLock(readStoredSession)

    expect(session === null).toBe(ends)
    expect(fakeDesktop.callsOf(cache.clearAllUserData)).toEqual(ends ? [['mara']] : [])
    expect(cloud.requestsOf(REFRESH)).toHaveLength(1)
  })
})

describe('the operations', () => {
  test('read the list of recordings to its last page', async () => {
    const cloud = await signedInCloud()
    const page = (id: string, nextCursor: string | null) => json({ transcripts: [{ id }], nextCursor })
    cloud.answer('GET /transcripts', page('a', 'next'), page('b', null))
    expect(await listTranscripts()).toEqual({ transcripts: [{ id: 'a' }, { id: 'b' }] })
    expect(cloud.requestsOf('GET /transcripts?cursor=next')).toHaveLength(1)
  })

  test.each([{}, { transcripts: [null] }, { transcripts: [], nextCursor: 'for ever' }])(
    'do not take %j for an empty library',
    async (body) => {
      const cloud = await signedInCloud()
      cloud.answer('GET /transcripts', json(body))
      await expect(listTranscripts()).rejects.toMatchObject({ code: 'BAD_REPLY' })
    },
  )

  test('count a change that the reply does not repeat as failed', async () => {
    const cloud = await signedInCloud()
    const appearance = { mode: 'dark', light: 'paper', dark: 'midnight' } as const
    const other = { ...appearance, dark: 'graphite' }
    cloud.answer('PATCH /ai/preferences', json({ appearance, model: 'more' }), json({ appearance: other }))
    await expect(updateUserPreferences({ appearance })).resolves.toMatchObject({ appearance })
    await expect(updateUserPreferences({ appearance })).rejects.toMatchObject({ code: 'NOT_CONFIRMED' })
  })

  test('find no screenshots for an unknown id', async () => {
    const cloud = await signedInCloud()
    cloud.answer('GET /screenshot', json({}, 404))
    expect(await getScreenshots('1')).toEqual({ success: true, screenshots: [] })
  })

  test('write an export, byte for byte, where the person chose', async () => {
    const cloud = await signedInCloud()
    const bytes = new Uint8Array([0, 255, 128])
    cloud.answer('GET /transcripts/1/export?format=pdf', () => new Response(bytes))
    fakeDesktop.handle(file.showSaveDialog, (request) => ({
      canceled: false,
      filePath: `/home/${request?.defaultPath}`,
    }))
    fakeDesktop.handle(file.write, () => ({ success: true as const }))

    expect(await exportTranscriptNative('1', 'Q3: a/b?', 'pdf')).toEqual({
      success: true,
      filePath: '/home/Q3- a-b-.pdf',
    })
    expect(fakeDesktop.callsOf(file.write)[0]?.[0].content).toEqual(bytes)
  })

  test('try an event twice after a 5xx, once after a 4xx, and never again after a 404', async () => {
    const cloud = await signedInCloud()
    const sentSoFar: number[] = []
    for (const status of [503, 400, 404, 200]) {
      cloud.answer('POST /events', json({}, status))
      await postEvent('opened')
      sentSoFar.push(cloud.requestsOf().length)
    }
    expect(sentSoFar).toEqual([2, 3, 4, 4])
  })
})

test('addresses encode their ids and leave out what says nothing', () => {
  expect(apiPath`/transcripts/${'../a?b#c'}/notes`).toBe('/api/v1/protected/transcripts/..%2Fa%3Fb%23c/notes')
  expect(withQuery('/p', { a: 'x y', b: 0, c: '', d: false, e: null, f: true })).toBe('/p?a=x+y&f=true')
  expect(withQuery('/p', { a: undefined })).toBe('/p')

  const query = new URLSearchParams(exportQuery({ timestamps: 'paragraph', title: ` ${'t'.repeat(300)}`, order: [] }))
  expect([query.has('timestamps'), query.has('order'), query.get('includeTranscript')]).toEqual([false, false, 'true'])
  expect(query.get('mediaFileName')).toHaveLength(200)
})
