import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import type { HeartbeatReply, StreamingSessionReply } from '@shared/cloud/live'
import type { FinalizedMeeting, MeetingSavedReply } from '@shared/cloud/meetings'
import { type ControlFrame, PCM_BYTES_PER_MS, type StreamFrame, type TurnFrame } from '@shared/cloud/relay'
import type { TranscriptReply } from '@shared/cloud/transcripts'
import { type Seconds, toMilliseconds } from '@shared/time/durations'
import { startTestCloud } from '@test/fixtures/cloud'
import { watchRelay } from '@test/fixtures/cloud/watch-relay'
import { speech } from '@test/fixtures/engines'
import { writeModelsSource } from '@test/fixtures/models-source'
import { wordErrors } from '@test/fixtures/speech-scores'
import { expect, onTestFinished, test } from 'vitest'
import { WebSocket } from 'ws'

const SLOWLY = { timeout: 150_000 }
const SPOKEN = speech.people.truth.segments.slice(0, 2)
const PEOPLE = readFileSync(speech.people.path).subarray(WAV_HEADER_BYTES)
const soundOf = (start: Seconds, end: Seconds) =>
  PEOPLE.subarray(toMilliseconds(start) * PCM_BYTES_PER_MS, toMilliseconds(end) * PCM_BYTES_PER_MS)
const SOUND = soundOf(0, (SPOKEN.at(-1)?.end ?? 0) + 0.2)

type Frame = Partial<Record<'type' | 'event' | 'resumeToken', string>> & (StreamFrame | ControlFrame)

function connect(relayUrl: string, query = '', origin = 'http://app.localhost') {
  const socket = new WebSocket(`${relayUrl}&${query}`, { origin })
  onTestFinished(() => socket.terminate())
  const frames: Frame[] = []
  socket.on('message', (data) => frames.push(JSON.parse(data.toString())))
  const closed = new Promise((resolve) => socket.on('close', resolve).on('error', () => {}))
  const streamFrames = () => frames.filter((frame) => frame.type)
  return {
    frames,
    closed,
    streamFrames,
    finalTurns: () => frames.filter((frame): frame is TurnFrame => 'end_of_turn' in frame && frame.end_of_turn),
    async firstFrame(): Promise<Frame | undefined> {
      if (frames.length === 0) await once(socket, 'message')
      return frames[0]
    },
    sendSound(pcm: Buffer): void {
      for (let at = 0; at < pcm.length; at += 3200) socket.send(pcm.subarray(at, at + 3200))
    },
    send: (type: string) => socket.send(JSON.stringify({ type })),
  }
}

const rejoinQuery = (token = '', frames = 1) => `resume_token=${token}&resume_protocol=1&resume_frames=${frames}`

async function startSession({ withModels = false } = {}) {
  const cloud = await startTestCloud()
  if (withModels) writeModelsSource(cloud.modelsSource)
  const [mara, jonas] = await cloud.createTwoAccounts()
  const session = (await cloud.call<StreamingSessionReply>(mara, 'POST', '/streaming/session', { language: 'en' })).body
  const post = <Reply>(action: string, body = {}, account = mara) =>
    cloud.call<Reply>(account, 'POST', `/streaming/session/${session.sessionId}/${action}`, body)
  return { cloud, mara, jonas, session, post, line: watchRelay(cloud) }
}

/** Saves a meeting in whose two streams somebody was called "A". Returns its speakers. */
async function saveTwoStreams({ cloud, mara, session }: Awaited<ReturnType<typeof startSession>>) {
  const segments = ['0:A', '1:A'].map((speaker, start) => ({ start, end: start + 1, text: 'Yes.', speaker }))
  const nothing = { attendees: [], notes: '', speakerMap: {}, sources: {}, templateId: null, projectId: null }
  const meeting: FinalizedMeeting = { ...nothing, meetingSessionId: 'm', title: 'Call', segments }
  const body = new FormData()
  body.append('meeting', JSON.stringify(meeting))
  body.append('sessionId', session.sessionId)
  const headers = { Authorization: `Bearer ${cloud.signIn(mara).access_token}` }
  const url = `${cloud.url}/api/v1/protected/meetings/finalizeMeetingNotes`
  const { transcriptId }: MeetingSavedReply = await (await fetch(url, { method: 'POST', headers, body })).json()
  const { transcript } = (await cloud.call<TranscriptReply>(mara, 'GET', `/transcripts/${transcriptId}`)).body
  return transcript.speakers.map(({ label }) => label)
}

