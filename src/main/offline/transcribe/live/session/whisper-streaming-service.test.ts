/*
 * Runs the streaming service against fake engines and checks the turns, events and clean-up that
 * come out. The sound is synthetic: a loud second carries its own number in its level, and the
 * fake engines read the WAV file back and answer with that number as a word, so lost, doubled or
 * shifted audio shows up in the text. `setUp` builds the service and the helpers that send sound
 * and collect turns. Without a word decoder the same set-up runs the segment path. The last test
 * drives the turn splitter directly.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import type { WhisperTranscriber } from '@node/speech/transcriber'
import { SAMPLING_RATE } from '@node/speech/window-wav'
import { parseWhisperServerWords } from '@node/speech/words/parse-words'
import type { WordDecodeResult, WordDecoder } from '@node/speech/words/word-decoder'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import { deferred } from '@shared/deferred'
import type { WhisperStreamingTurnEvent } from '@shared/recordings/live-events'
import { installFakeShell } from '@test/fixtures/shell'
import { waitUntil } from '@test/fixtures/wait-until'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { DECODE_DRAIN_TIMEOUT_MS, MAX_BACKLOG_SEC } from './live-path'
import { WhisperStreamingService } from './whisper-streaming-service'
import { MAX_CONSECUTIVE_DECODE_FAILURES } from './word-path'
import { WordTurns } from './word-turns'

const LOUD = 3000
const DECODE_LIMIT_MS = 20_000
/**
 * Plays a decode that hangs. It never settles, so a test that gets past it shows that the wait was
 * limited.
 */
const NEVER = new Promise<never>(() => {})

/** Each second of test sound has its number as its level, and is heard as the word "w<number>". */
function hear(wavPath: string): WordDecodeResult {
  // Copied so that `.buffer` holds the samples alone; the subarray's own buffer would still
  // include the header.
  const pcm = new Int16Array(new Uint8Array(readFileSync(wavPath).subarray(WAV_HEADER_BYTES)).buffer)
  const seconds = Array.from({ length: Math.floor(pcm.length / SAMPLING_RATE) }, (_, second) => second)
  const words = seconds.flatMap((second) => {
    // Read half a second in. A level of 3007 gives "w7", and a level of 0 is silence and gives no
    // word. A rest shorter than a second is not heard at all.
    const level = pcm[second * SAMPLING_RATE + SAMPLING_RATE / 2] ?? 0
    return level ? { text: `w${level - LOUD}`, start: second + 0.1, end: second + 0.6 } : []
  })
  return { ...parseWhisperServerWords(''), words, segmentEndTimes: seconds, language: 'en' }
}

function setUp({ hasWordDecoder = true } = {}) {
  const folder = installFakeShell().app.getFolder('userData')
  const [model = '', otherModel = ''] = ['small.bin', 'large.bin'].map((name) => join(folder, name))
  for (const path of [model, otherModel]) writeFileSync(path, '')
  const decoder = {
    load: vi.fn<WordDecoder['load']>(async () => {
      // A failing load is what makes the service fall back to the segment path.
      if (!hasWordDecoder) throw new Error('no engine')
    }),
    decodeWindowWords: vi.fn<WordDecoder['decodeWindowWords']>(async (path) => hear(path)),
    cancel: vi.fn(() => true),
    unload: vi.fn(async () => {}),
  }
  const transcribe = vi.fn<WhisperTranscriber['transcribe']>(async (path) => ({
    language: 'en',
    duration_seconds: 0,
    segments: hear(path).words.map((word) => ({ ...word, words: [] })),
  }))
  const activity = new LocalTranscriptionActivity()
  const service = new WhisperStreamingService({
    activity,
    wordDecoderFactory: () => decoder,
    createTranscriber: () => ({ load: async () => {}, unload: async () => {}, transcribe }),
    decodeLimitMs: () => DECODE_LIMIT_MS,
  })
  onTestFinished(() => service.dispose())
  const turns: WhisperStreamingTurnEvent[] = []
  const events = { termination: vi.fn(), error: vi.fn(), pace: vi.fn() }
  service.on('turn', (turn) => turns.push(turn))
  for (const name of ['termination', 'error', 'pace'] as const) service.on(name, events[name])

  let sentFrames = 0
  function send(seconds: number, { isSilent = false, sessionId = 'a' } = {}): void {
    // Ten frames of 1600 samples make a second. `sentFrames` runs on across calls and through
    // silence, so after 3 s of speech and 6 s of silence the next word is "w9".
    for (let frame = 0; frame < Math.round(seconds * 10); frame++, sentFrames++) {
      const pcm = new Int16Array(1600).fill(isSilent ? 0 : LOUD + Math.floor(sentFrames / 10))
      service.pushPcm(sessionId, new Uint8Array(pcm.buffer))
    }
  }
  const committed = () => turns.filter((turn) => turn.end_of_turn)
  return {
    ...{ service, decoder, transcribe, activity, turns, events, model, otherModel, send, committed },
    start: (language?: string, sessionId = 'a') => service.start({ sessionId, sttModelPath: model, language }),
    /** Sends a second at a time, and waits for its decode. */
    async speak(seconds: number, { isSilent = false } = {}) {
      // Partials and errors count as answers as well as commits, because a decode may yield one
      // without the other.
      const answers = () => turns.length + events.error.mock.calls.length
      for (let second = 0; second < seconds; second++) {
        const before = answers()
        send(1, { isSilent })
        await waitUntil('a decode', () => answers() > before)
      }
    },
    text: () =>
      committed()
        .map(({ transcript }) => transcript)
        .join(' '),
    leftovers: () => readdirSync(join(folder, 'temporary')),
  }
}

