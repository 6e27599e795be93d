/*
 * Runs the people routes against a test cloud, from HTTP call to reply. Most tests seed meetings
 * through startWithMeetings, which creates one account, Mara, and hands back helpers that call as
 * her. The tests then change something through one route and read the result through another, so
 * they cover how keys, aliases, addresses and transcripts stay in step. Steps inside a test build
 * on each other and cannot be reordered.
 */
import type {
  PeopleMerged,
  PeoplePage,
  PersonDetail,
  RecordingPeople,
  RenamedPerson,
  TidySuggestion,
} from '@shared/cloud/people'
import type { ShareSuggestion } from '@shared/cloud/sharing'
import type { TranscriptReply } from '@shared/cloud/transcripts'
import { startTestCloud, type TestAccount, type TestCloud } from '@test/fixtures/cloud'
import { seedCollection } from '@test/fixtures/cloud/seeds/collections'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { expect, test } from 'vitest'

test('the people of a meeting are those invited with an address, without rooms, and only for its readers', async () => {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const attendeeNames = ['"Ann Berg" <Ann@x.example>', 'bo@x.example', 'Meeting room <r1@x.example>', 'Cy']
  // The defaults only satisfy the type checker about a possibly missing first element; one seed
  // gives one id.
  const [{ id = '' } = {}] = seedTranscripts(cloud, mara, [{ attendeeNames }])
  const path = `/people/in-recording/${id}`
  expect((await cloud.call(mara, 'GET', path)).body).toEqual({
    transcriptId: id,
    people: [
      { name: 'Ann Berg', email: 'ann@x.example' },
      { name: null, email: 'bo@x.example' },
    ],
  })
  expect((await cloud.call(jonas, 'GET', path)).status).toBe(404)
})

// 'José Ruiz' and 'jose  ruiz' fold to the one key 'jose ruiz', so accents, case and double spaces
// do not split a person. The first spelling is the one shown.
test('one entry for each person, whatever the script, from the speakers and guests of their own recordings', async () => {
  const { cloud, mara, list } = await startWithMeetings([
    { speakers: ['José Ruiz', 'Speaker B', '..'], attendeeNames: ['Jose Ruiz <jose@ruiz-steel.co.uk>', 'Board room'] },
    { speakers: ['田中 太郎', 'Иван Петров', 'محمد'], syncScope: 'text' },
    { speakers: ['jose  ruiz', 'Иван Петров'] },
    { speakers: ['Only Here'], syncScope: 'private' },
  ])
  const collectionId = seedCollection(cloud, mara, 'Harbour')
  seedTranscripts(cloud, mara, [{ speakers: speakersOf(['محمد']), collectionId }])
  // toMatchObject also compares the length of an array, so these four entries prove that 'Speaker
  // B', '..', the board room and the speaker of the private recording are absent. The first three
  // people have two recordings each and 田中 太郎 has one.
  expect(await list('sort=most')).toMatchObject([
    {
      key: 'jose ruiz',
      name: 'José Ruiz',
      recordingCount: 2,
      totalSeconds: 3600,
      email: 'jose@ruiz-steel.co.uk',
      company: { key: 'ruiz-steel.co.uk', name: 'Ruiz Steel' },
    },
    { key: 'иван петров', recordingCount: 2 },
    { key: 'محمد', collections: [{ name: 'Harbour' }] },
    { key: '田中 太郎', recordingCount: 1 },
  ])
  expect(await list('company=ruiz-steel.co.uk')).toHaveLength(1)
})

