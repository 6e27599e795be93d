import { readdirSync, renameSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { appendChatMessage, insertChatSession } from '@cloud/areas/chat/chat-sessions'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedPrompts } from '@test/fixtures/cloud/seeds/prompts'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { leafPagesOf, overwritePages } from '@test/fixtures/damaged-database'
import Database from 'better-sqlite3'
import { expect, test } from 'vitest'

function overwritePagesOf(name: string, places = [0.5]) {
  return (path: string) => {
    const database = new Database(path)
    const pages = leafPagesOf(database, name)
    database.close()
    overwritePages(
      path,
      places.flatMap((place) => pages[Math.floor(pages.length * place)] ?? []),
    )
  }
}

test.each([
  { name: 'a bad index', damage: overwritePagesOf('auth_sessions_by_user'), prompts: 20, isComplete: true },
  { name: 'a lost page of prompts', damage: overwritePagesOf('prompts'), prompts: 19, isComplete: false },
  {
    name: 'prompts between two lost pages',
    damage: overwritePagesOf('prompts', [0.2, 0.8]),
    prompts: 18,
    isComplete: false,
  },
  { name: 'a lost page of accounts', damage: overwritePagesOf('users'), prompts: 20, isComplete: false },
  {
    name: 'other content',
    damage: (path: string) => writeFileSync(path, 'x'.repeat(9000)),
    prompts: 0,
    isComplete: false,
  },
  { name: 'an empty file', damage: (path: string) => truncateSync(path), prompts: 0, isComplete: false },
  { name: 'a missing file', damage: (path: string) => rmSync(path), prompts: 0, isComplete: false },
])(
  'after $name the account has its id and password, and $prompts of 20 prompts',
  async ({ name, damage, prompts, isComplete }) => {
    const before = await startTestCloud()
    const [mara, deleted] = await before.createTwoAccounts()
    await before.call(deleted, 'DELETE', '/account')
    // Each fills one page.
    seedPrompts(before, mara, Array(20).fill({ task: 'x'.repeat(3000) }))
    await before.stop()
    damage(join(before.dataDir, 'cloud.db'))

    const cloud = await startTestCloud(before.dataDir)
    expect(cloud.service.store.repair).toEqual({ isComplete })
    const reply = await fetch(`${cloud.url}/auth/v1/token?grant_type=password`, {
      method: 'POST',
      body: JSON.stringify(mara),
    })
    expect(await reply.json()).toMatchObject({ user: { id: mara.id } })
    expect(cloud.service.store.all('SELECT id FROM users')).toEqual([{ id: mara.id }])
    expect(cloud.service.store.all('SELECT id FROM prompts')).toHaveLength(prompts)
    const keptFiles = readdirSync(cloud.dataDir).filter((file) => /corrupt.*db$/.test(file))
    expect(keptFiles).toHaveLength(name === 'a missing file' ? 0 : 1)

    cloud.passDays(31)
    await cloud.stop()
    await cloud.start()
    expect(cloud.service.store.repair).toBeUndefined()
    // One in which something was lost is kept for good.
    expect(readdirSync(cloud.dataDir).filter((file) => /corrupt.*db$/.test(file))).toEqual(isComplete ? [] : keptFiles)
  },
)

test.each(['work_sessions', 'media'])('a lost page of %s costs no transcript, and no file', async (table) => {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  seedTranscripts(cloud, mara, Array(100).fill({}))
  cloud.service.store.run("UPDATE media SET storage_path = id || '.webm'")
  await cloud.stop()
  overwritePagesOf(table)(join(cloud.dataDir, 'cloud.db'))

  await cloud.start()
  expect(cloud.service.store.repair).toEqual({ isComplete: false })
  const listed = await cloud.call<{ transcripts: unknown[] }>(mara, 'GET', '/transcripts?limit=200')
  expect(listed.body.transcripts).toHaveLength(100)
  expect(cloud.service.store.all('SELECT * FROM storage_garbage')).toEqual([])
})

test('a lost page of transcripts costs no answer about them', async () => {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  const { store } = cloud.service
  const chatId = insertChatSession(store, mara.id, { transcriptIds: [], modelProfile: 'fast' })
  for (const { id, name } of seedTranscripts(cloud, mara, Array(100).fill({}))) {
    const citation = { transcriptId: id, transcriptTitle: name, startMs: 0, endMs: 1, refNumber: 1 }
    appendChatMessage(store, chatId, { role: 'assistant', content: 'In March [1].', citations: [citation] })
  }
  await cloud.stop()
  overwritePagesOf('transcripts')(join(cloud.dataDir, 'cloud.db'))

  await cloud.start()
  expect(cloud.service.store.all('SELECT id FROM transcripts').length).toBeLessThan(100)
  expect(cloud.service.store.all('SELECT id FROM chat_messages')).toHaveLength(100)
})

test('a rebuild that was killed just before its end is finished, without the log of the damaged store', async () => {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  await cloud.stop()
  const path = join(cloud.dataDir, 'cloud.db')
  renameSync(path, `${path}.rebuilt`)
  for (const suffix of ['', '-wal']) writeFileSync(path + suffix, 'x'.repeat(9000))

  await cloud.start()
  expect(cloud.service.store.repair).toBeUndefined()
  expect(cloud.service.store.all('SELECT id FROM users')).toEqual([{ id: mara.id }])
})

test.each([
  { table: 'users', isFoundAtStart: true },
  { table: 'prompts', isFoundAtStart: false },
])('in a large store, damage in $table is found at start: $isFoundAtStart', async ({ table, isFoundAtStart }) => {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  seedPrompts(cloud, mara, Array(20).fill({ task: 'x'.repeat(3000) }))
  cloud.service.store.run("INSERT INTO service_values (name, value) VALUES ('filler', ?)", 'x'.repeat(17 * 1024 * 1024))
  await cloud.stop()
  overwritePagesOf(table)(join(cloud.dataDir, 'cloud.db'))

  await cloud.start()
  if (!isFoundAtStart) {
    expect(cloud.service.store.repair).toBeUndefined()
    expect(() => cloud.service.store.all('SELECT * FROM prompts')).toThrow('malformed')
    await cloud.stop()
    await cloud.start()
  }
  expect(cloud.service.store.repair).toEqual({ isComplete: false })
  expect(cloud.service.store.all('SELECT id FROM users')).toEqual([{ id: mara.id }])
  expect(cloud.service.store.all('SELECT * FROM prompts')).toHaveLength(isFoundAtStart ? 20 : 19)
})
