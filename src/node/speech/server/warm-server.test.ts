/** What the real server can't be made to do on request. The real one runs in the tests of the live decoders. */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { isRunning } from '@test/fixtures/is-running'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { waitUntil } from '@test/fixtures/wait-until'
import { expect, onTestFinished, test } from 'vitest'
import { resolveDecodeTimeoutMs } from '../decode-timeout'
import { buildSilenceWav } from '../window-wav'
import { WarmServerDecodeTimeoutError, WarmServerStartError } from './errors'
import type { WhisperServerExitInfo } from './supervisor'
import { type WarmServerOptions, WarmWhisperServerTranscriber } from './warm-server'

/**
 * `crash` ends the program at its start with code 3, `hang` answers health checks but no decode,
 * and an object is the reply, with status 200 unless it names another.
 */
type Script = 'crash' | 'hang' | { status?: number; body: object }

/** The model file is its script, read anew for every request. It prints more than a pipe holds. */
const PROGRAM = String.raw`#!${process.execPath}
const fs = require('node:fs')
const argument = (name) => process.argv[process.argv.indexOf(name) + 1]
const script = () => JSON.parse(fs.readFileSync(argument('-m'), 'utf8'))
fs.appendFileSync(argument('-m') + '.runs', process.pid + ' ' + process.argv.slice(6).join(' ') + '\n')
console.error('whisper_backend_init_gpu: using Vulkan0 backend')
if (script() === 'crash') process.exit(3)
require('node:http').createServer((request, reply) => {
  if (request.url === argument('--request-path') + '/health') return reply.end('{"status":"ok"}')
  if (script() === 'hang') return console.log('hanging')
  process.stdout.write('x'.repeat(200000), () => request.resume().on('end', () => {
    reply.writeHead(script().status ?? 200).end(JSON.stringify(script().body))
  }))
}).listen(argument('--port'), argument('--host'))`

/**
 * Enough for a success: status 200 and no `error` in the body.
 */
const HELLO = { body: { text: ' hello' } }

function setUp(script: Script, options: Partial<WarmServerOptions> = {}) {
  const folder = temporaryFolder()
  const [serverPath, model, wav] = [join(folder, 'server'), join(folder, 'model'), join(folder, 'window.wav')]
  // Also changes what a server that already runs does, as it reads the file again at each request.
  const play = (next: Script) => writeFileSync(model, JSON.stringify(next))
  writeFileSync(serverPath, PROGRAM, { mode: 0o755 })
  writeFileSync(wav, buildSilenceWav(2))
  play(script)
  const exits: WhisperServerExitInfo[] = []
  const onExit = (info: WhisperServerExitInfo) => exits.push(info)
  const server = new WarmWhisperServerTranscriber({ serverPath, respawnCooldownMs: 0, onExit, ...options })
  onTestFinished(() => server.unload())
  // One line for each start of the program, process id first, so the number of lines is the number
  // of spawns.
  const runs = () => readFileSync(`${model}.runs`, 'utf8').trim().split('\n')
  const pids = () => runs().map((run) => Number.parseInt(run, 10))
  async function kill() {
    const count = exits.length
    for (const pid of pids().filter(isRunning)) process.kill(pid, 'SIGKILL')
    // Waits until the supervisor has reported the exit. A decode sent earlier could still go to
    // the dead server and fail on its connection.
    await waitUntil('the exit', () => exits.length > count)
  }
  const decode = (language?: string) => server.transcribe(wav, { language })
  return { server, load: () => server.load(model), decode, play, kill, runs, pids, exits }
}

test('segments come with whole words and a language code, and the server never gets a prompt', async () => {
  const pieces = [' Guten Mor', 'gen.', ' [BLANK_AUDIO]', ' Ja.']
  // Each piece lasts 1 s. The first two join to 0–2, the blank marker drops out, and " Ja." keeps
  // its start at 3.
  const segments = pieces.map((text, start) => ({ text, start, end: start + 1 }))
  const options = { fastGreedyDecode: true, vadModelPath: 'vad', dtwPreset: 'small' }
  const { load, decode, runs } = setUp({ body: { language: 'german', segments } }, options)
  await load()
  expect(await decode()).toMatchObject({
    language: 'de',
    duration_seconds: 2,
    segments: [
      { text: 'Guten Morgen.', start: 0, end: 2 },
      { text: 'Ja.', start: 3, end: 4 },
    ],
  })
  // The language asked for wins over the "german" of the answer.
  expect((await decode('nb')).language).toBe('no')
  // The log leaves out the model and host, so the leading digit is the end of the port. The 36
  // characters are the length of a UUID.
  expect(runs()[0]).toMatch(
    /\d -mc 0 -bo 1 -bs 1 --vad --vad-model vad --vad-speech-pad-ms 300 -dtw small -nfa --request-path \/\S{36}$/,
  )
})