// Di speaks in three meetings, Cy in two and the others in one. Those with equal counts stay in
// alphabetical order in both directions, because the name breaks ties the same way for 'most' and
// 'least'.
test('a list is read page by page in its order, also when somebody leaves it meanwhile', async () => {
  const { call, list, pages } = await startWithMeetings([
    { speakers: ['Ann', 'Bo', 'Cy', 'Di', 'Ed'] },
    { speakers: ['Cy', 'Di'] },
    { speakers: ['Di'] },
  ])
  expect((await list('sort=most')).map(({ name }) => name)).toEqual(['Di', 'Cy', 'Ann', 'Bo', 'Ed'])
  expect((await list('sort=least')).map(({ name }) => name)).toEqual(['Ann', 'Bo', 'Ed', 'Cy', 'Di'])
  const first = await pages('sort=az&limit=2')
  // Bo is the last person of the first page, so the cursor now points at somebody who has left the
  // list. The second page must still begin with Cy; skipping two entries of the shorter list Ann,
  // Cy, Di, Ed would have begun with Di.
  await call('POST', '/people/visibility', { keys: ['bo'], hidden: true, notPerson: false })
  const second = await pages(`sort=az&limit=2&cursor=${first.nextCursor}`)
  expect([...first.people, ...second.people].map(({ name }) => name)).toEqual(['Ann', 'Bo', 'Cy', 'Di'])
  // The total leaves hidden people out: five seeded, one hidden, four counted.
  expect(second).toMatchObject({ total: 4, matching: 4, hiddenCount: 1 })
  expect((await list('view=hidden')).map(({ name }) => name)).toEqual(['Bo'])
})

// The chain is 'priya n' into 'p nair', then 'p nair' into 'priya nair'. Recordings are counted
// once each: Priya N. and Priya Nair share the first meeting, so the merged person has three and
// not four.
test('merges can be undone, also one that was merged further', async () => {
  const { call, list, person } = await startWithMeetings([
    { speakers: ['Priya N.', 'Priya Nair'] },
    { speakers: ['Priya N.'] },
    { speakers: ['P. Nair'] },
  ])
  const merge = (from: string, into: string) => call<PeopleMerged>('POST', '/people/merge', { from, into })
  expect((await merge('priya n', 'p nair')).body).toMatchObject({
    alias: { key: 'priya n', personKey: 'p nair', name: 'Priya N.' },
    person: { key: 'p nair', recordingCount: 3 },
    alreadyMerged: false,
  })
  await merge('p nair', 'priya nair')
  expect(await list('')).toMatchObject([{ name: 'Priya Nair', recordingCount: 3, aliases: [{}, {}] }])
  // Repeating a merge is no error: the alias that exists is returned. Merging a person into their
  // own key, as on the next line, has no such alias to return and gives 400.
  expect((await merge('priya n', 'priya nair')).body).toMatchObject({ alreadyMerged: true, alias: { key: 'priya n' } })
  expect((await merge('priya nair', 'priya nair')).status).toBe(400)
  // An alias still works as a way to reach the person, here typed as a name with its capital
  // letters and full stop.
  expect((await person('Priya N.')).key).toBe('priya nair')

  // Undoing the later merge leaves the earlier one standing. P. Nair keeps Priya N. and so has all
  // three recordings, while Priya Nair goes back to the one she spoke in.
  await call('DELETE', '/people/aliases/p%20nair')
  expect(await list('sort=most')).toMatchObject([
    { key: 'p nair', recordingCount: 3 },
    { key: 'priya nair', recordingCount: 1 },
  ])
  // The alias is gone after the first call, so a second undo finds nothing.
  expect((await call('DELETE', '/people/aliases/p%20nair')).status).toBe(404)
})

