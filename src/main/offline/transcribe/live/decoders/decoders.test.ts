/*
 * Runs the live word decoder and the live transcriber against a real whisper engine, and the
 * switch in mid-session against fake decoders. Each test gets a fresh shell and database, and the
 * real-engine tests also get a newly installed engine and a short window of speech. Deleting an
 * engine binary is how a test forces the fallback path. The results are read from the returned
 * words, the stored settings, the system events and the list of engine processes still on record.
 */
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { getDatabase } from '@main/database/connection'
import { getSetting, setSetting } from '@main/database/settings'
import { listSystemEventPayloads } from '@main/database/system-events'
import { getEngineBinaryPath, getServerBinaryPath } from '@main/offline/engine/paths'
import { listRecordedEngineChildren } from '@main/offline/engine/run-engine'
import { getUserDataDir } from '@main/shell'
import { WarmServerRespawnBudgetExhaustedError } from '@node/speech/server/errors'
import { sliceWav } from '@node/speech/wav-file'
import { parseWhisperServerWords } from '@node/speech/words/parse-words'
import type { WordDecoder } from '@node/speech/words/word-decoder'
import type { UserId } from '@shared/ids'
import { openTestDatabase } from '@test/fixtures/database'
import { speech, testModels } from '@test/fixtures/engines'
import { installTestEngine } from '@test/fixtures/installed-engine'
import { installFakeShell } from '@test/fixtures/shell'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { textOf } from '@test/fixtures/timed-words'
import { waitUntil } from '@test/fixtures/wait-until'
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { MID_SESSION_DEGRADE_EVENT } from './decode-mode'
import { createLiveTranscriber } from './fallback-transcriber'
import { createLiveWordDecoder, FallbackWordDecoder } from './fallback-word-decoder'
import type { LiveDecoderNeeds } from './needs'

const SENTENCE = 'The conference will begin when the leader arrives.'

/**
 * The live decodes that have begun and not yet been released. It is shared by the whole file, so a
 * decode that failed to release would show up as a count above 0.
 */
let liveDecodes = 0
const needs: LiveDecoderNeeds = {
  hardware: {
    describeMachine: async () => ({ physicalCores: 1, logicalCores: 1 }),
    measureFreeCores: async () => 1,
    getFreeMemoryBytes: () => 2 ** 30,
  },
  llm: {
    slot: { peekGlobalOfflineLLMService: () => null },
    arbiter: {
      // Stands in for the arbiter: one call adds 1, and the function it returns takes that 1 away
      // again.
      beginLiveDecode() {
        liveDecodes++
        return () => void liveDecodes--
      },
    },
  },
}

const eventsOf = (type: string) => listSystemEventPayloads(getDatabase(), 'anyone' as UserId, type)

beforeEach(() => {
  installFakeShell()
  openTestDatabase()
})

