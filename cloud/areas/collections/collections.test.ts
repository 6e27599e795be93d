import type {
  Collection,
  CollectionOverview,
  CollectionPageReply,
  CollectionReply,
  CollectionRuleReply,
  CollectionsReply,
} from '@shared/cloud/collections'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedCollection } from '@test/fixtures/cloud/seeds/collections'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { expect, test } from 'vitest'
import { addToCollections } from './filing'

async function filing() {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const call = <Reply = object>(method: string, path: string, body?: object) =>
    cloud.call<Reply>(mara, method, `/projects${path}`, body)
  const list = async () => (await call<CollectionsReply>('GET', '')).body.projects
  const counts = async () => Object.fromEntries((await list()).map(({ name, memberCount }) => [name, memberCount]))
  const namesIn = async (id: string) =>
    (await call<CollectionPageReply>('GET', `/${id}`)).body.recordings.map(({ fileName }) => fileName)
  return { cloud, mara, jonas, call, list, counts, namesIn }
}

test('a collection is made, changed, archived, put in the trash and brought back with its recordings', async () => {
  const { cloud, mara, jonas, call, list, namesIn } = await filing()
  const fields = { name: ' Café Olé ', kind: 'client', color: 'rose', brief: 'Coffee', aliases: ['Olé'] }
  const made = await call<CollectionReply>('POST', '', fields)
  const { id } = made.body.project
  expect(made.body.project).toMatchObject({ ...fields, name: 'Café Olé', slug: 'café-olé', memberCount: 0 })
  seedTranscripts(cloud, mara, [{ collectionId: id }])

  expect((await call('PATCH', `/${id}`, { name: 'Tea', brief: null })).body).toMatchObject({
    project: { name: 'Tea', slug: 'tea', brief: null, color: 'rose', aliases: ['Olé'], memberCount: 1 },
  })
  expect((await call('PATCH', `/${id}`, { archived: true })).body).toMatchObject({
    project: { archived_at: expect.any(String) },
  })
  expect((await cloud.call(jonas, 'PATCH', `/projects/${id}`, { name: 'Mine' })).status).toBe(404)

  await call('DELETE', `/${id}`)
  expect(await list()).toMatchObject([{ id, deleted_at: expect.any(String) }])
  expect((await call('PATCH', `/${id}`, { name: 'Late' })).status).toBe(404)
  await call('POST', `/${id}/restore`)
  expect(await list()).toMatchObject([{ id, deleted_at: null }])
  expect(await namesIn(id)).toEqual(['Recording 1'])
})

test.each([
  { taken: 'Café', name: 'CAFE!', isTaken: true },
  { taken: '田中さん', name: '田中', isTaken: false },
  { taken: 'Иван', name: 'иван', isTaken: true },
  { taken: 'مشروع', name: 'مشروع آخر', isTaken: false },
  { taken: '..', name: '<b>', isTaken: false },
  { taken: '🎉', name: '🎉', isTaken: true },
])('beside $taken, the name $name is taken: $isTaken', async ({ taken, name, isTaken }) => {
  const { call, list } = await filing()
  const { body } = await call<CollectionReply>('POST', '', { name: taken })
  const reply = await call<{ project?: Collection }>('POST', '', { name })
  if (isTaken) {
    const { id, slug } = body.project
    expect(reply).toMatchObject({ status: 409, body: { code: 'COLLECTION_NAME_TAKEN', existing: { id, slug } } })
  } else {
    expect(reply.body.project).toMatchObject({ name })
    expect(new Set((await list()).map(({ slug }) => slug)).size).toBe(2)
  }
})

