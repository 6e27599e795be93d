import { settings } from '@bridge/namespaces/settings'
import { storeDecision } from '@renderer/lib/consent/state'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import type { StreamingSessionReply } from '@shared/cloud/live'
import { deferred } from '@shared/deferred'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { FakeRelaySocket, turnFrame } from '@test/pages/fake-relay-socket'
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { createCaptureState } from '../capture-state'
import { LiveStream } from './live-stream'

const TOKEN = 'a-token-of-the-relay'
const RESUMABLE = { event: 'resumable', resumeToken: TOKEN, parkMs: 45_000 }
const BEGIN = { type: 'Begin', id: 'stream' }
const TERMINATION = { type: 'Termination' }
const BYTES_PER_SECOND = 32_000
const SESSION_PATH = 'POST /streaming/session/s-1'
const SESSION: StreamingSessionReply = {
  sessionId: 's-1',
  relayUrl: 'wss://relay.example/live?key=k',
  settings: { language: 'en', speechModel: 'standard', keyterms: ['Mara'] },
  translation: { available: true, target: 'fr', on: false },
}

const progress = (seconds: number) => ({ event: 'progress', transcribedBytes: seconds * BYTES_PER_SECOND })
const resumed = (seconds: number, replayFromSeq = 2) => ({
  event: 'resumed',
  replayFromSeq,
  forwardedBytes: seconds * BYTES_PER_SECOND,
})
const chunks = (from: number, to: number) => Array.from({ length: to - from }, (_, index) => from + index)

beforeEach(
  () =>
    void vi.useFakeTimers({
      toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'performance', 'Date'],
    }),
)
afterEach(() => void vi.useRealTimers())

function createStream(session = SESSION) {
  const sockets: FakeRelaySocket[] = []
  const state = createCaptureState()
  const onFatalClose = vi.fn()
  const onUnsentRanges = vi.fn()
  const openSocket = (url: string) => sockets[sockets.push(new FakeRelaySocket(url)) - 1] as FakeRelaySocket
  const stream = new LiveStream(
    session,
    { openSocket, attendeeCount: 3 },
    { onChange: (changes) => Object.assign(state, changes), onFatalClose, onUnsentRanges },
  )
  onTestFinished(() => stream.close())
  let captured = 0
  /** Each chunk carries its number. */
  function speak(seconds: number): void {
    for (let count = 0; count < seconds * 10; count++) {
      vi.advanceTimersByTime(100)
      stream.sendPcm(new Int16Array(1600).fill(captured++))
    }
  }
  return {
    stream,
    state,
    sockets,
    onFatalClose,
    onUnsentRanges,
    speak,
    latest: () => sockets.at(-1) as FakeRelaySocket,
  }
}

async function connected(frames: object[] = [], session = SESSION) {
  const setup = createStream(session)
  const connecting = setup.stream.connect()
  const first = setup
    .latest()
    .open()
    .receive(BEGIN, ...frames)
  await connecting
  return { ...setup, first }
}

describe('the first connection', () => {
  test('fails when it is refused or takes too long, and is not tried again', async () => {
    for (const fail of [(socket: FakeRelaySocket) => socket.drop(), () => vi.advanceTimersByTime(10_000)]) {
      const { stream, latest, sockets, onFatalClose } = createStream()
      const connecting = stream.connect()
      fail(latest())
      await expect(connecting).rejects.toThrow('Check your internet connection')
      vi.advanceTimersByTime(60_000)
      expect(sockets.map(({ readyState }) => readyState)).toEqual([WebSocket.CLOSED])
      expect(onFatalClose).not.toHaveBeenCalled()
    }
  })

  test('carries the sound in order, also past a send that fails, and Stop ends it once', async () => {
    const { stream, first, speak, state } = await connected()
    expect(first.query).toMatchObject({ key: 'k', relay_resume: '1', max_speakers: '4' })
    speak(1)
    first.failsToSend = true
    speak(1)
    first.failsToSend = false
    speak(1)
    const stops = [stream.finish(), stream.finish()]
    first.receive(
      turnFrame(0, 'last words'),
      { type: 'SpeakerRevision', revisions: [{ turn_order: 0, speaker_label: 'B' }] },
      TERMINATION,
    )
    expect(await Promise.all(stops)).toEqual([[], []])
    expect(first.sent).toEqual([...chunks(0, 30), 'ForceEndpoint', 'Terminate'])
    expect(state.segments).toMatchObject([{ text: 'last words', speaker: 'B' }])
  })
})

