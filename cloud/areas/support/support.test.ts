/*
 * Calls the support routes of a test cloud as a client would, including the upload and download at
 * the addresses they return. One test follows a ticket with a file through two accounts, one the
 * unread count of seeded replies, and one the articles and their search. Each test starts its own
 * cloud and accounts, and the exact values it expects, such as ticket number 1, rely on no other
 * tickets being there.
 */
import type {
  AttachmentUpload,
  KBArticlesReply,
  SupportConversation,
  SupportTicketsReply,
  SupportUnreadReply,
} from '@shared/cloud/support'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedSupportReplies } from '@test/fixtures/cloud/seeds/support'
import { expect, test } from 'vitest'

test('a question keeps its conversation and its files, and nobody else can reach them', async () => {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const question = { subject: 'No sound', category: 'bug', content: 'Since today.' }
  const { body } = await cloud.call<{ ticket: { id: string } }>(mara, 'POST', '/support/tickets', question)
  const path = `/support/tickets/${body.ticket.id}`

  // The size matches the three bytes of "abc" that are uploaded below.
  const file = { filename: 'levels.png', contentType: 'image/png', sizeBytes: 3 }
  const upload = await cloud.call<AttachmentUpload>(mara, 'POST', '/support/attachments/upload-url', {
    ...file,
    ticketId: body.ticket.id,
  })
  const { key, uploadUrl } = upload.body
  const reply = { content: 'With a picture', attachments: [{ ...file, key }] }
  // The file is recorded but its bytes are not there yet, so the reply is refused. The same reply
  // passes once the upload is done.
  expect((await cloud.call(mara, 'POST', `${path}/replies`, reply)).status).toBe(400)
  await fetch(uploadUrl, { method: 'PUT', body: 'abc', headers: { 'Content-Type': 'image/png' } })
  expect((await cloud.call(mara, 'POST', `${path}/replies`, reply)).status).toBe(200)

  const conversation = (await cloud.call<SupportConversation>(mara, 'GET', path)).body
  // `toMatchObject` wants arrays of the same length, so the refused reply must not have left a
  // message behind. The ticket is still open because both messages are the person's own.
  expect(conversation).toMatchObject({
    ticket: { ticket_number: 1, status: 'open', subject: 'No sound' },
    messages: [
      { author: null, content: 'Since today.', attachments: [] },
      { author: null, content: 'With a picture', attachments: [{ ...file, key }] },
    ],
  })
  const address = `/support/attachments/download-url?key=${key}`
  const { downloadUrl } = (await cloud.call<{ downloadUrl: string }>(mara, 'GET', address)).body
  expect(await (await fetch(downloadUrl)).text()).toBe('abc')

  // The second account uses ids and keys that exist, and still gets the same 404 as for something
  // that does not.
  const refused = await Promise.all([
    cloud.call(jonas, 'GET', path),
    cloud.call(jonas, 'GET', address),
    cloud.call(jonas, 'POST', `${path}/replies`, { content: 'Mine' }),
  ])
  expect(refused.map(({ status }) => status)).toEqual([404, 404, 404])
})

test('an answer is unread until its question was opened', async () => {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  const id = seedSupportReplies(cloud, mara, 2)
  const unread = async () => (await cloud.call<SupportUnreadReply>(mara, 'GET', '/support/unread-count')).body.count
  const list = async () => (await cloud.call<SupportTicketsReply>(mara, 'GET', '/support/tickets')).body.tickets
  expect([await unread(), await list()]).toMatchObject([2, [{ id, status: 'answered', user_unread_count: 2 }]])
  await cloud.call(mara, 'POST', `/support/tickets/${id}/read`)
  // Both numbers are counted from the same messages, so they have to fall to zero together.
  expect([await unread(), await list()]).toMatchObject([0, [{ id, user_unread_count: 0 }]])
})

test('the help of every page has its article, and every link in an article leads to one', async () => {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  const read = async (query: string) =>
    (await cloud.call<KBArticlesReply>(mara, 'GET', `/support/knowledge-base${query}`)).body
  const { articles } = await read('')
  const slugs = articles.map(({ slug }) => slug)
  const ofPages =
    'meeting-mode recording transcripts upload ai-chat prompt-vault calendar integrations support screen-recording-guide help-center'
  // Collects the target of each help link, so that a link to an article that was renamed or
  // removed fails below.
  const linked = articles.flatMap(({ content }) =>
    [...content.matchAll(/\/help\?article=([\w-]+)/g)].map(([, slug]) => slug),
  )
  expect(slugs).toEqual(expect.arrayContaining([...ofPages.split(' '), ...linked]))

  // A search needs more than half of its words: of the four in "rename a speaker please", three
  // are enough, so the article need not say "please".
  for (const [search, slug] of [
    ['rename a speaker please', 'name-a-voice'],
    ['offline', 'local-mode'],
    ['captions', 'meeting-mode'],
    ['PDF', 'transcripts'],
    ['translate', 'transcripts'],
    ['notifications', 'upload'],
  ] as const) {
    const found = (await read(`?search=${encodeURIComponent(search)}`)).articles
    expect(found.map((article) => article.slug)).toContain(slug)
  }
  // Of two words, one is not more than half, so an article would need both "pseudo" and "nothing".
  // The second search shows that capitals make no difference.
  const found = await read('?search=pseudo%20nothing')
  expect([found.total, (await read('?search=record%20SCREEN')).articles[0]?.slug]).toEqual([
    0,
    'screen-recording-guide',
  ])
  // The search runs over the translated text, so German words find the article and its title comes
  // back in German.
  const [german] = (await read('?lang=de&search=Bildschirm%20aufnehmen')).articles
  expect(german).toMatchObject({ slug: 'screen-recording-guide', title: 'Deinen Bildschirm aufnehmen' })
  // The second "support" in this path is the id of an article.
  const rated = await cloud.call(mara, 'POST', '/support/knowledge-base/support/rate', { helpful: false })
  expect(rated.status).toBe(200)
})