test('recordings are added, moved, copied and taken out; an unknown one is refused', async () => {
  const { cloud, mara, jonas, call, counts, namesIn } = await filing()
  const [acme, launch] = [seedCollection(cloud, mara, 'Acme'), seedCollection(cloud, mara, 'Launch')]
  const seeded = seedTranscripts(cloud, mara, 3)
  const [a = '', b = '', c = ''] = seeded.map(({ mediaId }) => mediaId)
  const [foreign] = seedTranscripts(cloud, jonas, 1)

  expect((await call('POST', `/${acme}/recordings`, { mediaIds: [a, b] })).body).toMatchObject({ added: 2 })
  const byTranscript = { transcriptIds: [seeded[0]?.id, seeded[2]?.id] }
  expect((await call('POST', `/${acme}/recordings`, byTranscript)).body).toMatchObject({ added: 1 })
  expect(await call('POST', `/${launch}/recordings`, { mediaIds: [a, foreign?.mediaId] })).toMatchObject({
    status: 404,
    body: { code: 'RECORDING_NOT_FOUND', unknown: [foreign?.mediaId] },
  })
  expect(await counts()).toEqual({ Acme: 3, Launch: 0 })

  const bulk = (body: object) => call('POST', `/${acme}/recordings/bulk`, body)
  expect((await bulk({ action: 'move', toId: launch, mediaIds: [a] })).body).toMatchObject({ added: 1, removed: 1 })
  expect((await bulk({ action: 'copy', toId: launch, mediaIds: [b] })).body).toMatchObject({ added: 1, removed: 0 })
  expect((await bulk({ action: 'remove', mediaIds: [c, 'gone'] })).body).toMatchObject({ added: 0, removed: 1 })
  expect((await bulk({ action: 'move', mediaIds: [a] })).status).toBe(400)
  expect(await namesIn(acme)).toEqual(['Recording 2'])
  expect(await namesIn(launch)).toEqual(['Recording 1', 'Recording 2'])

  expect((await call('DELETE', `/${acme}/recordings/${b}`)).status).toBe(200)
  expect((await call('DELETE', `/${acme}/recordings/${b}`)).body).toMatchObject({ code: 'NOT_A_MEMBER' })
})

test('a merge leaves everything in one collection, and the other in the trash', async () => {
  const { cloud, mara, call, list, namesIn } = await filing()
  const [acme, corp] = [seedCollection(cloud, mara, 'Acme'), seedCollection(cloud, mara, 'Acme Corp')]
  const [both] = seedTranscripts(cloud, mara, [{ collectionId: acme }, { collectionId: corp }])
  await call('POST', `/${corp}/recordings`, { mediaIds: [both?.mediaId] })

  expect((await call('POST', `/${corp}/merge`, { intoId: corp })).status).toBe(400)
  expect((await call('POST', `/${corp}/merge`, { intoId: acme })).body).toMatchObject({
    success: true,
    into: { id: acme, memberCount: 2 },
    moved: 1,
    alreadyThere: 1,
    trashedId: corp,
  })
  expect(await namesIn(acme)).toEqual(['Recording 1', 'Recording 2'])
  expect((await list()).filter(({ deleted_at }) => !deleted_at)).toHaveLength(1)

  const group = seedCollection(cloud, mara, 'Acme Group')
  await call('POST', `/${acme}/merge`, { intoId: group })
  const [late] = seedTranscripts(cloud, mara, [{ name: 'Began before the merges' }])
  addToCollections(cloud.service.store, mara.id, late?.sessionId ?? '', [corp])
  expect(await namesIn(group)).toContain('Began before the merges')
  const mergedInto = async () => Object.fromEntries((await list()).map(({ id, merged_into }) => [id, merged_into]))
  expect(await mergedInto()).toEqual({ [corp]: group, [acme]: group, [group]: null })
  await call('POST', `/${corp}/restore`)
  expect(await mergedInto()).toMatchObject({ [corp]: null, [acme]: group })
})