describe('with the real engine', { timeout: 120_000 }, () => {
  let wav: string

  beforeEach(async () => {
    installTestEngine(getUserDataDir())
    // A manual count of one thread replaces the automatic choice, so the decodes don't depend on
    // the cores of the machine.
    setSetting('cpu_threads_auto', 'false')
    setSetting('cpu_threads_manual', '1')
    wav = join(temporaryFolder(), 'window.wav')
    // The window is the first 3.2 seconds of the recording, which is long enough for `SENTENCE`.
    await sliceWav(speech.people.path, 0, 3.2, wav)
  })

  // Registers the unload before it loads, so an engine whose load rejects is cleaned up as well.
  async function loaded<Engine extends Pick<WordDecoder, 'load' | 'unload'>>(engine: Engine): Promise<Engine> {
    onTestFinished(() => engine.unload())
    await engine.load(testModels.whisperPeople)
    return engine
  }

  test.each(['warm-server', 'cold-cli'])('%s hears the words and the segments of a window', async (mode) => {
    // Without the server's binary the warm load fails, and the same factory has to end up on the
    // cold program.
    if (mode === 'cold-cli') rmSync(getServerBinaryPath())
    const decoder = await loaded(createLiveWordDecoder(needs))
    expect(getSetting('whisper_live_decode_mode')).toBe(`${mode}-words`)
    const decoding = decoder.decodeWindowWords(wav, 'never sent', 'multi')
    // Checked before the await on purpose: `beginLiveDecode` is called synchronously, so the count
    // is 1 as soon as the promise is returned.
    expect(liveDecodes).toBe(1)
    const { words, language } = await decoding
    expect([textOf(words), language, getSetting('whisper_backend_active')]).toEqual([SENTENCE, 'en', 'cpu'])
    // The last word ends late in the 3.2 seconds, which shows that the times spread over the
    // window and are not all near 0.
    expect(words.at(-1)?.end).toBeGreaterThan(2.5)
    await decoder.unload()

    const transcriber = await loaded(createLiveTranscriber(needs))
    expect(getSetting('whisper_live_decode_mode')).toBe(`${mode}-segments`)
    expect(textOf((await transcriber.transcribe(wav, { language: 'en' })).segments)).toBe(SENTENCE)
    await transcriber.unload()
    // After both unloads no decode is held, no engine process is left, and nothing but the window
    // itself lies in its folder.
    expect([liveDecodes, listRecordedEngineChildren(), readdirSync(dirname(wav))]).toEqual([0, [], ['window.wav']])
  })

  test('a web page that finds the port of the server can have no file loaded', async () => {
    const decoder = await loaded(createLiveWordDecoder(needs))
    const [pid] = listRecordedEngineChildren()
    // Linux separates the arguments in `cmdline` with NUL characters. The port is the argument
    // that follows `--port`.
    const args = readFileSync(`/proc/${pid}/cmdline`, 'utf8').split('\0')
    const body = new FormData()
    body.append('model', '/etc/hostname')
    const address = `http://127.0.0.1:${args[args.indexOf('--port') + 1]}/load`
    expect((await fetch(address, { method: 'POST', body })).status).toBe(404)
    // The same server must still hear the sentence with its own model after the refused request.
    expect(textOf((await decoder.decodeWindowWords(wav, '', 'en')).words)).toBe(SENTENCE)
  })

  test('the death of the server is recorded without a path', async () => {
    await loaded(createLiveWordDecoder(needs))
    // A process killed by a signal has no exit code, so the record shows -1 beside the name of the
    // signal.
    for (const pid of listRecordedEngineChildren()) process.kill(pid, 'SIGKILL')
    const event = await waitUntil('the record', () => eventsOf('whisper_server_exit')[0])
    expect(event).toMatchObject({ kind: 'exited', exit_code: -1, signal: 'SIGKILL', backend: 'cpu', llm_state: 'none' })
    expect(JSON.stringify(event)).not.toContain(dirname(testModels.whisperPeople))
  })

  // Each row holds the end of the test's name, the body of the shell script that replaces the
  // program, and the text the error must contain.
  test.each([
    ['crashes', 'exit 3', 'whisper-cli exited 3'],
    ['writes nothing', 'exit 0', 'it wrote no transcript'],
  ])('a cold program that %s is a failure, not silence', async (_, script, message) => {
    rmSync(getServerBinaryPath())
    writeFileSync(getEngineBinaryPath(), `#!/bin/sh\n${script}`)
    const decoder = await loaded(createLiveWordDecoder(needs))
    await expect(decoder.decodeWindowWords(wav, '', 'en')).rejects.toThrow(message)
  })

  test('a cancel ends a cold program that hangs', async () => {
    rmSync(getServerBinaryPath())
    // The fourth argument is the path of the window, so the marker file is `window.wav.started`.
    // `exec` puts `sleep` in the place of the shell, so the process that gets killed is the one
    // that hangs, and no child outlives it.
    writeFileSync(getEngineBinaryPath(), '#!/bin/sh\ntouch "$4.started"\nexec sleep 600')
    const decoder = await loaded(createLiveWordDecoder(needs))
    const decoding = decoder.decodeWindowWords(wav, '', 'en')
    // Cancelling before the script runs would test a decode that has no process yet.
    await waitUntil('the program', () => existsSync(`${wav}.started`))
    expect(decoder.cancel()).toBe(true)
    await expect(decoding).rejects.toMatchObject({ code: 'CANCELLED' })
    // The decode may reject before the process is off the list, so its end is waited for
    // separately.
    await waitUntil('its end', () => listRecordedEngineChildren().length === 0)
  })

  test('without any engine neither path loads', async () => {
    for (const path of [getServerBinaryPath(), getEngineBinaryPath()]) rmSync(path)
    // The two paths have different cold programs behind them, hence the different messages.
    await expect(loaded(createLiveWordDecoder(needs))).rejects.toThrow('whisper-cli binary not installed')
    await expect(loaded(createLiveTranscriber(needs))).rejects.toThrow('whisper-cli binary missing')
  })
})