function words(from: number, to: number): string {
  return Array.from({ length: to - from }, (_, index) => `w${from + index}`).join(' ')
}

function useFakeTimeouts(): void {
  // Only these two are faked, so promises, `setImmediate` and file access go on for real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
}

describe('the word path', () => {
  test('commits what two decodes agree on, shows the rest as a partial, and flushes it at Stop', async () => {
    const { service, activity, turns, events, start, speak, send, leftovers } = setUp()
    await start('de_ch')
    await speak(2)
    expect(activity.isLiveLocalTranscriptionActive()).toBe(true)
    // Half a second more, too short for the fake engine to hear a word in it, yet part of the
    // duration of 2.5 s.
    send(0.5)

    // Both calls share one stop, hence the single termination event.
    const [termination] = await Promise.all([service.stop('a'), service.stop('a')])

    // "w0" is first a partial and then committed by the second decode, while "w1" waits for Stop.
    // The last event is an empty partial that starts at 1.6, where "w1" ends.
    expect(turns.map((turn) => [turn.turn_order, turn.end_of_turn, turn.transcript, turn.start])).toEqual([
      [1, false, 'w0', 0.1],
      [2, true, 'w0', 0.1],
      [3, false, 'w1', 1.1],
      [4, true, 'w1', 1.1],
      [5, false, '', 1.6],
    ])
    expect(termination).toMatchObject({ sessionId: 'a', audio_duration_seconds: 2.5, language: 'de' })
    expect(events.termination).toHaveBeenCalledOnce()
    expect(activity.isLocalTranscriptionActive()).toBe(false)
    await expect.poll(leftovers).toEqual([])
  })

  test('an engine that is far behind catches up in windows of the usual length, also after Stop', async () => {
    const { service, decoder, start, send, text } = setUp()
    let longestWindow = 0
    decoder.decodeWindowWords.mockImplementation(async (path) => {
      longestWindow = Math.max(longestWindow, hear(path).words.length)
      return hear(path)
    })
    // With timeouts frozen, a time limit built on them can't run out while two minutes of sound
    // are decoded.
    useFakeTimeouts()
    await start()
    send(120)
    await service.stop('a')
    expect(text()).toBe(words(0, 120))
    expect(longestWindow).toBeLessThanOrEqual(30)
  })

  test('an engine that is hopelessly behind skips ahead and says so', async () => {
    const { service, start, send, committed } = setUp()
    await start()
    send(MAX_BACKLOG_SEC + 20)
    await waitUntil('the marker', () => committed().length > 0)
    await service.stop('a')
    // The marker covers 0 to 610 s, and the next word is "w610" at 610.1: the skipped sound still
    // counts in the times.
    expect(committed()[0]).toMatchObject({ transcript: '[610 seconds could not be transcribed]', start: 0, end: 610 })
    expect(committed()[1]).toMatchObject({ transcript: expect.stringMatching(/^w610 /), start: 610.1 })
  })

  test('speech after a pause is decoded without the pause, over which the engine would spread its words', async () => {
    const { service, decoder, start, send, speak, text, committed } = setUp()
    await start()
    // Seconds 0 to 2 are speech, 3 to 8 silence, 9 and 10 speech.
    await speak(3)
    await speak(2, { isSilent: true })
    send(4, { isSilent: true })
    await speak(2)
    await service.stop('a')
    const lastHeard: WordDecodeResult = await decoder.decodeWindowWords.mock.results.at(-1)?.value
    expect(lastHeard.words.map((word) => word.text)).toEqual(['w9', 'w10'])
    expect(text()).toBe('w0 w1 w2 w9 w10')
    // Times within a window are mapped back to the recording: "w10" ends at 10 + 0.6.
    expect(committed().at(-1)?.end).toBeCloseTo(10.6)
  })

  test('silence is rarely decoded, and what the engine invents there is withheld', async () => {
    const { service, decoder, start, send, text } = setUp()
    const invented = [{ text: 'Thanks', start: 1, end: 2 }]
    decoder.decodeWindowWords.mockImplementation(async (path) => ({ ...hear(path), words: invented }))
    await start()
    for (let second = 0; second < 20; second++) {
      send(1, { isSilent: true })
      // Yields to the event loop so that a decode can run between the seconds. If the sound came
      // in one go, a low count would prove little.
      await new Promise(setImmediate)
    }
    await service.stop('a')
    expect(decoder.decodeWindowWords.mock.calls.length).toBeLessThan(6)
    expect(text()).toBe('')
  })

  // The expected texts hold for a limit of five failures. Four make 3 + 4 + 4 = 11 seconds, which
  // are recovered in full. Five make 12 seconds, of which 2 to 8 become the marker: "w2" was not
  // committed yet, and the fifth failure comes at 8 s.
  test.each([
    { failures: MAX_CONSECUTIVE_DECODE_FAILURES - 1, expected: words(0, 11) },
    { failures: MAX_CONSECUTIVE_DECODE_FAILURES, expected: 'w0 w1 [6 seconds could not be transcribed] w8 w9 w10 w11' },
  ])('after $failures failed decodes the later words keep their times', async ({ failures, expected }) => {
    const { service, decoder, events, start, speak, text, committed } = setUp()
    await start()
    await speak(3)
    for (let count = 0; count < failures; count++) decoder.decodeWindowWords.mockRejectedValueOnce(new Error('it died'))
    await speak(failures + 4)
    await service.stop('a')
    expect(text()).toBe(expected)
    expect(committed().find(({ transcript }) => transcript === 'w9')?.start).toBeCloseTo(9.1)
    expect(events.error.mock.calls).toEqual(
      Array(failures).fill([{ sessionId: 'a', code: 'CHUNK_FAILED', message: 'it died' }]),
    )
  })

  test.each([
    { asked: 'auto', heard: ['fr', 'fr', 'de'], pinned: 'fr' },
    { asked: 'multi', heard: ['cy', 'en', 'cy'], pinned: undefined },
    { asked: 'de', heard: ['fr', 'fr', 'fr'], pinned: 'de' },
  ])('asked for $asked and hearing $heard, the language is $pinned', async ({ asked, heard, pinned }) => {
    const { service, decoder, start, speak } = setUp()
    await start(asked)
    await speak(5)
    // The five decodes before this answered "en", yet "fr" can still be pinned, so they have no
    // say in it.
    const languages = [...heard, 'auto']
    decoder.decodeWindowWords.mockImplementation(async (path) => ({ ...hear(path), language: languages.shift() ?? '' }))
    await speak(3)
    expect((await service.stop('a')).language).toBe(pinned)
    expect(decoder.decodeWindowWords.mock.lastCall?.[2]).toBe(pinned ?? 'auto')
  })

  test.each([true, false])('when decodes are slow, the preview steps aside if it may (%s)', async (may) => {
    const { service, decoder, events, start, send, text } = setUp()
    await start()
    // Must follow `start`, since it acts on the running session only.
    service.setPreviewStepsAsideOnItsOwn(may)
    for (let count = 0; count < 3; count++) {
      decoder.decodeWindowWords.mockImplementationOnce(async (path) => {
        // During each of the first three decodes 5 s of new sound arrive, so 1 + 3 * 5 = 16 s are
        // sent. The whole text must come out whether or not the preview steps aside.
        send(5)
        return hear(path)
      })
    }
    send(1)
    await waitUntil('three decodes', () => text().includes('w5'))
    await service.stop('a')
    expect(events.pace.mock.calls).toEqual(may ? [[{ sessionId: 'a', steppedAside: true, reason: 'behind' }]] : [])
    expect(text()).toBe(words(0, 16))
  })

  test('Stop cancels a stuck decode and decodes its audio again', async () => {
    const { service, decoder, events, start, send, text } = setUp()
    const cancelled = deferred()
    // Only the first decode hangs, until the service calls `cancel`; the second attempt gets the
    // normal fake. The rejection must not surface as an error event.
    decoder.decodeWindowWords.mockImplementationOnce(() =>
      cancelled.promise.then(() => Promise.reject(new Error('cancelled'))),
    )
    decoder.cancel.mockImplementationOnce(() => {
      cancelled.resolve()
      return true
    })
    await start()
    send(3)
    await waitUntil('the decode', () => decoder.decodeWindowWords.mock.calls.length > 0)
    await service.stop('a')
    expect([text(), events.error.mock.calls]).toEqual([words(0, 3), []])
  })

  test.each([
    { stuck: 'the decode in flight', stepsAside: false, limit: DECODE_DRAIN_TIMEOUT_MS },
    { stuck: 'the final decode', stepsAside: true, limit: DECODE_LIMIT_MS },
  ])('Stop does not wait for $stuck beyond its limit, and leaves a marker', async ({ stepsAside, limit }) => {
    const { service, decoder, events, start, speak, send, text } = setUp()
    // Each window ends in the middle of a word.
    decoder.decodeWindowWords.mockImplementation(async (path) => {
      const heard = hear(path)
      const end = heard.words.length
      // In a window of 2 s this adds "hal" from 1.8 to 2.0, which the expected text leaves out.
      return { ...heard, words: [...heard.words, { text: 'hal', start: end - 0.2, end }] }
    })
    await start()
    await speak(2)
    service.setPreviewSteppedAside('a', stepsAside, 'asked')
    // `mockClear` forgets the earlier calls, so `isStuck` waits for a new decode and not for one
    // from `speak`.
    decoder.decodeWindowWords.mockClear().mockReturnValue(NEVER)
    const isStuck = () => waitUntil('the decode', () => decoder.decodeWindowWords.mock.calls.length > 0)
    send(4)
    // With the preview active, the decode must already hang before Stop. Stepped aside, it is Stop
    // that starts the final one.
    if (!stepsAside) await isStuck()
    useFakeTimeouts()
    const stopped = service.stop('a')
    await isStuck()
    vi.advanceTimersByTime(limit)
    await stopped
    expect(text()).toBe('w0 w1 [4 seconds could not be transcribed]')
    expect(events.termination).toHaveBeenCalledOnce()
  })
})

