import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { endChildren } from '@node/processes/children'
import { SECOND } from '@shared/time/durations'
import { installPrograms } from '@test/fixtures/programs-on-path'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, onTestFinished, test } from 'vitest'
import { MacOcrEngine, parseMacOutput } from './macos'
import { WindowsOcrEngine } from './windows'
import { parseHelperLine, windowsHelperArgs } from './windows-program'

/**
 * The first line is not JSON and has to be skipped. It takes 15 characters with its line break, so
 * the cut at 30 in the script below falls inside the JSON line, just after the word ready.
 */
const READY = 'WARNING: noise\n{"event":"ready","language":"fr-FR","languages":["fr-FR",7]}\n'
const base64 = (text: string) => Buffer.from(text).toString('base64')
const image = (text: string) => Buffer.from(text)

/** Answers each image with its id and its bytes as text; "bad" fails and "slow" is never answered. */
const ECHO = `
  const base64 = (text) => Buffer.from(text).toString('base64')
  const answer = (line) => {
    const [id, image] = line.split('\\t')
    const text = Buffer.from(image, 'base64').toString()
    if (text === 'slow') return
    console.log(JSON.stringify(
      text === 'bad' ? { id, ok: false, error: base64('no image') } : { id, ok: true, text: base64(id + ' ' + text) },
    ))
  }
  const ready = ${JSON.stringify(READY)}
  // In two pieces, as a pipe may deliver a line.
  process.stdout.write(ready.slice(0, 30))
  setTimeout(() => {
    process.stdout.write(ready.slice(30))
    require('readline').createInterface({ input: process.stdin }).on('line', answer)
  }, 20)`
/**
 * Reading the input keeps the process alive, yet it never prints a ready line, so only a kill ends
 * it.
 */
const SILENT = 'process.stdin.resume()'

/**
 * The limits come back as the same object that the engine holds, so a test can change one while
 * the engine runs.
 */
function startEngine(program: string, changes: Partial<ConstructorParameters<typeof WindowsOcrEngine>[1]> = {}) {
  const limits = { start: 20 * SECOND, recognize: 20 * SECOND, idle: 20 * SECOND, ...changes }
  const helpers: ReturnType<typeof spawn>[] = []
  const engine = new WindowsOcrEngine(() => {
    const helper = spawn(process.execPath, ['-e', program])
    helpers.push(helper)
    return helper
  }, limits)
  // Some tests leave a helper running with 20 seconds of idle time, so what is left is ended here,
  // after a failed test too.
  onTestFinished(() => endChildren(0))
  return { engine, helpers, limits }
}

test('one helper reads all images, and ends once it has nothing to do', async () => {
  const { engine, helpers } = startEngine(ECHO, { idle: 50 })
  // All three calls wait for the same helper and take their ids in call order once it is ready:
  // i1, i2 for the image that fails, and i3.
  const [first, failed, accented] = await Promise.allSettled(
    ['one', 'bad', 'Réunion à Montréal'].map((text) => engine.recognize(image(text))),
  )
  expect(first).toMatchObject({ value: { text: 'i1 one', language: 'fr-FR' } })
  expect(failed).toMatchObject({ reason: { message: 'no image' } })
  expect(accented).toMatchObject({ value: { text: 'i3 Réunion à Montréal' } })
  // Exit code 0 without a signal shows that the helper ended because its input was closed, not
  // because it was killed.
  expect(await once(helpers[0] ?? expect.unreachable(), 'exit')).toEqual([0, null])
  // The ids go on with i4 in the second helper, because the engine counts them and not the helper.
  expect(await engine.recognize(image('later'))).toMatchObject({ text: 'i4 later' })
  expect(helpers).toHaveLength(2)
})

test('an image that takes too long is given up, and the next gets a fresh helper', async () => {
  const { engine, helpers, limits } = startEngine(ECHO, { recognize: 50 })
  await expect(engine.recognize(image('slow'))).rejects.toThrow('OCR timed out')
  // The limit is read anew for each image, so this change already holds for the next one. The 50
  // ms were only meant for the image that is never answered.
  limits.recognize = 20 * SECOND
  expect(await engine.recognize(image('next'))).toMatchObject({ text: 'i2 next' })
  expect(helpers).toHaveLength(2)
})

test('a stop fails what is being read, not the engine', async () => {
  const { engine, helpers } = startEngine(ECHO)
  const early = engine.recognize(image('early'))
  // The helper is not ready yet, so this stop kills it while the first image still waits. The
  // engine forgets it at once, and the next call starts the second helper.
  engine.stop()
  const second = engine.recognize(image('slow'))
  await expect(early).rejects.toThrow(/^OCR helper exited \(signal\)$/)
  // An answer to this image proves that the second helper is running and was already sent the slow
  // one, so the next stop hits an image that is being read.
  await engine.recognize(image('ready'))
  engine.stop()
  await expect(second).rejects.toThrow('OCR helper exited (signal)')
  expect(await engine.recognize(image('next'))).toMatchObject({ text: expect.stringContaining('next') })
  expect(helpers).toHaveLength(3)
})

