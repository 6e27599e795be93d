/*
 * Tests the small areas around an account through the HTTP interface: preferences, profile,
 * events, ratings, switches, announcements and prompts. Each test starts a cloud of its own, makes
 * accounts, seeds what it needs and then calls paths as one of those accounts. A second account
 * often shows that a change stays with its owner. Where the replies cannot show enough, the test
 * reads the store directly.
 */
import type { AnnouncementsReply } from '@shared/cloud/announcements'
import type { PromptsReply } from '@shared/cloud/prompts'
import type { PublicSettingReply } from '@shared/cloud/public-settings'
import { startTestCloud, type TestAccount } from '@test/fixtures/cloud'
import { seedAnnouncements } from '@test/fixtures/cloud/seeds/announcements'
import { seedCollection } from '@test/fixtures/cloud/seeds/collections'
import { seedPrompts } from '@test/fixtures/cloud/seeds/prompts'
import { seedPublicSetting } from '@test/fixtures/cloud/seeds/public-settings'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { writeModelsSource } from '@test/fixtures/models-source'
import { expect, test } from 'vitest'

/**
 * A complete and valid choice. The refusals further down break it in one place at a time: once
 * with fields left out, once with a `light` that is not accepted.
 */
const appearance = { mode: 'system', light: 'ocean', dark: 'midnight' }

// The first two rows change a different field each time, so a second change that reset the first
// would be noticed. The third row changes the same field twice, and null is a valid value there.
test.each([
  { method: 'PATCH', path: '/ai/preferences', changes: [{ appearance }, { model: 'thorough' }] },
  {
    method: 'PUT',
    path: '/notifications/preferences',
    changes: [{ summary_style: 'brief' }, { email_notifications: false }],
  },
  { method: 'PUT', path: '/preferences/ui-language', changes: [{ uiLanguage: null }, { uiLanguage: 'pt-BR' }] },
])('changes of $path add up, are repeated in the reply, and outlast a restart', async ({ method, path, changes }) => {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  // Read before the other account changes anything, to be compared at the end.
  const defaults = await cloud.call(jonas, 'GET', path)
  for (const change of changes) expect((await cloud.call(mara, method, path, change)).body).toMatchObject(change)

  // After the restart the values can only come from the disk, not from memory.
  await cloud.stop()
  await cloud.start()
  // Merges the changes in order, the last one winning. For the notifications that is `{
  // summary_style: 'brief', email_notifications: false }`, for the language just `pt-BR`.
  expect((await cloud.call(mara, 'GET', path)).body).toMatchObject(Object.assign({}, ...changes))
  expect(await cloud.call(jonas, 'GET', path)).toEqual(defaults)
})

// Each row is wrong in one respect: a missing field, an unknown choice, a wrong type, or no body
// at all. An empty object is refused for the language although null is accepted, so leaving the
// field out does not mean "none".
test.each([
  ['PATCH', '/ai/preferences', { appearance: { light: 'ocean' } }],
  ['PATCH', '/ai/preferences', { appearance: { ...appearance, light: 'graphite' } }],
  ['PUT', '/notifications/preferences', { summary_style: 'poem' }],
  ['PUT', '/preferences/ui-language', {}],
  ['PUT', '/profiles/me/ai-consent', { status: 'unknown' }],
  ['PATCH', '/profiles/me', { full_name: 7 }],
  ['POST', '/events', ['not', 'an', 'object']],
  ['POST', '/events', undefined],
  ['POST', '/feedback/review/outcome', { outcome: 'ignored' }],
])('%s %s refuses %j', async (method, path, body) => {
  const cloud = await startTestCloud()
  expect((await cloud.call(await cloud.createAccount(), method, path, body)).status).toBe(400)
})

test('a profile changes in the fields that were sent, and never in its role', async () => {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  // The spaces around the name are to be trimmed, and the `role` is to be ignored without spoiling
  // the rest of the request.
  await cloud.call(mara, 'PATCH', '/profiles/me', { display_name: ' Mara ', voice_purpose: 'captions', role: 'admin' })
  // An empty name clears the field, which comes back as null. `display_name` is not sent here and
  // must survive.
  await cloud.call(mara, 'PATCH', '/profiles/me', { full_name: '' })
  await cloud.call(mara, 'PUT', '/profiles/me/ai-consent', { status: 'granted' })

  expect((await cloud.call(mara, 'GET', '/profiles/me')).body).toMatchObject({
    profile: {
      full_name: null,
      display_name: 'Mara',
      voicePurpose: 'captions',
      voicePurposeChosen: true,
      ai_consent: 'granted',
      role: 'user',
    },
  })
})