describe('the segment path', () => {
  test('cuts at a pause after 3 s, else at 8 s, and Stop takes the rest', async () => {
    const { service, start, send, committed } = setUp({ hasWordDecoder: false })
    await start()
    send(2.9)
    send(0.8, { isSilent: true })
    send(8.3)
    send(11, { isSilent: true })
    send(1)
    await service.stop('a')
    // Chunk 1 is cut at 8 s and leaves 0.3 s of speech behind. Chunk 2 (11.7 to 14.7) and chunk 3
    // (14.7 to 22.7) give no words and so no turns, which is why the orders jump from 1 to 4.
    expect(committed().map(({ turn_order, start, end }) => [turn_order, start, end])).toEqual([
      [0, 0, 3.7],
      [1, 3.7, 11.7],
      [4, 22.7, 24],
    ])
  })

  test('goes on after a failed chunk, and Stop drains the queue only for a time', async () => {
    const { service, transcribe, events, start, send, text } = setUp({ hasWordDecoder: false })
    await start()
    transcribe.mockRejectedValueOnce(new Error('it died'))
    send(16)
    await waitUntil('the second chunk', () => text().includes('w15'))
    transcribe.mockClear().mockReturnValue(NEVER)
    // Cut into 16 to 24, 24 to 32 and, at Stop, 32 to 36 s. The first hangs and the others never
    // reach the engine, so there is one call and one marker for 20 s.
    send(20)
    useFakeTimeouts()
    const stopped = service.stop('a')
    await waitUntil('the third chunk', () => transcribe.mock.calls.length > 0)
    vi.advanceTimersByTime(DECODE_DRAIN_TIMEOUT_MS)
    await stopped
    expect(text()).toBe(`[8 seconds could not be transcribed] ${words(8, 16)} [20 seconds could not be transcribed]`)
    expect([events.error.mock.calls.length, transcribe.mock.calls.length]).toEqual([1, 1])
  })
})

