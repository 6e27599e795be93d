/*
 * Runs the suggestions through the HTTP routes of a test cloud, from seeded recordings to cards,
 * answers and their effects. Each test starts its own cloud and account through library(), seeds
 * titles, voices or collections, and reads the inbox again after each change. As cards are derived
 * anew from the library, many checks are about what makes a card go away or return. The steps
 * within a test build on each other and can't be reordered.
 */
import { COLLECTION_LIMITS, type CollectionsReply } from '@shared/cloud/collections'
import type { FilingSuggestionsReply, SuggestionsInbox } from '@shared/cloud/suggestions'
import type { TranscriptReply } from '@shared/cloud/transcripts'
import type { AccountVocabulary } from '@shared/cloud/vocabulary'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedCollection } from '@test/fixtures/cloud/seeds/collections'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { expect, test } from 'vitest'

async function library() {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  const inbox = async () => (await cloud.call<SuggestionsInbox>(mara, 'GET', '/suggestions')).body
  const filing = async () =>
    (await cloud.call<FilingSuggestionsReply>(mara, 'GET', '/projects/suggestions')).body.suggestions
  const answer = (path: string, body: object) => cloud.call<object>(mara, 'POST', `/suggestions/${path}`, body)
  // The empty default only satisfies the types where a card may be undefined; a missing card then
  // fails the test.
  const dismiss = (kind: string, key = '', dismissed = true) => answer('dismissals', { kind, key, dismissed })
  // Labels come from 'ABC', so three voices is the most that get one. A null name is a voice that
  // nobody has named.
  const speakers = (...names: (string | null)[]) =>
    names.map((displayName, index) => ({ id: `s${index}`, label: 'ABC'.charAt(index), displayName }))
  return { cloud, mara, inbox, filing, answer, dismiss, speakers }
}

test('a recording belongs where its title says, or where its people are always met', async () => {
  const { cloud, mara, filing, dismiss, speakers } = await library()
  const [acme, launch] = [seedCollection(cloud, mara, 'Acme'), seedCollection(cloud, mara, 'Launch')]
  // The user's own name is in the recording but must not count as evidence, as the user is in
  // nearly all of them.
  const ewa = { speakers: speakers('Ewa Nowak', mara.name) }
  // Met there, too, and mostly elsewhere.
  const colleague = { speakers: speakers('Bo Lind') }
  // Ewa is in four recordings, three of them in Acme. Bo is in seven, of which four are elsewhere,
  // so meeting Bo says little about where a recording belongs.
  const both = { speakers: speakers('Ewa Nowak', mara.name, 'Bo Lind') }
  const seeded = seedTranscripts(cloud, mara, [
    { ...ewa, name: 'A chat' },
    { ...both, collectionId: acme },
    { ...both, collectionId: acme },
    { ...both, collectionId: acme },
    { name: 'The launch party', speakers: speakers(mara.name) },
    { name: 'Launches', speakers: speakers(mara.name) },
    ...['Budget', 'Interview', 'Lunch', 'Holidays'].map((name) => ({ name, ...colleague })),
  ])
  // The array must have exactly these two entries. "Launches" is therefore no match for Launch,
  // which has to occur as a whole word, and none of Bo's four other recordings is offered to Acme.
  expect(await filing()).toMatchObject([
    { project: { id: acme }, recording: { fileName: 'A chat' }, evidence: { title: null, people: ['Ewa Nowak'] } },
    { project: { id: launch }, recording: { fileName: 'The launch party' }, evidence: { title: 'Launch' } },
  ])

  const [chat, party] = await filing()
  await dismiss('filing', chat?.key)
  expect(await filing()).toEqual([party])
  await dismiss('filing', chat?.key, false)
  expect(await filing()).toEqual([chat, party])
  // Index 4 is "The launch party", the fifth recording seeded above.
  const path = `/projects/${launch}/suggestions/${seeded[4]?.mediaId}/accept`
  expect((await cloud.call(mara, 'POST', path)).body).toEqual({ success: true })
  expect(await filing()).toEqual([chat])

  const takeOut = `/projects/${launch}/recordings/${seeded[4]?.mediaId}`
  // Undoing the filing leaves no trace, so the suggestion returns. Taking the recording out
  // without undo, as below, is remembered and keeps it away.
  await cloud.call(mara, 'DELETE', `${takeOut}?undo=true`)
  expect(await filing()).toEqual([chat, party])
  await cloud.call(mara, 'POST', path)
  await cloud.call(mara, 'DELETE', takeOut)
  expect(await filing()).toEqual([chat])
})