describe('a lost socket', () => {
  test('is rejoined: no sound is missing or doubled, and the turns go on', async () => {
    const { stream, first, speak, latest, state } = await connected([
      RESUMABLE,
      turnFrame(0, 'we are', { isOpen: true }),
    ])
    speak(5)
    first.drop()
    speak(1)
    latest().drop()
    speak(19)
    expect(state).toMatchObject({ isReconnecting: true, reconnectAttempt: 3, partialTranscript: 'we are' })
    expect(latest().query).toMatchObject({
      resume_token: TOKEN,
      resume_frames: '2',
      resume_sent_bytes: '160000',
      resume_attempt: '3',
    })

    const second = latest().open().receive(resumed(4, 3), turnFrame(0, 'we are back'))
    speak(5)
    expect(second.sent).toEqual(chunks(40, 140))
    speak(20)
    expect(second.sent).toEqual(chunks(40, 500))
    expect(state).toMatchObject({ isReconnecting: false, segments: [{ turnOrder: 0, text: 'we are back' }] })
    const stop = stream.finish()
    second.receive(TERMINATION)
    expect(await stop).toEqual([])
  })

  test('without a token is replaced, and later words keep their true time', async () => {
    const { first, speak, latest, state } = await connected([{ ...RESUMABLE, resumeToken: '?' }])
    speak(29)
    first.receive(turnFrame(4, 'cut off here', { at: 28_000, isOpen: true })).drop(1012)
    speak(10)
    latest()
      .open()
      .receive(BEGIN, turnFrame(0, 'and on', { at: 10_200 }))
    vi.advanceTimersByTime(5000)
    expect(latest().sent).toEqual(chunks(290, 390))
    expect(state.partialTranscript).toBe('')
    expect(state.segments).toMatchObject([
      { turnOrder: 4, text: 'cut off here', start: 28_000 },
      { turnOrder: 100_000, text: 'and on', start: 39_200 },
    ])
  })

  test('for 90 s leaves the 30 s that could not be held to the save', async () => {
    const { stream, first, speak, latest, state, onUnsentRanges } = await connected([RESUMABLE])
    speak(10)
    first.receive(progress(10)).drop()
    speak(90)
    expect(latest().query).toMatchObject({ relay_resume: '1', retire_resume_token: TOKEN })
    latest().open()
    // A crash from here on must not lose them.
    expect(onUnsentRanges).toHaveBeenCalledExactlyOnceWith([{ startMs: 10_000, endMs: 40_000 }])
    stream.sendPcm(new Int16Array(1600).fill(1000))
    latest().receive(BEGIN, turnFrame(0, 'later on', { at: 500 }))
    const stop = stream.finish()
    expect(latest().sent).toEqual([...chunks(400, 1001), 'ForceEndpoint', 'Terminate'])

    // A minute of sound needs longer than the usual 3 s.
    await vi.advanceTimersByTimeAsync(30_000)
    latest().receive(turnFrame(1, 'in time', { at: 59_000 }), TERMINATION)
    expect(await stop).toEqual([{ startMs: 10_000, endMs: 40_000 }])
    expect(state.segments.map(({ start }) => start)).toEqual([40_500, 99_000])
  })

  test.each([
    ['is refused', { event: 'resume_rejected', reason: 'gone', code: 'not_parked' }, [], 2, []],
    ['is refused with words outstanding', { event: 'resume_rejected' }, [progress(3)], 2, [3000]],
    ['names frames that never came', resumed(4, 9), [], 2, [4000]],
    ['names bytes that were never sent', resumed(6), [], 2, []],
    ['would leave a gap in the stream', resumed(4), [{ ...RESUMABLE, parkMs: 600_000 }], 59.5, [4000]],
  ])('gets a new stream when the rejoin %s', async (_, answer, frames, cutSeconds, unsentFrom) => {
    const { stream, first, speak, latest } = await connected([RESUMABLE, ...frames])
    speak(5)
    first.drop()
    speak(cutSeconds)
    const rejoin = latest().open().receive(answer)
    vi.advanceTimersByTime(1000)
    latest().open()
    const stop = stream.finish()
    latest().receive(TERMINATION)
    expect([rejoin.sent, latest().sent[0], latest().query.retire_resume_token]).toEqual([[], 50, TOKEN])
    expect(await stop).toEqual(unsentFrom.map((startMs) => ({ startMs, endMs: 5000 })))
  })

  test('is replaced more and more slowly while every new stream fails at once', async () => {
    const { latest, sockets, speak } = await connected()
    function secondsUntilReplaced(): number {
      const [count, droppedAt] = [sockets.length, performance.now()]
      latest().drop(1011)
      vi.advanceTimersToNextTimer()
      expect(sockets).toHaveLength(count + 1)
      latest().open()
      return (performance.now() - droppedAt) / 1000
    }
    expect(Array.from({ length: 6 }, secondsUntilReplaced)).toEqual([1, 2, 4, 8, 16, 16])
    speak(30)
    expect(secondsUntilReplaced()).toBe(1)
  })

  test('that is only stale is closed before the rejoin, once in 30 s', async () => {
    const { stream, first, sockets, latest, state } = await connected([RESUMABLE])
    stream.forceReconnectForStaleStream()
    vi.advanceTimersByTime(1)
    first.receive(turnFrame(0, 'from the old socket'))
    latest().open().receive(resumed(0))
    stream.forceReconnectForStaleStream()
    vi.advanceTimersByTime(5000)
    expect(sockets.map(({ readyState }) => readyState)).toEqual([WebSocket.CLOSED, WebSocket.OPEN])
    expect(state.segments).toEqual([])
  })

  test('at Stop has its parked stream retired, and the held sound is reported', async () => {
    const cloud = fakeCloud()
    await storeSession()
    const retired = new Promise((resolve) =>
      cloud.answer(`${SESSION_PATH}/relay-retire`, async (request) => {
        resolve(await request.json())
        return Response.json({})
      }),
    )
    const { stream, first, speak, sockets } = await connected([RESUMABLE])
    speak(5)
    first.bufferedAmount = BYTES_PER_SECOND
    first.drop()
    speak(2)
    expect(await stream.finish()).toEqual([{ startMs: 4000, endMs: 7000 }])
    expect(await retired).toEqual({ token: TOKEN })
    vi.advanceTimersByTime(60_000)
    expect(sockets).toHaveLength(2)
  })
})

