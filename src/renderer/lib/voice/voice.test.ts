import { cache } from '@bridge/namespaces/cache'
import { offlineQueue } from '@bridge/namespaces/offline/queue'
import { offlineVoice } from '@bridge/namespaces/offline/voice'
import { syncScope } from '@bridge/namespaces/sync-scope'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { deferred } from '@shared/deferred'
import { fakeCloud, json, storeSession, unreachable } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { expect, test } from 'vitest'
import { firstNameFromProfile, ownSampleRows, readSelfSamples, readVoiceProfiles } from './profiles'
import { getVoicePurpose, setVoicePurpose } from './purpose'
import { setLocalVoiceOptIn } from './queries'
import { addSelfVoiceSample, askForVoice, deleteVoiceProfile, getSameVoicePairs, getVoiceProfiles } from './requests'
import { findUnnamedVoices, nameUnnamedVoices } from './unnamed-voices'

const VOICES = '/api/v1/voice-profiles'

test('what the service leaves out of the voice state counts as off', () => {
  expect(readVoiceProfiles({ enabled: true })).toEqual({
    enabled: true,
    askEnabled: false,
    askEmailEnabled: false,
    inPersonEnabled: false,
    consentVersion: 'voice-consent-2026-10-02',
    self: null,
    people: [],
    named: [],
  })
  const off = { enabled: false, unnamedVoices: true, askEmailEnabled: true, ownerFirstName: null, consentVersion: 'v' }
  expect(readVoiceProfiles(off)).toMatchObject({ askEmailEnabled: false, ownerFirstName: null, consentVersion: 'v' })
  expect(readVoiceProfiles(off)).not.toHaveProperty('unnamedVoices')
  const consentVersions = ['voice-consent-2026-11-06', 'voice-consent-2026-11-08']
  expect(readVoiceProfiles({ consentVersions }).consentVersion).toBe('voice-consent-2026-11-08')
})

test('own samples are read one by one, and the newest follows the main one', () => {
  const damaged = { id: 'a', matchCount: 3.7, inputLabel: '  ', source: 'phone', deviceClass: 'watch' }
  expect(readSelfSamples([{ id: '' }, damaged])).toEqual([
    { id: 'a', createdAt: '', lastMatchedAt: null, source: 'device', deviceClass: 'computer', matchCount: 3 },
  ])
  const sample = (id: string, createdAt: string) => ({ id, createdAt, lastMatchedAt: null, source: 'device' as const })
  const selfSamples = [sample('old', '2026-11-10'), sample('new', '2026-11-11')]
  expect(ownSampleRows({ self: sample('main', ''), selfSamples }).map(({ id }) => id)).toEqual(['main', 'new', 'old'])
  expect(ownSampleRows({ self: null, selfSamples })).toEqual([])
})

test.each([
  { names: ['ada@example.com', 'Ada  Lovelace'], first: 'Ada' },
  { names: [' Élodie Martin', 'x'], first: 'Élodie' },
  { names: ['User', '42'], first: null },
])('$names are called $first', ({ names, first }) => {
  expect(firstNameFromProfile(...names)).toBe(first)
})

test('a service without voices has none, and a failure is told', async () => {
  await storeSession()
  const cloud = fakeCloud()
  cloud.answer(`GET ${VOICES}`, json({ error: 'Not found' }, 404))
  expect(await getVoiceProfiles()).toMatchObject({ enabled: false, people: [] })
  expect(await getSameVoicePairs()).toEqual([])
  cloud.answer(`GET ${VOICES}`, json({ error: 'down' }, 503))
  await expect(getVoiceProfiles()).rejects.toMatchObject({ status: 503 })
  const person = (key: string) => ({ key, name: 'Ann', profileId: key })
  const pairs = [{ a: person('a'), b: person('a') }, { a: person('a') }, { a: person('a'), b: person('b') }]
  cloud.answer(`GET ${VOICES}`, json({ pairs }))
  expect(await getSameVoicePairs()).toEqual(pairs.slice(2))
})

test('a sample is sent with the words that were agreed to', async () => {
  await storeSession()
  const cloud = fakeCloud()
  cloud.answer(`POST ${VOICES}/self/samples`, json({ id: 'new' }), json({}))
  const sample = new Blob(['sound'], { type: 'audio/mp4' })
  const send = () => addSelfVoiceSample(sample, { locale: 'de', consentVersion: 'v3', deviceClass: 'computer' })
  await send()
  const form = [...(await (cloud.requestsOf('POST')[0] as Request).formData())]
  expect(form.slice(1)).toEqual([
    ['consentVersion', 'v3'],
    ['consentAccepted', 'true'],
    ['locale', 'de'],
    ['deviceClass', 'computer'],
  ])
  expect(form[0]).toMatchObject(['audio', { name: 'voice-sample.m4a' }])
  await expect(send()).rejects.toThrow('without an id')
})

test('a request for a voice names a person only of People, and says when they may be e-mailed again', async () => {
  await storeSession()
  const cloud = fakeCloud()
  const again = { code: 'EMAIL_RECENTLY_SENT', retryAfter: '2026-12-05' }
  const created = { id: 'ask', url: 'https://quorvel.test/v/1' }
  cloud.answer(`POST ${VOICES}/invites`, json(created), json({}, 429), json(again, 409), json({ id: 'ask' }))
  const ask = () => askForVoice({ name: 'Bo', reason: 'general', send: 'link', newPerson: true })
  expect(await ask()).toEqual({ ...created, expiresAt: '', emailed: false, shareText: created.url })
  expect(await cloud.requestsOf('POST')[0]?.json()).toEqual({ name: 'Bo', reason: 'general', send: 'link' })
  await expect(ask()).rejects.toMatchObject({ name: 'VoiceAskError', code: 'DAILY_LIMIT', status: 429 })
  await expect(ask()).rejects.toMatchObject(again)
  await expect(ask()).rejects.toThrow('request without a link')
})