test('a better title is offered once, never for a name that the person chose', async () => {
  const { cloud, mara, inbox, answer, dismiss } = await library()
  const [first, second, third] = seedTranscripts(cloud, mara, [
    { name: 'Call 1', suggestedTranscriptName: 'Launch plan' },
    { name: 'Call 2', suggestedTranscriptName: 'Budget' },
    { name: 'Call 3', suggestedTranscriptName: 'Hiring' },
  ])
  // Renaming is what rules out the third title, though its suggestion still differs from the name.
  await cloud.call(mara, 'PATCH', `/sessions/${third?.sessionId}`, { name: 'Mine' })
  // Its title was typed when it began.
  await cloud.call(mara, 'POST', '/transcripts/recover-offline', {
    clientStagingId: 'a',
    sourceType: 'meeting',
    sourceFilename: 'Design review',
    suggestedTranscriptName: 'Larch and oak',
    language: 'en',
    durationSeconds: 9,
    speechModel: 'whisper-small',
    syncScope: 'text',
    segments: [{ speaker: 'A', start: 0, end: 9000, text: 'Fine.' }],
    attendeeNames: [],
    topicLabels: [],
    oneLinerSummary: null,
    summaryMarkdown: null,
    actionItems: [],
  })
  // "Larch and oak" is missing as well: a title typed at the start counts as chosen by the person.
  expect((await inbox()).titles.map(({ suggestedTitle }) => suggestedTitle)).toEqual(['Launch plan', 'Budget'])

  const accept = (title: string, edited?: true) =>
    answer(`titles/${first?.mediaId}`, { decision: 'accepted', title, edited })
  // A title that isn't marked as edited must be the one suggested now, "Launch plan". This
  // protects a person who answers a card that has since changed.
  expect(await accept('An older suggestion')).toMatchObject({ status: 409, body: { code: 'SUGGESTION_CHANGED' } })
  expect((await accept('Launch plans', true)).body).toEqual({
    mediaId: first?.mediaId,
    decision: 'accepted',
    title: 'Launch plans',
  })
  // The same answer sent twice succeeds again, so a repeated request does no harm.
  expect((await accept('Launch plans', true)).status).toBe(200)
  await answer(`titles/${second?.mediaId}`, { decision: 'rejected' })
  expect((await inbox()).titles).toEqual([])
  // Deleting the decision is enough to bring the card back, as the recording still has its old
  // name and its suggestion.
  await dismiss('title', `title:${second?.mediaId}`, false)
  expect((await inbox()).titles).toHaveLength(1)
})

test('a word that three unfiled titles share becomes a collection', async () => {
  const { cloud, mara, inbox, answer, dismiss } = await library()
  // Zephyr is in three titles, whatever its case or accent. "Meeting" is in four and must still
  // make no card, being too common a word to name a collection.
  const titles = [
    'Zephyr kickoff',
    'Meeting on zephyr, 3 May',
    'Zéphyr numbers',
    'Meeting in May',
    'Meeting',
    'Meeting',
  ]
  seedTranscripts(
    cloud,
    mara,
    titles.map((name) => ({ name })),
  )
  const [card, ...others] = (await inbox()).newCollections
  expect(others).toEqual([])
  // The two empty objects fix the number of recordings at three without saying which they are.
  expect(card).toMatchObject({ name: 'Zephyr', terms: ['Zephyr'], recordings: [{ title: titles[0] }, {}, {}] })

  const mediaIds = card?.recordings.map(({ mediaId }) => mediaId) ?? []
  const make = (name: string) => answer('new-collections', { key: card?.key, decision: 'accepted', name, mediaIds })
  seedCollection(cloud, mara, 'Taken')
  // Names are compared without regard to case, and the refusal says which collection has the name.
  // It must not settle the card, because the next request accepts the same key.
  expect((await make('taken')).body).toMatchObject({ code: 'COLLECTION_NAME_TAKEN', existing: { name: 'Taken' } })
  const made = await make('Zephyr')
  expect(made.body).toMatchObject({ key: card?.key, decision: 'accepted', project: { name: 'Zephyr' }, filed: 3 })
  expect((await inbox()).newCollections).toEqual([])

  const { projects } = (await cloud.call<CollectionsReply>(mara, 'GET', '/projects')).body
  // Both steps are needed: deleting the collection leaves its recordings unfiled, and forgetting
  // the decision lets the card through. The card must then equal the first one, key included.
  await cloud.call(mara, 'DELETE', `/projects/${projects.find(({ name }) => name === 'Zephyr')?.id}`)
  await dismiss('new_collection', card?.key, false)
  expect((await inbox()).newCollections).toEqual([card])
})