test('a Stop that gets no Termination keeps the settled words and reports the sound after them', async () => {
  const { stream, first, speak, state } = await connected()
  speak(8)
  first.receive(turnFrame(0, 'half a wo', { at: 5100, isOpen: true }), progress(5.7))
  const stop = stream.finish()
  await vi.advanceTimersByTimeAsync(3000)
  expect(await stop).toEqual([{ startMs: 5700, endMs: 8000 }])
  expect([state.transcript, first.readyState]).toEqual(['half a', WebSocket.CLOSED])
})

test.each([
  [3005, 'Maximum session duration reached', 'The recording reached the longest time'],
  [3005, 'Something else', 'Something else'],
  [1008, 'rate limit', 'Too many live recordings'],
  [1008, 'Rate', 'refused this recording'],
  [1000, '', 'Live transcription has ended'],
  [4000, '', 'The connection was lost.'],
])('the close %i "%s" ends a recording, but not a paused one', async (code, reason, message) => {
  const { stream, first, speak, latest, sockets, onFatalClose } = await connected([RESUMABLE])
  speak(1)
  stream.pause()
  stream.pause()
  first.drop(code, reason)
  vi.advanceTimersByTime(60_000)
  expect([first.sent.slice(10), sockets.length]).toEqual([['ForceEndpoint'], 1])
  stream.resume()
  speak(1)
  latest().open()
  speak(1)
  expect(latest().sent).toEqual(chunks(10, 30))
  expect(onFatalClose).not.toHaveBeenCalled()

  latest().drop(code, reason)
  vi.advanceTimersByTime(60_000)
  expect(onFatalClose).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(message))
  expect(sockets).toHaveLength(2)
})

test('a stream that was terminated in a pause still revises its own turns, and each stream gets the keyterms', async () => {
  const session = { ...SESSION, settings: { ...SESSION.settings, speechModel: 'high-accuracy' as const } }
  const { stream, first, latest, state } = await connected([turnFrame(0, 'one two')], session)
  stream.pause()
  stream.sendTerminate()
  stream.resume()
  vi.advanceTimersByTime(1)
  latest().open().receive(BEGIN, turnFrame(0, 'three four'))
  first.receive({ type: 'SpeakerRevision', revisions: [{ turn_order: 0, speaker_label: 'C' }] })
  vi.advanceTimersByTime(2000)
  expect(state.segments.map(({ speaker }) => speaker)).toEqual(['C', 'A'])
  expect([first.sent[0], first.readyState, latest().sent]).toEqual([
    'UpdateConfiguration',
    WebSocket.CLOSED,
    ['UpdateConfiguration'],
  ])
})