// The first row fails before the program runs, the second while the server waits for its health
// check.
test.each([
  [{ serverPath: '/nowhere/whisper-server' }, 'whisper-server spawn failed (ENOENT): '],
  [{}, 'whisper-server exited (code=3'],
])('a server that does not start says why', async (options, message) => {
  const error = await setUp('crash', options)
    .load()
    .catch((cause: unknown) => cause)
  expect(error).toBeInstanceOf(WarmServerStartError)
  expect(String(error)).toContain(message)
})

test('a killed server is replaced by exactly one, as often as it works in between', async () => {
  const { server, load, decode, kill, pids, exits } = setUp(HELLO)
  await load()
  // Four kills are more than the three respawns allowed in a row, so this passes only if the
  // decodes give the budget back.
  for (let round = 0; round < 4; round++) {
    await kill()
    await Promise.all([decode(), decode()])
  }
  // One start by `load` and one for each round, though two decodes ask for a server at the same
  // time.
  expect(pids()).toHaveLength(5)
  // Reported at the fourth kill, when three rounds of two decodes and three respawns lay behind
  // it.
  expect(exits.at(-1)).toMatchObject({
    kind: 'exited',
    signal: 'SIGKILL',
    backend: 'vulkan',
    requestsServed: 6,
    sessionRespawns: 3,
    consecutiveRespawns: 0,
  })

  await server.unload()
  await expect(decode()).rejects.toThrow('shutting down')
  // The unload adds no fifth exit, since we asked for it, and the rejected decode starts no
  // server.
  expect([pids().length, pids().filter(isRunning), exits.length]).toEqual([5, [], 4])
})

test('three respawns in a row use up the budget, and an error in the answer earns none back', async () => {
  const { load, decode, play, kill, pids } = setUp(HELLO)
  await load()
  await kill()
  // The first decode makes respawn one, and the second uses that same server. Neither answer
  // counts as a success, the second despite its status 200.
  for (const failure of [{ status: 500, body: {} }, { body: { error: 'bad audio' } }]) {
    play(failure)
    await expect(decode()).rejects.toThrow('whisper-server answered')
  }
  play('crash')
  await kill()
  // Respawns two and three, each of which ends before it is ready.
  for (const _ of [2, 3]) await expect(decode()).rejects.toThrow('whisper-server respawn failed: whisper-server exited')
  // The budget is gone, so nothing is started, and the four runs are the load and three respawns.
  // `code=3` comes from the last crash, which is recorded although that child was never ready.
  await expect(decode()).rejects.toThrow(/code=3.*respawned 3 time\(s\) without a single successful decode since/)
  expect(pids()).toHaveLength(4)
})

test('a server that hangs is killed, and the next window gets a new one', async () => {
  let limit = '0.05'
  // A function, so that each decode reads the setting anew and a change needs no second `load`.
  const { load, decode, play, pids, exits } = setUp('hang', { readTimeoutSetting: () => limit })
  await load()
  await expect(decode()).rejects.toThrow(WarmServerDecodeTimeoutError)
  limit = ''
  play(HELLO)
  await decode()
  // Exactly one entry: the end of the killed child is not reported again as `exited`.
  expect(exits).toMatchObject([{ kind: 'wedged', windowSec: 2 }])
  expect(pids().map(isRunning)).toEqual([false, true])
})

test('a cancel ends the decode at once, also while it waits for a respawn', async () => {
  // A cooldown of an hour holds the respawn in its wait for the whole test.
  const { server, load, decode, kill, pids } = setUp('hang', { respawnCooldownMs: 3_600_000 })
  await load()
  expect(server.cancel()).toBe(false)
  // The first round cancels a request that hangs, the second a decode that waits for the cooldown.
  for (const prepare of [() => {}, kill]) {
    await prepare()
    const decoding = decode()
    expect(server.cancel()).toBe(true)
    await expect(decoding).rejects.toMatchObject({ code: 'CANCELLED' })
  }
  await server.unload()
  // The unload ended the cooldown, so the respawn never reached its spawn.
  expect(pids()).toHaveLength(1)
})

// The last row shows that a usable setting, in seconds, replaces the limit that the length gives.
// Blank, zero and a word are passed over, and a length that is not a number gets 30 s.
test.each([
  [Number.NaN, undefined, 30_000],
  [15, ' ', 45_000],
  [30, '0', 60_000],
  [100, 'soon', 150_000],
  [100, ' 2.5 ', 2500],
])('a window of %d s with the setting %j may take %d ms', (windowSec, setting, limit) => {
  expect(resolveDecodeTimeoutMs(windowSec, setting)).toBe(limit)
})