test('deleting an account leaves no row of it', async () => {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  // From here on rows are made in as many areas as possible: a collection, a transcript, an event,
  // a rating and a mail. A table that stays empty throughout would prove nothing.
  seedTranscripts(cloud, mara, [{ collectionId: seedCollection(cloud, mara, 'Launch') }])
  await cloud.call(mara, 'POST', '/events', { name: 'desktop_session_started', properties: { os: 'linux' } })
  await cloud.call(mara, 'POST', '/feedback/review/outcome', { outcome: 'clicked' })
  // Asks for a new password so that there is mail for this address, which the deletion has to
  // remove as well.
  await fetch(`${cloud.url}/auth/v1/recover`, { method: 'POST', body: JSON.stringify({ email: mara.email }) })
  // Makes sure that the event was really stored, or its absence later would mean nothing.
  expect(cloud.eventsOf(mara)).toEqual([{ name: 'desktop_session_started', properties: { os: 'linux' } }])

  expect((await cloud.call(mara, 'DELETE', '/account')).body).toEqual({ success: true })
  const { store } = cloud.service
  // Asks the database for its tables, so a new one is tested without being named here. The shadow
  // tables behind virtual ones have a type of their own and are left out.
  const sql = `SELECT name FROM pragma_table_list WHERE schema = 'main' AND type IN ('table', 'virtual') ORDER BY name`
  const tables = store.all<{ name: string }>(sql).filter(({ name }) => !name.startsWith('sqlite_'))
  // A table name cannot be a bound parameter, so it is put into the text. An empty table gives no
  // row and drops out.
  const filled = tables.map(({ name }) => name).filter((name) => store.get(`SELECT 1 FROM ${name}`))
  // These four hold data of the service, not of an account. A new table that is still filled here
  // makes the test fail until it is emptied with the account or added to the list.
  expect(filled).toEqual(['library_version', 'migrations', 'public_settings', 'service_values'])
})

test('the answer to a request for a rating is kept with its account', async () => {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  await cloud.call(mara, 'POST', '/feedback/review/outcome', { outcome: 'dismissed' })
  // The second answer replaces the first, so one row per person remains.
  await cloud.call(mara, 'POST', '/feedback/review/outcome', { outcome: 'clicked' })
  expect(cloud.service.store.all('SELECT user_id, outcome FROM review_outcomes')).toEqual([
    { user_id: mara.id, outcome: 'clicked' },
  ])
})

test('a switch is on for everyone or for the staff alone, and an unknown one for nobody', async () => {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  const admin = await cloud.createAccount({ name: 'Ada Admin', role: 'admin' })
  // Asks as a given account, since the same key may have a different value for staff.
  const isOn = async (account: TestAccount, key: string) =>
    (await cloud.call<PublicSettingReply>(account, 'GET', `/settings/public/${key}`)).body.value

  expect(await isOn(mara, 'desktop_auto_engine')).toBe(true)
  expect(await isOn(mara, 'desktop_aec_mode')).toBe(false)
  expect(await isOn(admin, 'desktop_aec_mode')).toBe(true)
  expect(await isOn(admin, 'unheard_of')).toBe(false)
  // Takes effect on the next request, without a restart.
  seedPublicSetting(cloud, 'desktop_aec_mode', 'everyone')
  expect(await isOn(mara, 'desktop_aec_mode')).toBe(true)
})

test('an announcement is read by one person at a time, and ends', async () => {
  const cloud = await startTestCloud()
  // With a speech model the service announces nothing of its own.
  writeModelsSource(cloud.modelsSource)
  const [mara, jonas] = await cloud.createTwoAccounts()
  // The second announcement ended in the past. Only the id of the first is kept, and the lists
  // below must have exactly one entry.
  const [id] = seedAnnouncements(cloud, [{}, { ends_at: '2020-01-01T00:00:00.000Z' }])
  const active = async (account: TestAccount) =>
    (await cloud.call<AnnouncementsReply>(account, 'GET', '/announcements/active')).body.announcements

  // Marking it as read a second time must succeed like the first.
  for (const _twice of [1, 2]) expect((await cloud.call(mara, 'POST', `/announcements/${id}/read`)).status).toBe(200)
  expect(await active(mara)).toMatchObject([{ id, is_read: true }])
  expect(await active(jonas)).toMatchObject([{ id, is_read: false }])
})

// The seeds are named by their order. `übersicht` must find `Übersicht`, although SQLite by itself
// ignores case only for ASCII letters. `%25` is an encoded percent sign, a wildcard in `LIKE`, and
// must be taken literally, so it finds nothing.
test.each([
  { query: '', found: ['prompt-1', 'prompt-2', 'prompt-3'] },
  { query: 'category=writing', found: ['prompt-1'] },
  { query: 'favorites=true', found: ['prompt-2'] },
  { query: 'search=übersicht', found: ['prompt-3'] },
  { query: 'search=%25', found: [] },
])('prompts for "$query"', async ({ query, found }) => {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  seedPrompts(cloud, mara, [{ category: 'writing' }, { isFavorite: true }, { displayName: 'Übersicht' }])
  const { body } = await cloud.call<PromptsReply>(mara, 'GET', `/prompts?${query}`)
  expect(body.prompts.map(({ name }) => name)).toEqual(found)
})