describe('sessions', () => {
  test.each(['cancel', 'start'])('after a %s, nothing more comes of the old session', async (ending) => {
    const { service, decoder, activity, turns, events, start, send } = setUp()
    const late = deferred()
    decoder.decodeWindowWords.mockImplementationOnce(async (path) => {
      // Read before the wait, because the session's folder may be removed by the time `late`
      // resolves.
      const heard = hear(path)
      return late.promise.then(() => heard)
    })
    await start()
    send(3)
    await waitUntil('the decode', () => decoder.decodeWindowWords.mock.calls.length > 0)
    const ended = ending === 'cancel' ? service.cancel('a') : start('en', 'b')
    late.resolve()
    await ended
    // Sent under the old id "a", so a running "b" must not take it.
    send(3)
    expect(await service.releaseActive()).toBe(ending === 'cancel' ? null : 'b')
    expect([turns, events.termination.mock.calls, events.error.mock.calls]).toEqual([[], [], []])
    expect(activity.isLocalTranscriptionActive()).toBe(false)
  })

  test('a cancel while the model loads registers nothing and unloads it', async () => {
    const { service, decoder, activity, start } = setUp()
    const loading = deferred()
    decoder.load.mockReturnValueOnce(loading.promise)
    const started = start()
    // The load is pending, so there is no session yet. The cancel only withdraws the start, which
    // unloads the decoder once the load resolves.
    await service.cancel('a')
    loading.resolve()
    await expect(started).rejects.toMatchObject({ code: 'CANCELLED' })
    expect([service.isActive(), activity.isLocalTranscriptionActive()]).toEqual([false, false])
    expect(decoder.unload).toHaveBeenCalledOnce()
  })

  test('a prewarmed decoder serves a start with its model, and every prewarm is released once', async () => {
    const { service, decoder, model, otherModel, start } = setUp()
    const released: string[] = []
    const prewarm = (name: string, path: string) => service.prewarm(path, 1000, () => released.push(name))
    useFakeTimeouts()
    expect(await prewarm('missing', `${model}.gone`)).toBe(false)
    await prewarm('expired', model)
    vi.advanceTimersByTime(1000)
    await prewarm('replaced', otherModel)
    expect(await prewarm('taken', model)).toBe(true)
    vi.advanceTimersByTime(900)
    // The same model again: this call holds nothing and is released at once, but the time starts
    // over, or the decoder would be gone after 900 + 900 ms.
    await prewarm('repeated', model)
    vi.advanceTimersByTime(900)
    await start()
    expect(await prewarm('busy', model)).toBe(false)
    expect(released).toEqual(['missing', 'expired', 'replaced', 'repeated', 'taken', 'busy'])
    // The loads are "expired", "replaced" and "taken", and the first two were unloaded. The start
    // itself adds no load.
    expect([decoder.load.mock.calls.length, decoder.unload.mock.calls.length]).toEqual([3, 2])
  })
})

test('what is committed at once is several turns where somebody else may have spoken', () => {
  const turns: string[] = []
  const orders: number[] = []
  const onTurn = ({ transcript, turn_order, is_partial }: Partial<WhisperStreamingTurnEvent>) => {
    if (!is_partial) turns.push(transcript ?? '')
    orders.push(turn_order ?? -1)
  }
  const texts = 'Shall we begin? Yes. We looked at the budget again this morning'.split(' ')
  // The words follow each other without a gap, 0.4 s each, so the splits can't come from pauses.
  const words = texts.map((text, at) => ({ text, start: at * 0.4, end: at * 0.4 + 0.4 }))
  new WordTurns({ sessionId: 'a', onTurn }).emitWords(words, [])
  expect(turns).toEqual(['Shall we begin?', 'Yes.', 'We looked at the budget', 'again this morning'])
  // Five orders for four texts, because a partial is counted here but kept out of `turns`.
  expect(orders).toEqual([0, 2, 4, 6, 7])
})