test('undoing a merge gives the speakers back the names that they had in their recordings', async () => {
  const { cloud, mara, ids, call, list } = await startWithMeetings([
    { speakers: ['Anna', 'Bo'] },
    { speakers: ['Anna Berg', 'Anna'] },
  ])
  await call('POST', '/people/merge', { from: 'anna', into: 'anna berg' })
  // The name is the one she already has, but writing it into the transcripts changes the speakers
  // that were called Anna. The second recording then has two speakers with the same name, which is
  // the hard case for undoing.
  await call('PUT', '/people/anna%20berg/name', { name: 'Anna Berg', alsoInTranscripts: true })
  const names = () =>
    Promise.all(
      ids.map(async (id) => {
        const reply = await cloud.call<TranscriptReply>(mara, 'GET', `/transcripts/${id}`)
        return reply.body.transcript.speakers.map(({ displayName }) => displayName)
      }),
    )
  expect(await names()).toEqual([
    ['Anna Berg', 'Bo'],
    ['Anna Berg', 'Anna Berg'],
  ])
  await call('PUT', '/people/anna%20berg/name', { name: 'Anna Lind', alsoInTranscripts: true })
  // After the undo, speakers that began as Anna are Anna again, although two renames have passed
  // over them. The one that began as Anna Berg keeps the newer name Anna Lind, so the undo must
  // tell the two speakers of the second recording apart.
  await call('DELETE', '/people/aliases/anna')
  expect(await names()).toEqual([
    ['Anna', 'Bo'],
    ['Anna Lind', 'Anna'],
  ])
  expect(await list('sort=az')).toMatchObject([{ name: 'Anna' }, { name: 'Anna Lind' }, { name: 'Bo' }])
})

// In the third recording Tomas F. is no speaker at all and appears only through the override on a
// line. That recording must be found and renamed too.
test('a rename reaches the transcripts when asked to, and everything said about the person goes along', async () => {
  // A line can be given to somebody by name alone.
  const line = { start: 0, end: 900, text: 'Yes.', speaker: 'B', speakerOverride: 'Tomas F.' }
  const { cloud, mara, ids, call, list, person } = await startWithMeetings([
    { speakers: ['Tomas F.', 'Ann'], attendeeNames: ['Tomas F. <tomas@steel.example>'] },
    { speakers: ['Tomas F.', 'Ann'], segments: [line] },
    { speakers: ['Ann'], segments: [line] },
  ])
  const rename = async (key: string, name: string | null, alsoInTranscripts = false) =>
    (await call<RenamedPerson>('PUT', `/people/${key}/name`, { name, alsoInTranscripts })).body
  // Without alsoInTranscripts only the shown name changes: it is trimmed, the key stays 'tomas f'
  // and no recording is touched. A null name then brings the earlier name back.
  expect(await rename('tomas f', ' Tomás ')).toMatchObject({ personKey: 'tomas f', name: 'Tomás', recordings: 0 })
  expect(await rename('tomas f', null)).toMatchObject({ name: 'Tomas F.' })

  // The address is confirmed under the old key, before the rename moves the person to 'tomas
  // ferreira'. The list further down checks that it moved along, in lower case.
  await call('PUT', '/people/tomas%20f/email', { email: 'Tomas@Home.example', decision: 'confirm' })
  expect(await rename('tomas f', 'Tomás Ferreira', true)).toEqual({
    personKey: 'tomas ferreira',
    name: 'Tomás Ferreira',
    renamedSpeakers: 3,
    recordings: 3,
  })
  // These are the two recordings with an overridden line; the second has him as a speaker as well,
  // and his name must still appear once.
  for (const id of ids.slice(1)) {
    const reply = await cloud.call<TranscriptReply>(mara, 'GET', `/transcripts/${id}`)
    expect(reply.body.transcript.speakerNames.toSorted()).toEqual(['Ann', 'Tomás Ferreira'])
  }
  // The invitation still has the old name.
  expect(await list('sort=most')).toMatchObject([
    { name: 'Ann' },
    { name: 'Tomás Ferreira', email: 'tomas@home.example' },
  ])
  // The old name stays behind as an alias, which is how the unchanged invitation still leads to
  // him.
  expect((await person('tomas ferreira')).aliases).toMatchObject([{ name: 'Tomas F.' }])

  // Renaming somebody to a name that another person has joins the two, so one entry is left.
  expect(await rename('ann', 'Tomás Ferreira', true)).toMatchObject({ personKey: 'tomas ferreira' })
  expect(await list('')).toHaveLength(1)
  expect((await call('PUT', '/people/tomas%20ferreira/name', { name: '..', alsoInTranscripts: true })).status).toBe(400)
})