test('what a person took out of a collection is not among the recordings that are offered to it for a shared word', async () => {
  const { cloud, mara, inbox } = await library()
  const zephyr = seedCollection(cloud, mara, 'Zephyr')
  // Filed only to be taken out again, which makes Zephyr a former collection of this recording.
  const filed = { name: 'Zephyr party', collectionId: zephyr }
  const unfiled = ['Zephyr kickoff', 'Zephyr numbers', 'Zephyr plans'].map((name) => ({ name }))
  const [party, kickoff] = seedTranscripts(cloud, mara, [filed, ...unfiled])
  const takeOut = (mediaId = '') => cloud.call(mara, 'DELETE', `/projects/${zephyr}/recordings/${mediaId}`)
  await takeOut(party?.mediaId)
  const [card] = (await inbox()).newCollections
  // The shared word is already the name of a collection, so the card offers to file into that one
  // instead of making a second.
  expect(card).toMatchObject({ existing: { id: zephyr } })
  expect(card?.recordings.map(({ title }) => title).sort()).toEqual(unfiled.map(({ name }) => name))

  // Filing and taking out the kickoff leaves two recordings that may be offered, one fewer than a
  // card needs.
  await cloud.call(mara, 'POST', `/projects/${zephyr}/recordings`, { mediaIds: [kickoff?.mediaId] })
  await takeOut(kickoff?.mediaId)
  expect((await inbox()).newCollections).toEqual([])
})

test('a suggested collection has a name that is allowed, however much its titles share', async () => {
  const { cloud, mara, inbox, answer } = await library()
  const name =
    'Introduction to comparative constitutional jurisprudence and international arbitration procedures, autumn seminar'
  // Three equal titles share every word, so the longest possible name is put to the test.
  seedTranscripts(cloud, mara, [{ name }, { name }, { name }])
  const [card] = (await inbox()).newCollections
  expect(card?.name.length).toBeLessThanOrEqual(COLLECTION_LIMITS.name)
  const mediaIds = card?.recordings.map(({ mediaId }) => mediaId)
  // The route checks the length of the name for a rejection too. A suggested name beyond the limit
  // could be neither accepted nor rejected.
  const refused = await answer('new-collections', { key: card?.key, decision: 'rejected', name: card?.name, mediaIds })
  expect(refused.status).toBe(200)
})

test('one name in two spellings is settled, also in earlier transcripts, unless the dictionary is full', async () => {
  const { cloud, mara, inbox, answer, speakers } = await library()
  const said = (text: string) => [{ text, start: 0, end: 1000, speaker: 'A' }]
  // Jon and Joan Berg also differ by one letter, but Jon is too short to be taken for a
  // misspelling. "Prijatno" begins like the wrong name and must survive the correction.
  const [, , wrong] = seedTranscripts(cloud, mara, [
    { speakers: speakers('Priya Nair', 'Jon Berg'), segments: said('Hello.') },
    { speakers: speakers('Priya Nair', 'Joan Berg'), segments: said('Hello.') },
    { speakers: speakers('Prija Nair'), segments: said('Prija here. Prijatno!') },
  ])
  const [card] = (await inbox()).dictionary
  // The more frequent spelling comes first, and the numbers are recordings, not mentions.
  expect(card?.spellings).toEqual([
    { spelling: 'Priya', recordings: 2 },
    { spelling: 'Prija', recordings: 1 },
  ])
  const use = () =>
    answer('dictionary', { key: card?.key, decision: 'accepted', spelling: 'Priya', fixTranscripts: true })
  const setTerms = (terms: string[]) => cloud.call(mara, 'PUT', '/preferences/vocabulary', { terms })
  // Fills the dictionary with 200 terms so that there is no room for Priya.
  await setTerms(Array.from({ length: 200 }, (_, index) => `term ${index}`))
  expect(await use()).toMatchObject({ status: 409, body: { code: 'DICTIONARY_FULL' } })
  await setTerms([])
  // The refusal above left the card open, so the same request works once there is room. One
  // transcript is corrected, the only one with Prija.
  expect((await use()).body).toEqual({ key: card?.key, decision: 'accepted', fixed: 1 })

  const { transcript } = (await cloud.call<TranscriptReply>(mara, 'GET', `/transcripts/${wrong?.id}`)).body
  // The correction reaches the text and the name of the voice, but whole words only.
  expect([transcript.fullText, transcript.speakerNames]).toEqual(['Priya here. Prijatno!', ['Priya Nair']])
  const { terms } = (await cloud.call<AccountVocabulary>(mara, 'GET', '/preferences/vocabulary')).body
  expect(terms).toEqual(['Priya'])
  expect((await inbox()).dictionary).toEqual([])
})