test('translation follows its toggle, which replaces the socket on Resume when the cloud asks for it', async () => {
  const cloud = fakeCloud()
  await storeSession()
  const { stream, first, latest, sockets } = await connected([RESUMABLE, { final_text: 'before any turn' }])
  const captions = (mode: 'replace' | 'under') =>
    stream.translation.apply(stream.segments, mode).map(({ text }) => text)

  cloud.answer(`${SESSION_PATH}/translation`, json({ error: 'TRANSLATION_OFF' }, 403))
  expect(await stream.translation.set(true)).toEqual({ ok: false, notice: 'off' })
  cloud.answer(`${SESSION_PATH}/translation`, json({ success: true, on: true, target: 'fr', reconnect: true }))
  stream.pause()
  expect(await stream.translation.set(true)).toEqual({ ok: true })
  vi.advanceTimersByTime(5000)
  expect(sockets).toHaveLength(1)
  stream.resume()
  vi.advanceTimersByTime(1000)
  expect([first.sent.at(-1), latest().query.relay_resume]).toEqual(['Terminate', '1'])

  latest().open().receive(turnFrame(0, 'Good morning'), { final_text: 'Bonjour' }, turnFrame(1, 'How are you'))
  latest().receive({ final_text: 'à tous ', turn_order: 0 }, { final_text: ' ' })
  expect(captions('replace')).toEqual(['Bonjour à tous', 'How are you'])
  expect(captions('under')).toEqual(['Good morning', 'Bonjour à tous', 'How are you'])

  cloud.answer(`${SESSION_PATH}/translation`, json({ success: true, on: true, target: 'de' }))
  await stream.translation.set(true, 'de')
  expect(stream.translation.state).toMatchObject({ on: true, target: 'de', pending: false, notice: null })
  expect(captions('replace')).toEqual(['Good morning', 'How are you'])
  const late = stream.translation.set(false)
  stream.close()
  expect(await late).toEqual({ ok: false, notice: 'failed' })
})

test('translation ends once the person has blocked cloud AI, in whichever window', async () => {
  const cloud = fakeCloud()
  await storeSession()
  await pushCurrentUserToMain('mara')
  const { stream } = await connected()
  const replies = [true, false].map((on) => json({ success: true, on, target: 'fr' }))
  cloud.answer(`${SESSION_PATH}/translation`, ...replies)
  await stream.translation.set(true)
  await storeDecision('granted')
  await storeDecision('denied')
  await expect.poll(() => stream.translation.state?.on).toBe(false)
  const requests = cloud.requestsOf(`${SESSION_PATH}/translation`)
  expect(await Promise.all(requests.map((request) => request.json()))).toEqual([{ on: true }, { on: false }])
})

test('translation ends after a block that was not stored, came during a toggle, and met a failed request', async () => {
  const cloud = fakeCloud()
  await storeSession()
  await pushCurrentUserToMain('mara')
  await storeDecision('granted')
  const { stream } = await connected()
  const turnedOn = deferred<Response>()
  const noticesMeanwhile: unknown[] = []
  const turnedOff = () => {
    noticesMeanwhile.push(stream.translation.state?.notice)
    return Response.json({ success: true, on: false, target: 'fr' })
  }
  cloud.answer(`${SESSION_PATH}/translation`, () => turnedOn.promise, json({}, 503), turnedOff)
  const toggle = stream.translation.set(true)
  fakeDesktop.handle(settings.set, () => Promise.reject(new Error('disk full')))
  await expect(storeDecision('denied')).rejects.toThrow('disk full')
  turnedOn.resolve(Response.json({ success: true, on: true, target: 'fr' }))
  expect(await toggle).toEqual({ ok: true })
  const isOnLater = () => vi.advanceTimersByTimeAsync(5000).then(() => stream.translation.state?.on)
  await expect.poll(isOnLater).toBe(false)
  expect(cloud.requestsOf(`${SESSION_PATH}/translation`)).toHaveLength(3)
  // An alert that vanished and came back would be read out at every try.
  expect([noticesMeanwhile, stream.translation.state?.notice]).toEqual([['failed'], null])
})