// An address is only a candidate until it is confirmed. Before that it gives Bo Lind neither an
// e-mail address nor a company, and the meeting where he was merely invited does not count as his.
test('an address is linked, turned down and forgotten, and the company follows it until one is chosen', async () => {
  const { ids, call, person } = await startWithMeetings([
    { speakers: ['Bo Lind', 'Ann'], attendeeNames: ['bo.lind@lind.example', 'Eva <eva@lind.example>', 'cy@gmail.com'] },
    { speakers: ['Ann'], attendeeNames: ['bo.lind@lind.example'] },
  ])
  const decide = (decision: string) =>
    call('PUT', '/people/bo%20lind/email', { email: 'bo.lind@lind.example', decision })
  expect(await person('bo lind')).toMatchObject({
    email: null,
    company: null,
    contact: { candidates: [{ meetings: 1 }] },
  })
  // Each decision replaces the one before: confirming links the address, rejecting removes it from
  // the candidates, and forgetting puts it back among them.
  await decide('confirm')
  // Now the second invitation is known to be his.
  expect(await person('bo lind')).toMatchObject({
    recordingCount: 2,
    company: { name: 'Lind' },
    contact: { state: 'confirmed' },
  })
  // The invitation itself holds no name, so 'Bo Lind' can only come from the confirmed address.
  const invited = await call<RecordingPeople>('GET', `/people/in-recording/${ids[1]}`)
  expect(invited.body.people).toEqual([{ name: 'Bo Lind', email: 'bo.lind@lind.example' }])
  const { suggestions } = (await call<{ suggestions: ShareSuggestion[] }>('GET', '/sharing/suggestions')).body
  expect(suggestions.map(({ name }) => name).sort()).toEqual(['Bo Lind', 'Eva'])
  // Without the link he is back to the one recording in which he speaks.
  await decide('reject')
  expect(await person('bo lind')).toMatchObject({ recordingCount: 1, contact: { email: null, candidates: [] } })
  await decide('forget')
  expect((await person('bo lind')).contact.candidates).toHaveLength(1)

  const setCompany = async (company: object | null) =>
    (await call<{ company: object | null }>('PUT', '/people/eva/company', { company })).body.company
  // The double space is cleaned from the name, and the key is its folded form.
  expect(await setCompany({ name: 'Port  office' })).toEqual({ key: 'port office', name: 'Port office' })
  // The reply has the typed capitals and the key 'lind', which shows that a new company was made
  // and no listed one was reused. Eva was moved to the port office just before.
  expect(await setCompany({ name: 'LIND' })).toEqual({ key: 'lind', name: 'LIND' })
  expect(await setCompany(null)).toBeNull()
})

// 'Speaker A' is the label of the first speaker, Priya, and her first name is enough to count the
// promise for Priya Nair. 'tides' belongs to the user, 'screws' to neither of them, and 'old' is
// done, so the last two are missing from the reply.
test('open promises are told apart by who made them, and first names that may be a full one are offered', async () => {
  const item = (key: string, owner: string, done = false) => ({ key, action: key, owner, due: null, done })
  const { call, person } = await startWithMeetings([
    {
      speakers: ['Priya', 'Tomás'],
      attendeeNames: ['Priya Nair <priya@nair.example>'],
      actionItems: [
        item('signs', 'Speaker A'),
        item('tides', 'Mara'),
        item('screws', 'Tomás'),
        item('old', 'Priya', true),
      ],
    },
  ])
  expect(await person('priya nair')).toMatchObject({
    actionItems: { theirs: [{ action: 'signs' }], yours: [{ action: 'tides' }] },
    mergeSuggestions: [{ from: { key: 'priya' }, into: { key: 'priya nair' }, sharedMeetings: 1 }],
  })
  // Refusing the suggestion from one side and withdrawing it from the other checks that the pair
  // is the same in either order.
  await call('POST', '/people/priya/not-same', { other: 'priya nair' })
  expect(await person('priya')).toMatchObject({ mergeSuggestions: [], notSame: ['priya nair'] })
  await call('DELETE', '/people/priya%20nair/not-same/priya')
  expect((await person('priya')).mergeSuggestions).toHaveLength(1)
})