test.each([
  { recognizer: 'pocketsphinx', withModels: false, wrongShare: 0.6 },
  { recognizer: 'whisper', withModels: true, wrongShare: 0.3 },
])(
  '$recognizer writes down a stream that is cut and rejoined, each word once',
  SLOWLY,
  async ({ withModels, wrongShare }) => {
    const { session, line } = await startSession({ withModels })
    const half = Math.round(SOUND.length / 6400) * 3200
    const first = connect(session.relayUrl)
    const token = (await first.firstFrame())?.resumeToken
    first.sendSound(SOUND.subarray(0, half))
    await expect.poll(() => line.readPcm().length).toBe(half)
    const mend = line.cut()
    expect([await first.closed, await connect(session.relayUrl).closed]).toEqual([1006, 1006])
    mend()

    // As a page that got only `Begin`.
    const second = connect(session.relayUrl, rejoinQuery(token))
    expect(await second.firstFrame()).toMatchObject({ event: 'resumed', replayFromSeq: 2, forwardedBytes: half })
    second.sendSound(SOUND.subarray(half))
    second.send('Terminate')
    expect(await second.closed).toBe(1000)

    const turns = second.finalTurns()
    expect(turns.map((turn) => turn.turn_order)).toEqual([...turns.keys()])
    const { words, errors } = wordErrors(
      SPOKEN,
      turns.map(({ transcript: text }) => ({ text })),
    )
    expect(errors / words).toBeLessThan(wrongShare)
    expect(Math.abs((turns.at(-1)?.words.at(-1)?.end ?? 0) - toMilliseconds(SPOKEN.at(-1)?.end ?? 0))).toBeLessThan(
      1000,
    )
    expect(second.frames.filter((frame) => !('revisions' in frame)).slice(-2)).toMatchObject([
      { event: 'progress', transcribedBytes: SOUND.length },
      { type: 'Termination', audio_duration_seconds: SOUND.length / 32_000 },
    ])
  },
)

test('each voice has a letter of its own, without a pause too, and keeps it in the next stream', SLOWLY, async () => {
  const started = await startSession({ withModels: true })
  const { session } = started
  async function speak(sound: Buffer, relayUrl = session.relayUrl) {
    const live = connect(relayUrl)
    await live.firstFrame()
    live.sendSound(sound)
    live.send('Terminate')
    expect(await live.closed).toBe(1000)
    expect(live.streamFrames().at(-1)?.type).toBe('Termination')

    const letters = new Map<number, string | undefined>()
    for (const frame of live.streamFrames()) {
      const turns = 'revisions' in frame ? frame.revisions : 'end_of_turn' in frame ? [frame] : []
      for (const { turn_order, speaker_label } of turns) letters.set(turn_order, speaker_label)
    }
    const turns = live.finalTurns()
    expect(turns.map((turn) => turn.turn_order)).toEqual([...turns.keys()])
    return (text: string) => letters.get(turns.find(({ transcript }) => transcript.includes(text))?.turn_order ?? -1)
  }

  // The operator, the reader, and at once the operator again.
  const letterOf = await speak(Buffer.concat([soundOf(0, 18.38), soundOf(19.18, 26)]))
  expect(['participant', 'leisure', 'sorry', 'folder'].map(letterOf)).toEqual(['A', 'B', 'A', 'A'])
  const laterLetterOf = await speak(soundOf(10.9, 26))
  expect(['leisure', 'folder'].map(laterLetterOf)).toEqual(['B', 'A'])

  expect(await saveTwoStreams(started), 'one speaker, not one of each stream').toEqual(['0:A'])
  expect(await saveTwoStreams(await startSession()), 'nobody knows whether it was one voice').toEqual(['0:A', '1:A'])

  const { session: withOneVoice } = await startSession({ withModels: true })
  const onlyLetterOf = await speak(soundOf(10.9, 26), `${withOneVoice.relayUrl}&max_speakers=1`)
  expect(['leisure', 'folder'].map(onlyLetterOf)).toEqual(['A', 'A'])
})

