import type { ChatSessionsPage } from '@shared/cloud/ai-chat'
import type { InviteReply, LinkReply, ShareSuggestion, SharingState } from '@shared/cloud/sharing'
import type { TranscriptReply, TranscriptsPage } from '@shared/cloud/transcripts'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { expect, test } from 'vitest'

async function setUp() {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const [{ id = '', mediaId = '' } = {}] = seedTranscripts(cloud, mara, 1)
  const sharing = `/transcripts/${id}/sharing`
  const invite = async (...emails: string[]) =>
    (await cloud.call<InviteReply>(mara, 'POST', `${sharing}/invite`, { emails })).body
  const list = async (account: typeof mara) =>
    (await cloud.call<TranscriptsPage>(account, 'GET', '/transcripts')).body.transcripts
  return { cloud, mara, jonas, id, mediaId, sharing, invite, list }
}

test('whoever is invited reads the recording, changes nothing, and loses it again', async () => {
  const { cloud, mara, jonas, id, mediaId, sharing, invite, list } = await setUp()
  expect((await cloud.call(jonas, 'GET', `/transcripts/${id}`)).status).toBe(404)

  const { results, recipients, invalidEmails } = await invite(
    ` ${jonas.email.toUpperCase()} `,
    'new@example.com',
    'nobody',
  )
  expect(results).toEqual([
    { email: jonas.email, status: 'auto_accepted' },
    { email: 'new@example.com', status: 'invited' },
  ])
  expect(invalidEmails).toEqual(['nobody'])
  expect(recipients.map(({ status }) => status)).toEqual(['accepted', 'invited'])
  expect((await invite(jonas.email)).results).toEqual([{ email: jonas.email, status: 'already_invited' }])

  expect(await list(jonas)).toMatchObject([{ id, isShared: true, recipients: [], projects: [] }])
  expect(await list(mara)).toMatchObject([{ id, isShared: false, recipientCount: 2 }])
  expect((await cloud.call(jonas, 'GET', '/user/stats')).body).toMatchObject({ library: { all: 0, sharedWithMe: 1 } })
  const { body } = await cloud.call<TranscriptReply>(jonas, 'GET', `/transcripts/${id}`)
  expect(body.transcript).toMatchObject({ isOwner: false, isSharedRecipient: true })
  expect((await cloud.call(jonas, 'GET', `/media/${mediaId}`)).status).toBe(200)
  for (const [method, path, change] of [
    ['PATCH', `/media/${mediaId}`, { name: 'Mine' }],
    ['PATCH', `/transcripts/${id}/speakers`, { speakers: [{ id: 'a', displayName: 'Mallory' }] }],
    ['POST', `/transcripts/${id}/replace-text`, { find: 'a', replace: 'b' }],
    ['DELETE', `/transcripts/${id}`, undefined],
    ['GET', sharing, undefined],
    ['POST', `${sharing}/invite`, { emails: ['friend@example.com'] }],
  ] as const) {
    expect((await cloud.call(jonas, method, path, change)).status, `${method} ${path}`).toBe(404)
  }

  expect((await cloud.call(jonas, 'DELETE', `${sharing}/remove-me`)).status).toBe(200)
  expect(await list(jonas)).toEqual([])
  await invite(jonas.email)
  const [{ id: ownId = '', name: ownName = '' } = {}] = seedTranscripts(cloud, jonas, [{ name: 'Zoo' }])
  const chatSources = async () =>
    (await cloud.call<ChatSessionsPage>(jonas, 'GET', '/ai-chat/sessions')).body.sessions[0]?.sources
  await cloud.call(jonas, 'POST', '/ai-chat/sessions', { transcriptIds: [ownId, id], modelProfile: 'fast' })
  const own = { sourceId: ownId, sourceTitle: ownName }
  expect(await chatSources()).toEqual([{ sourceId: id, sourceTitle: body.transcript.fileName }, own])
  const state = async () => (await cloud.call<{ sharing: SharingState }>(mara, 'GET', sharing)).body.sharing
  const jonasAsRecipient = (await state()).recipients.find(({ email }) => email === jonas.email)
  expect((await cloud.call(mara, 'DELETE', `${sharing}/recipients/${jonasAsRecipient?.id}`)).status).toBe(200)
  expect((await cloud.call(jonas, 'GET', `/transcripts/${id}`)).status).toBe(404)
  expect(await chatSources(), 'the title may be a new one').toEqual([own, { sourceId: id, sourceTitle: '' }])

  const { suggestions } = (await cloud.call<{ suggestions: ShareSuggestion[] }>(mara, 'GET', '/sharing/suggestions'))
    .body
  expect(suggestions.map(({ email }) => email)).toEqual(['new@example.com'])
})

test('a link opens the words to everybody only while its owner says so', async () => {
  const { cloud, mara, id, sharing } = await setUp()
  const setLink = async (enabled: boolean, requireAuth: boolean) =>
    (await cloud.call<LinkReply>(mara, 'POST', `${sharing}/link`, { enabled, requireAuth })).body
  const { link_url } = await setLink(true, false)
  const open = async () => {
    const reply = await fetch(link_url ?? '')
    return { status: reply.status, page: await reply.text() }
  }
  const { transcript } = (await cloud.call<TranscriptReply>(mara, 'GET', `/transcripts/${id}`)).body
  const words = transcript.segments[0]?.text ?? 'none'

  expect(transcript.isLinkShared).toBe(true)
  expect(await open()).toMatchObject({ status: 200, page: expect.stringContaining(words) })
  await setLink(true, true)
  expect(await open()).toMatchObject({ status: 403, page: expect.not.stringContaining(words) })
  expect(await setLink(false, true)).toEqual({ success: true, link_enabled: false, link_url: null })
  expect((await open()).status).toBe(404)
  expect((await setLink(true, false)).link_url).toBe(link_url)
})