test('the list is tidied by fixed rules, and an answered suggestion does not return', async () => {
  const { call } = await startWithMeetings([
    { speakers: ['Priya N.', 'Nair, Priya', 'Board Room', 'Mara Lindqvist', 'Weber, Jonas'] },
    { speakers: ['Priya Nair'], attendeeNames: ['Mara <mara.lindqvist@example.com>'] },
  ])
  // Each suggestion becomes one line of text. What follows the colon is the other person's name,
  // else the suggested name, else nothing, so one comparison covers every kind.
  const suggest = async () =>
    (await call<{ suggestions: TidySuggestion[] }>('GET', '/people/tidy/suggestions')).body.suggestions.map(
      ({ kind, person, other, suggestedName }) => `${kind} ${person.name}: ${other?.name ?? suggestedName ?? ''}`,
    )
  // Sorted, because the test makes no claim about the order of suggestions.
  expect((await suggest()).sort()).toEqual([
    'not_person Board Room: ',
    'turn_round Nair, Priya: Priya Nair',
    'turn_round Weber, Jonas: Jonas Weber',
    'variant Priya N.: Priya Nair',
    'you Mara Lindqvist: ',
    'you Mara: ',
  ])
  // Six suggestions less two answers leave four. Taking back the second answer brings one of them
  // back and makes five.
  await call('POST', '/people/tidy/dismissals', { kind: 'variant', key: 'priya n', other: 'priya nair' })
  await call('POST', '/people/tidy/dismissals', { kind: 'you', key: 'mara lindqvist' })
  expect(await suggest()).toHaveLength(4)
  await call('POST', '/people/tidy/dismissals', { kind: 'you', key: 'mara lindqvist', dismissed: false })
  expect(await suggest()).toHaveLength(5)
})

/**
 * The third parameter of seedTranscripts is either a number or a list of seeds; this is one
 * element of the list.
 */
type Seeds = Exclude<Parameters<typeof seedTranscripts>[2], number>[number]

/**
 * Lets a test give speakers as plain names. The ids come back in the order in which the tests rely
 * on them, so ids[1] is the second meeting.
 */
async function startWithMeetings(meetings: (Omit<Seeds, 'speakers'> & { speakers: string[] })[]) {
  const cloud: TestCloud = await startTestCloud()
  const mara: TestAccount = await cloud.createAccount()
  const seeds = meetings.map(({ speakers, ...seed }) => ({ ...seed, speakers: speakersOf(speakers) }))
  const ids = seedTranscripts(cloud, mara, seeds).map(({ id }) => id)
  const call = <Reply>(method: string, path: string, body?: unknown) => cloud.call<Reply>(mara, method, path, body)
  const pages = async (query: string) => (await call<PeoplePage>('GET', `/people?${query}`)).body
  return {
    cloud,
    mara,
    ids,
    call,
    pages,
    // Returns the first page alone; a test that needs the cursor or the totals uses pages.
    list: async (query: string) => (await pages(query)).people,
    // Keys contain spaces and letters of many scripts, so they are encoded before they go into a
    // path.
    person: async (key: string) =>
      (await call<{ person: PersonDetail }>('GET', `/people/${encodeURIComponent(key)}`)).body.person,
  }
}

/**
 * The position gives both the id and the letter, so the first name is '0' with label 'A'. There
 * are seven letters; an eighth speaker would get an empty label.
 */
function speakersOf(names: string[]) {
  return names.map((displayName, index) => ({ id: `${index}`, label: 'ABCDEFG'.charAt(index), displayName }))
}