test('a rejoin takes over from a stale socket, and is refused once the stream is retired, replaced or expired', async () => {
  const { cloud, session, post, line } = await startSession()
  const isStale = async () => (await post<HeartbeatReply>('heartbeat')).body.streamStale
  const rejoin = async (token?: string, frames?: number) =>
    (await connect(session.relayUrl, rejoinQuery(token, frames)).firstFrame())?.event
  const begin = async () => (await connect(session.relayUrl).firstFrame())?.resumeToken

  const first = connect(session.relayUrl)
  const token = (await first.firstFrame())?.resumeToken
  expect(await isStale()).toBe(false)
  cloud.advanceClock(30_000)
  expect(await isStale()).toBe(true)
  first.send('ForceEndpoint')
  await expect.poll(isStale).toBe(false)
  expect([await rejoin(token, 9), await rejoin(token), await first.closed]).toEqual([
    'resume_rejected',
    'resumed',
    1006,
  ])
  await post('relay-retire', { token })
  expect(await rejoin(token)).toBe('resume_rejected')

  const replaced = await begin()
  cloud.service.relay.parkMs = 1
  const expiring = await begin()
  expect(await rejoin(replaced)).toBe('resume_rejected')
  line.cut()()
  await expect
    .poll(async () => await rejoin(expiring).finally(() => line.cut()()), { interval: 100 })
    .toBe('resume_rejected')
})

test('only its own device reaches a session, and nobody after a discard', async () => {
  const { cloud, mara, jonas, session, post } = await startSession()
  expect(await connect(session.relayUrl, '', 'https://example.com').closed).toBe(1006)
  expect(await connect(session.relayUrl.replace('key=', 'key=x')).closed).toBe(1008)
  for (const action of ['heartbeat', 'pcm-beacon', 'discard']) expect((await post(action, {}, jonas)).status).toBe(404)

  const live = connect(session.relayUrl)
  await live.firstFrame()
  expect([(await post('discard')).status, (await post('discard')).status]).toEqual([200, 200])
  expect([await live.closed, await connect(session.relayUrl).closed]).toEqual([3005, 3005])
  expect(await post('state-heartbeat')).toMatchObject({ status: 410, body: { code: 'SESSION_DISCARDED' } })
  cloud.revokeSessions(mara)
  expect(await connect(session.relayUrl).closed).toBe(1008)
})

test('without models it says what to install for another language and for translation', async () => {
  const { cloud, mara, session, post } = await startSession()
  const create = async (language: string) => (await cloud.call(mara, 'POST', '/streaming/session', { language })).body
  expect(await create('de')).toMatchObject({
    error: 'LANGUAGE_NOT_LIVE',
    message: expect.stringContaining('Local Mode'),
  })
  expect(await create('id')).toMatchObject({
    error: 'LANGUAGE_NOT_LIVE',
    message: expect.stringContaining('afterwards'),
  })
  expect(await create('multi')).toHaveProperty('sessionId')
  expect(session.translation).toEqual({ available: false, reason: 'no_model' })
  expect((await post('translation', { on: true })).body).toMatchObject({ error: 'TRANSLATION_NOT_AVAILABLE' })
})

test('the language model translates a turn of a running stream', SLOWLY, async () => {
  const { session, post } = await startSession({ withModels: true })
  const live = connect(session.relayUrl)
  await live.firstFrame()
  expect((await post('translation', { on: true, target: 'fr' })).body).toEqual({
    success: true,
    on: true,
    target: 'fr',
  })
  live.sendSound(SOUND.subarray(0, toMilliseconds(SPOKEN[0]?.end ?? 0) * PCM_BYTES_PER_MS))
  live.send('ForceEndpoint')
  await expect
    .poll(live.streamFrames, SLOWLY)
    .toContainEqual({ type: 'Translation', turn_order: 0, final_text: expect.stringMatching(/\w/) })
})