test('a voice is deleted once the service repeats its id, or no longer knows it', async () => {
  await storeSession()
  const cloud = fakeCloud()
  cloud.answer(`DELETE ${VOICES}/`, json({ id: 'a' }), json({ error: 'Not found' }, 404), json({}))
  await deleteVoiceProfile('a', 'cancelled')
  expect(cloud.requestsOf('DELETE')[0]?.url).toMatch(/\/a\?reason=cancelled$/)
  await deleteVoiceProfile('a')
  await expect(deleteVoiceProfile('a')).rejects.toThrow('did not confirm')
})

test('a purpose that the account did not take counts for more than its older answer, and is sent again', async () => {
  await storeSession()
  await pushCurrentUserToMain('mara')
  const cloud = fakeCloud()
  const profile = { id: 'mara', voicePurpose: 'captions', voicePurposeChosen: true }
  cloud.answer('GET /profiles/me', json({ profile }))
  cloud.answer('PATCH /profiles/me', unreachable, json({ profile }))
  expect(await getVoicePurpose()).toEqual({ purpose: 'captions', chosen: true })
  await setVoicePurpose('notes')
  expect(await getVoicePurpose()).toEqual({ purpose: 'notes', chosen: true })
  await expect.poll(() => cloud.requestsOf('PATCH')).toHaveLength(2)
  expect(await cloud.requestsOf('PATCH')[1]?.json()).toEqual({ voice_purpose: 'notes' })
  // From now on another computer's answer holds again.
  await expect.poll(() => getVoicePurpose()).toEqual({ purpose: 'captions', chosen: true })
})

test('a purpose that is chosen while the account is being read counts, and is sent', async () => {
  await storeSession()
  await pushCurrentUserToMain('mara')
  const cloud = fakeCloud()
  const { promise: reply, resolve: answer } = deferred<Response>()
  cloud.answer('GET /profiles/me', () => reply)
  cloud.answer('PATCH /profiles/me', unreachable)
  const reading = getVoicePurpose()
  await expect.poll(() => cloud.requestsOf('GET')).toHaveLength(1)
  await setVoicePurpose('captions')
  answer(Response.json({ profile: { id: 'mara', voicePurpose: 'notes', voicePurposeChosen: true } }))
  expect(await reading).toEqual({ purpose: 'captions', chosen: true })
  await getVoicePurpose()
  await expect.poll(() => cloud.requestsOf('PATCH')).toHaveLength(2)
})

test('voices of recordings kept here are neither listed nor sent', async () => {
  await storeSession()
  const cloud = fakeCloud()
  const member = (transcriptId: string) => ({ transcriptId, mediaId: `m-${transcriptId}`, speakerId: 's' })
  const groups = [
    { id: 'g', members: [member('moved'), member('shared')] },
    { id: 'h', members: [member('private')] },
  ]
  cloud.answer(`GET ${VOICES}/unnamed-voices`, json({ enabled: true, groups }))
  cloud.answer(`POST ${VOICES}/unnamed-voices/name`, json({ name: 'Bo', renamed: 1 }), json({ name: 'Bo', renamed: 0 }))
  await expect(findUnnamedVoices()).rejects.toThrow('could not be read')

  const kept = { cloud_sync_opted_out: 1, server_transcript_id: null, server_media_id: 'm-moved' }
  fakeDesktop.handle(offlineQueue.listAllForUser, () => ({ ok: true as const, rows: [kept] as never, online: true }))
  fakeDesktop.handle(syncScope.listPending, () => ({ ok: true as const, rows: [] }))
  fakeDesktop.handle(cache.getTranscripts, () => [{ id: 'private', syncScope: 'private' }])
  const [found, ...others] = (await findUnnamedVoices()).groups
  expect(found?.members.map(({ transcriptId }) => transcriptId)).toEqual(['shared'])
  expect(others).toEqual([])

  const all = [member('moved'), member('shared')] as never
  expect(await nameUnnamedVoices(all, { kind: 'you' })).toMatchObject({ renamed: 1, sample: 'none' })
  expect(await cloud.requestsOf('POST')[0]?.json()).toEqual({
    members: [{ transcriptId: 'shared', speakerId: 's' }],
    target: { kind: 'you' },
  })
  await expect(nameUnnamedVoices(all, { kind: 'you' })).rejects.toThrow('no speaker was named')
  await expect(nameUnnamedVoices([member('private')] as never, { kind: 'you' })).rejects.toThrow('every recording')

  const flip = { resourceType: 'transcript', resourceId: 'shared', fromScope: 'text', toScope: 'local' } as const
  fakeDesktop.handle(syncScope.listPending, () => ({ ok: true as const, rows: [flip] }))
  await expect(findUnnamedVoices()).rejects.toThrow('has not reached the server')
})

test('the caller learns that this computer did not keep the choice to look for voices', async () => {
  const settings = { optedIn: true, chosen: true, defaultOnNoticeDue: false, available: true, enrolled: true }
  fakeDesktop.handle(offlineVoice.setOptIn, () => ({ ...settings, thresholds: null }))
  expect(await setLocalVoiceOptIn(true)).toBe(true)
  fakeDesktop.handle(offlineVoice.setOptIn, () => {
    throw new Error('The disk is full')
  })
  expect(await setLocalVoiceOptIn(true)).toBe(false)
})