describe('a warm server that fails in mid-session', () => {
  // Three respawns in a row and five in the session. The 5 comes back in the recorded event below.
  const exhaustion = new WarmServerRespawnBudgetExhaustedError(3, 5, 'code=3, signal=null')

  /** Answers with the window's path as its language, which shows whose result a caller got. */
  function fakeDecoder() {
    return {
      load: vi.fn(async () => {}),
      decodeWindowWords: vi.fn(async (wavPath: string) => ({ ...parseWhisperServerWords(''), language: wavPath })),
      cancel: () => false,
      unload: async () => {},
    }
  }

  // The warm decoder loads without trouble and then rejects each window with `failure`, so a test
  // starts in warm mode and fails at its first decode.
  async function setUp(failure: Error) {
    const [warm, cold] = [fakeDecoder(), fakeDecoder()]
    warm.decodeWindowWords.mockRejectedValue(failure)
    const decoder = new FallbackWordDecoder(needs, warm, cold)
    await decoder.load('model')
    const decode = async (wavPath = 'window') => (await decoder.decodeWindowWords(wavPath, '', 'en')).language
    return { warm, cold, decoder, decode }
  }

  test('stays in use after one failed window', async () => {
    const { cold, decoder, decode } = await setUp(new Error('stalled'))
    await expect(decode()).rejects.toThrow('stalled')
    // An error other than the exhausted budget goes to the caller as it is, and the cold decoder
    // is not even loaded.
    expect([decoder.getActiveMode(), cold.load.mock.calls]).toEqual(['warm', []])
  })

  test('is left once and for good when its budget is used up, and no window is lost', async () => {
    const { warm, cold, decoder, decode } = await setUp(exhaustion)
    // Windows a and b run at once and both fail on the warm decoder. The first failure starts the
    // switch, the second waits for the same switch, and c goes straight to the cold decoder. That
    // makes two warm calls and one cold load.
    expect([...(await Promise.all([decode('a'), decode('b')])), await decode('c')]).toEqual(['a', 'b', 'c'])
    expect(warm.decodeWindowWords).toHaveBeenCalledTimes(2)
    expect(cold.load).toHaveBeenCalledOnce()
    expect([decoder.getActiveMode(), getSetting('whisper_live_decode_mode')]).toEqual(['cold', 'cold-cli-words'])
    expect(eventsOf(MID_SESSION_DEGRADE_EVENT)).toMatchObject([{ to: 'cold-cli-words', sessionRespawns: 5 }])
  })

  test('gives both causes when the cold decoder does not load either, without a second try', async () => {
    const { cold, decode } = await setUp(exhaustion)
    cold.load.mockRejectedValue(new Error('not installed'))
    // The second decode skips the warm decoder and awaits the switch that has already been
    // rejected, so it gets the same error. The pattern wants the warm server's reason first and
    // the cold decoder's after it.
    for (const _ of [1, 2]) await expect(decode()).rejects.toThrow(/single successful decode since.*not installed/)
    expect(cold.load).toHaveBeenCalledOnce()
  })

  test('loads no cold decoder for a session that has ended', async () => {
    const { cold, decoder, decode } = await setUp(exhaustion)
    // The unload clears the model path while the warm failure is still on its way. The switch then
    // finds no model and throws before it reaches `cold.load`.
    await Promise.allSettled([decode(), decoder.unload()])
    await expect(decode()).rejects.toThrow('load() must be called')
    expect([decoder.getActiveMode(), cold.load.mock.calls]).toEqual([null, []])
  })
})