test.each([
  {
    what: 'Windows knows none of the languages',
    program: `console.log('{"event":"unavailable","reason":"no_language","message":"${base64('none')}"}')`,
    error: { reason: 'no_language', message: 'none' },
  },
  {
    what: 'the helper dies before it is ready',
    program: `console.error('Add-Type : Cannot add type.'); process.exitCode = 1`,
    error: { reason: 'failed', message: 'OCR helper exited (code 1): Add-Type : Cannot add type.' },
  },
])('it is unavailable for good when $what', async ({ program, error }) => {
  const { engine, helpers } = startEngine(program)
  await expect(engine.recognize(image('a'))).rejects.toMatchObject({ name: 'OcrUnavailableError', ...error })
  // The second call gets the stored error, and the count of one helper shows that nothing was
  // started for it.
  await expect(engine.recognize(image('b'))).rejects.toMatchObject(error)
  expect(helpers).toHaveLength(1)
})

test('three helpers in a row that never become ready are enough', async () => {
  const { engine, helpers } = startEngine(SILENT, { start: 30 })
  const signal = 'OCR helper exited (signal)'
  // The first two kills give the plain error of the helper. The third gives the lasting one, which
  // the fourth call gets again without a helper, hence three helpers for four calls.
  for (const message of [signal, signal]) await expect(engine.recognize(image('a'))).rejects.toThrow(message)
  const message = `OCR helper did not become ready 3 times in a row: ${signal}`
  for (let times = 0; times < 2; times++) {
    await expect(engine.recognize(image('a'))).rejects.toMatchObject({ reason: 'failed', message })
  }
  expect(helpers).toHaveLength(3)
})

test('a program that cannot be started makes it unavailable', async () => {
  // For a missing program, spawn does not throw but returns a child that emits an error later.
  // Nobody killed it, so this one failure is enough.
  const engine = new WindowsOcrEngine(() => spawn('/no/such/program'))
  await expect(engine.recognize(image('a'))).rejects.toMatchObject({
    reason: 'failed',
    message: /could not be started/,
  })
})

// Wrong types cost as little as possible: a language of 3 becomes null, while an id of 7 makes the
// whole line useless, because no request could match it.
test.each([
  ['WARNING: noise', null],
  ['{"event":"other"}', null],
  ['{"id":7,"ok":true}', null],
  [' {"event":"ready","language":3,"languages":"fr"} ', { event: 'ready', language: null, languages: [] }],
  ['{"event":"unavailable"}', { event: 'unavailable', reason: 'failed', message: 'unavailable' }],
  ['{"event":"unavailable","reason":"odd"}', { event: 'unavailable', reason: 'failed', message: 'odd' }],
  ['{"id":"i1","ok":false}', { id: 'i1', ok: false, error: 'OCR failed' }],
])('the line %j of the helper', (line, parsed) => {
  expect(parseHelperLine(line)).toEqual(parsed)
})

test('the script survives the command line of Windows', () => {
  expect(windowsHelperArgs().join(' ')).not.toContain('"')
  // The backtick has to be escaped in the template string, and this checks that it arrives in the
  // script as a plain character.
  expect(windowsHelperArgs().at(-1)).toContain("'IAsyncOperation`1'")
})

// The last line that opens with a brace counts, even when it is indented: in the third case the
// text of 3 is dropped and the result is an empty text.
test.each([
  ['', null],
  ['noise\n{"ok":true,"text":"a\\nb","language":"en-US"}\n', { ok: true, text: 'a\nb', language: 'en-US' }],
  ['{"ok":true}\n {"ok":true,"text":3}', { ok: true, text: '', language: null }],
  ['{"ok":false}', { ok: false, error: 'OCR failed' }],
  ['{broken', null],
])('the output %j of the script on macOS', (output, parsed) => {
  expect(parseMacOutput(output)).toEqual(parsed)
})

test('macOS: a script reads each image, and a stop ends it', async () => {
  installFakeShell()
  const answer = `{"ok":true,"text":"%s","language":null}`
  // The loop leaves the last argument in `file`, which is the path of the image. With `exec`, the
  // sleep replaces the shell, so the stop hits the sleeping process itself and leaves no child of
  // the shell behind.
  installPrograms({
    osascript: `for file; do :; done; case "$(cat "$file")" in slow) exec sleep 600; esac; printf '${answer}' "$(cat "$file")"`,
  })
  const engine = new MacOcrEngine()
  expect(await engine.recognize(image('Réunion'))).toEqual({ text: 'Réunion', language: null })
  const slow = engine.recognize(image('slow'))
  engine.stop()
  await expect(slow).rejects.toMatchObject({ code: 'CANCELLED' })
  expect(await engine.recognize(image('next'))).toMatchObject({ text: 'next' })
})