test('like-named collections are merged, and a habit of filing becomes a rule', async () => {
  const { cloud, mara, inbox, answer } = await library()
  const acme = seedCollection(cloud, mara, 'Acme')
  const corp = seedCollection(cloud, mara, 'Acme Corp')
  // Sprint 1 and Sprint 2 differ only in their number and must not be suggested for a merge.
  for (const name of ['Sprint 1', 'Sprint 2', 'Other']) seedCollection(cloud, mara, name)
  const review = (number: number) => ({ name: `Design review ${number}`, collectionId: corp })
  // Three reviews are filed in Acme Corp and the fourth is in no collection. The fifth is filed
  // and then taken out below, so it is neither a match nor something the rule would file.
  const seeded = [review(1), review(2), review(3), { name: 'Design Review 4' }, { collectionId: acme }, review(5)]
  const takenOut = seedTranscripts(cloud, mara, seeded).at(-1)
  await cloud.call(mara, 'DELETE', `/projects/${corp}/recordings/${takenOut?.mediaId}`)

  const { merges, rules } = await inbox()
  // Acme has one recording and Acme Corp three. They share none, so the likeness of the names is
  // the only reason.
  expect(merges).toMatchObject([{ reason: 'similar_name', shared: 0, intoId: corp }])
  expect(rules).toMatchObject([
    { projectId: corp, kind: 'title_contains', value: 'Design review', matched: 3, wouldFile: 1 },
  ])
  const accept = (path: string, key = '') => answer(path, { key, decision: 'accepted' })
  expect((await accept('rules', rules[0]?.key)).body).toMatchObject({ decision: 'accepted', filed: 1 })
  // The merge moves the one recording that Acme holds.
  expect((await accept('merges', merges[0]?.key)).body).toMatchObject({
    into: { id: corp, name: 'Acme Corp' },
    moved: 1,
  })
  expect(await inbox()).toMatchObject({ merges: [], rules: [] })
  // A key that no present card has is refused, not ignored.
  expect((await accept('merges', 'merge:a:b')).body).toMatchObject({ code: 'SUGGESTION_CHANGED' })
})

test('the last voice without a name is the last guest without a voice', async () => {
  const { cloud, mara, inbox, answer, speakers } = await library()
  // The first recording has two guests, one named voice and two voices, so Ewa is the one left for
  // voice B. In the second nobody is named: two guests and two voices could be matched either way,
  // so there is no card.
  const [recording] = seedTranscripts(cloud, mara, [
    { attendeeNames: ['Mara Lindqvist', 'Ewa Nowak <ewa@x.example>'], speakers: speakers('Mara Lindqvist', null) },
    { attendeeNames: ['Ewa Nowak', 'Jan Kos'], speakers: speakers(null, null) },
  ])
  const cards = async () => (await inbox()).speakers
  const [card, ...others] = await cards()
  expect(others).toEqual([])
  // The address in the invitation isn't part of the suggested name. The sample has 19 characters,
  // one short of a telling line, and is used because voice B has no longer one.
  expect(card).toMatchObject({
    transcriptId: recording?.id,
    suggestions: [
      { speakerId: 's1', label: 'B', name: 'Ewa Nowak', sample: { atSec: 2.6, text: 'March works for me.' } },
    ],
  })
  const path = `speakers/${recording?.id}/${card?.suggestions[0]?.id}`
  const { body } = await answer(path, { decision: 'accepted' })
  expect(body).toMatchObject({ id: card?.suggestions[0]?.id, status: 'accepted', renamed: true })
  // With both voices named, the named voices are no longer one fewer than the guests, and the card
  // goes away.
  expect(await cards()).toEqual([])
  // Unlike a title, a guess can't be accepted twice, as it no longer exists after the first
  // answer.
  expect((await answer(path, { decision: 'accepted' })).body).toMatchObject({ code: 'SUGGESTION_CHANGED' })
})