test('titles with a tag, and those that a rule matches, are filed by themselves', async () => {
  const { cloud, mara, call, list, namesIn } = await filing()
  const [acme, café] = [seedCollection(cloud, mara, 'Acme'), seedCollection(cloud, mara, 'Café')]
  const [old, other] = seedTranscripts(cloud, mara, [{ name: 'Design Review 1' }, { name: 'Lunch' }])
  const rule = { kind: 'title_contains', value: 'design review', projectId: acme }
  const setRule = () => cloud.call<CollectionRuleReply>(mara, 'PUT', '/collection-rules', rule)
  expect((await setRule()).body).toEqual({ rule, filed: 1 })
  expect((await setRule()).body).toEqual({ rule, filed: 0 })
  const { projectId: _, ...told } = rule
  expect((await list()).map(({ rules }) => rules)).toEqual([[told], []])

  seedTranscripts(cloud, mara, [{ name: 'Design review 2' }])
  await cloud.call(mara, 'PATCH', `/sessions/${other?.sessionId}`, { name: 'Lunch #CAFÉ, #acmes' })
  expect((await namesIn(acme)).sort()).toEqual([old?.name, 'Design review 2'])
  expect(await namesIn(café)).toEqual(['Lunch #CAFÉ, #acmes'])
  expect((await call<CollectionPageReply>('GET', `/${acme}`)).body.addedByHand).toBe(0)

  for (const change of [{ project_id: null }, { name: 'Design Review of May' }]) {
    await cloud.call(mara, 'PATCH', `/sessions/${old?.sessionId}`, change)
  }
  // As the Undo of a rule that was stopped.
  expect((await setRule()).body).toEqual({ rule, filed: 0 })
  expect(await namesIn(acme)).toEqual(['Design review 2'])
  for (const change of [{ project_id: null }, { name: 'Late lunch #café' }]) {
    await cloud.call(mara, 'PATCH', `/sessions/${other?.sessionId}`, change)
  }
  expect(await namesIn(café)).toEqual([])

  expect((await cloud.call(mara, 'DELETE', '/collection-rules?kind=title_contains&value=design%20review')).status).toBe(
    200,
  )
  expect((await cloud.call(mara, 'GET', '/collection-rules')).body).toEqual({ rules: [] })
})

test('the page of a collection has its recordings in portions, its people and what is still to do', async () => {
  const { cloud, mara, call } = await filing()
  const collectionId = seedCollection(cloud, mara, 'Launch')
  const item = (key: string, done = false) => ({ key, action: `Do ${key}`, owner: 'Speaker A', due: null, done })
  const [, second] = seedTranscripts(cloud, mara, [
    { collectionId, attendeeNames: ['Ann Berg <ann@x.example>', 'Meeting room <r1@x.example>'] },
    { collectionId, actionItems: [item('a'), item('b', true)], attendeeNames: ['ann berg'] },
    { collectionId, attendeeNames: ['ann@x.example'] },
    { actionItems: [item('c')] },
  ])
  const page = (query: string) => call<CollectionPageReply>('GET', `/${collectionId}${query}`)
  expect((await page('?limit=2')).body).toMatchObject({
    recordings: [{ fileName: 'Recording 1' }, { fileName: 'Recording 2' }],
    pagination: { total: 3, hasMore: true, nextOffset: 2 },
    people: [
      { name: 'Priya Nair', recordingCount: 3 },
      { name: 'Ann Berg', recordingCount: 2, otherNames: [] },
    ],
    addedByHand: 3,
  })
  await cloud.call(mara, 'PUT', '/people/ann%20berg/email', { email: 'ann@x.example', decision: 'confirm' })
  const ann = { name: 'Ann Berg', recordingCount: 3, otherNames: ['ann@x.example'] }
  expect((await page('')).body.people).toContainEqual(ann)
  await cloud.call(mara, 'POST', '/people/merge', { from: 'ann berg', into: 'priya nair' })
  expect((await page('')).body.people).toEqual([
    { name: 'Priya Nair', recordingCount: 3, otherNames: ['ann berg', 'ann@x.example'] },
  ])
  expect((await page('?limit=2&offset=2')).body).toMatchObject({
    recordings: [{ fileName: 'Recording 3' }],
    pagination: { hasMore: false, nextOffset: null },
  })

  const overview = async () => (await call<CollectionOverview>('GET', `/${collectionId}/overview`)).body
  expect(await overview()).toMatchObject({
    actionItems: [
      { key: 'a', action: 'Do a', owner: 'Priya Nair', recording: { id: second?.id, fileName: 'Recording 2' } },
    ],
    actionItemsTotal: 1,
  })
  await cloud.call(mara, 'PATCH', `/transcripts/${second?.id}/action-items/a`, { done: true })
  expect(await overview()).toMatchObject({ actionItems: [], actionItemsTotal: 0 })
})
