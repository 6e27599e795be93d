/*
 * Tests the native capture from the choice of a plan to the end of the helper. The tables and the
 * framer test call single functions; the later tests spawn Node processes that play the helper,
 * with events on stderr and sound on stdout. `startOnWindows` puts such a process behind the
 * service and a fake page, while two tests drive `NativeCaptures` directly with a kill delay of 10
 * ms. What the processes send arrives in its own time, so it is polled for up to 20 seconds.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { HelperEvent, NativePlan } from '@bridge/namespaces/native-system-audio'
import { endChildren } from '@node/processes/children'
import type { Platform } from '@shared/launch-values'
import type { FakePage } from '@shell/fake/page'
import { openTestDatabase } from '@test/fixtures/database'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, onTestFinished, test, vi } from 'vitest'
import { NativeCaptures } from './captures'
import { helperCommandLine, PcmFramer, parseHelperLine } from './helper-program'
import { planSystemAudioCapture, resolveSystemAudioMode, windowsBuildFromRelease } from './plan'
import { startNativeSystemAudio } from './start'

// The variable wins over the setting when both name a mode, and case does not matter. A word that
// is no mode means `chromium`, even over a valid setting: `auto` with the variable `true` gives
// `chromium`.
test.each([
  [null, '', 'fallback'],
  [' ', undefined, 'fallback'],
  ['Process', '', 'process'],
  ['chromium', 'auto', 'auto'],
  ['auto', 'chromium', 'chromium'],
  ['yes', '', 'chromium'],
  ['auto', 'true', 'chromium'],
])('the setting %j and the variable %j mean %s', (setting, variable, mode) => {
  expect(resolveSystemAudioMode(setting, variable)).toBe(mode)
})

// The last column reads as the reason, then the primary way to capture, then the candidates in
// order. Build 19045 gets no `process-exclude` where 26100 does, and `10.0`, which has no build
// number, counts as too old in the mode `process`.
test.each<[Platform, string, NativePlan['mode'], string | null, string]>([
  ['linux', '6.1.0', 'auto', null, 'not_windows: chromium'],
  ['win32', '10.0.26100', 'chromium', null, 'setting_off: chromium'],
  ['win32', '10.0.26100', 'fallback', 'enabled', 'fallback: chromium, process-exclude, console'],
  ['win32', '10.0.26100', 'fallback', 'disabled_software', 'gpu_software: native, process-exclude, console'],
  ['win32', '10.0.19045', 'fallback', null, 'fallback: chromium, console'],
  ['win32', '10.0.26100', 'process', null, 'process_only: native, process-exclude'],
  ['win32', '10.0', 'process', null, 'windows_too_old: chromium'],
  ['win32', '10.0.26100', 'communications', null, 'communications_only: native, communications'],
  ['win32', '10.0.26100', 'auto', null, 'auto: native, process-exclude, communications unless console'],
  ['win32', '10.0.19045', 'auto', null, 'auto_windows_too_old: native, communications unless console'],
])('on %s %s the mode %s with compositing %s', (platform, osRelease, mode, gpuCompositing, expected) => {
  const plan = planSystemAudioCapture({ platform, osRelease, mode, gpuCompositing })
  const candidates = plan.candidates.map((candidate) =>
    candidate.kind === 'endpoint'
      ? candidate.role + (candidate.skipIfConsole ? ' unless console' : '')
      : candidate.kind,
  )
  expect(`${plan.reason}: ${[plan.primary, ...candidates].join(', ')}`).toBe(expected)
  expect(plan.windowsBuild).toBe(platform === 'win32' ? windowsBuildFromRelease(osRelease) : null)
})

// A missing or mistyped number in a level becomes 0, but a `started` without its rate and channels
// is no event and comes back as plain text. Such text is cut at 500 characters: `Add-Type : `
// takes 11, which leaves 489 of the 600.
test.each<[string, HelperEvent | null]>([
  [
    '{"event":"started","mode":"m","sampleRate":48000,"channels":2,"endpointName":"Headset","sameAsConsole":false}\r',
    { event: 'started', mode: 'm', sampleRate: 48000, channels: 2, endpointName: 'Headset', sameAsConsole: false },
  ],
  ['{"event":"level","rms":0.5,"peak":"loud"}', { event: 'level', rms: 0.5, peak: 0, frames: 0 }],
  [
    '{"event":"error","stage":"activate","message":"denied","hr":"0x80070005"}',
    { event: 'error', stage: 'activate', message: 'denied', hr: '0x80070005' },
  ],
  ['{"event":"error"}', { event: 'error', stage: 'unknown', message: '' }],
  ['{"event":"started"}', { event: 'stderr', text: '{"event":"started"}' }],
  ['{not json', { event: 'stderr', text: '{not json' }],
  [`Add-Type : ${'x'.repeat(600)}`, { event: 'stderr', text: `Add-Type : ${'x'.repeat(489)}` }],
  [' ', null],
])('the line %j of the helper', (line, event) => {
  expect(parseHelperLine(line)).toEqual(event)
})

test('only whole frames are passed on, in order', () => {
  const framer = new PcmFramer(8)
  const bytes = Buffer.from(Array.from({ length: 24 }, (_, index) => index))
  // The chunks have 5, 13 and 6 bytes. The first holds no whole frame of 8; with the second there
  // are 18, so 16 go out and 2 wait; the third completes them to the last 8.
  const pushed = [bytes.subarray(0, 5), bytes.subarray(5, 18), bytes.subarray(18)].map((chunk) => framer.push(chunk))
  expect(pushed).toEqual([null, bytes.subarray(0, 16), bytes.subarray(16)])
})

test('the command survives any folder name', () => {
  const args = helperCommandLine("C:\\Ada’s\\it's\\x.cs", ['--pid', '7'])
  expect(args.slice(0, -1)).toEqual(['-NoProfile', '-NonInteractive', '-MTA', '-Command'])
  // PowerShell also takes the typographic ’ for a single quote, so both kinds must be doubled, or
  // the folder name would end the string early.
  expect(args.at(-1)).toBe(
    "Add-Type -Path 'C:\\Ada’’s\\it''s\\x.cs'; [Quorvel.SystemAudioCapture]::Run(@('--pid','7')); Stop-Process -Id $PID",
  )
})

const STARTED = `console.error('{"event":"started","mode":"m","sampleRate":48000,"channels":2}');`
/** Sound may come before the event that says how to read it. Then three frames of two channels, cut in odd places. */
const HELPER = `
  const sound = Buffer.from(new Float32Array([1, -1, 2, -2, 3, -3]).buffer)
  process.stdout.write(sound.subarray(0, 7))
  setTimeout(() => {
    ${STARTED}
    setTimeout(() => process.stdout.write(sound.subarray(7)), 20)
  }, 50)`
/**
 * Without `resume` nobody would read the input, and its end would never be reported.
 */
const ENDS_WITH_INPUT = `process.stdin.on('end', () => process.exit()).resume();`
/**
 * The timer keeps the process alive after its input closes, so only a kill ends it.
 */
const DEAF = `setInterval(() => {}, 1000);`

/** As on Windows, with a program in place of PowerShell. */
function startOnWindows(program: string) {
  const shell = installFakeShell()
  openTestDatabase()
  shell.app.platform = 'win32'
  const source = join(shell.app.getFolder('resources'), 'SystemAudioCapture.cs')
  // Its content does not matter, since Node runs in place of PowerShell, but without the file the
  // plan would be `helper_missing`.
  writeFileSync(source, '')
  const programs: ReturnType<typeof spawn>[] = []
  const startProgram = vi.fn((_args: string[]) => {
    const started = spawn(process.execPath, ['-e', program])
    programs.push(started)
    return started
  })
  // The empty environment keeps a variable of the machine that runs the tests from choosing the
  // mode.
  const stop = startNativeSystemAudio({ osRelease: '10.0.26100', environment: {}, startProgram })
  onTestFinished(async () => {
    await stop()
    await endChildren(0)
  })
  const { page } = shell.openWindow()
  const start = () => page.call<string>('system-audio:native-start', { kind: 'process-exclude', pid: 4 })
  const hasEnded = () => programs.every(({ exitCode, signalCode }) => exitCode !== null || signalCode !== null)
  return { shell, page, source, programs, startProgram, start, hasEnded }
}

function heardSound(page: FakePage, id: string): number[] {
  const bytes = page.pushed('system-audio:native-pcm').flatMap(([from, frames]) => (from === id ? [frames] : []))
  const sound = Buffer.concat(bytes as Uint8Array[])
  return Array.from({ length: sound.length / 4 }, (_, index) => sound.readFloatLE(index * 4))
}

test('a page gets the sound and the events of its capture until it stops it', async () => {
  const { page, programs, startProgram, start } = startOnWindows(ENDS_WITH_INPUT + HELPER)
  expect(await page.call('system-audio:native-plan')).toMatchObject({ reason: 'fallback', windowsBuild: 26_100 })
  const id = await start()
  // The page asked with the process id 4, but the helper is told to exclude ours: the page's
  // number is not used.
  expect(startProgram.mock.lastCall?.[0].at(-1)).toContain(`'--mode','process-exclude','--pid','${process.pid}'`)
  // A frame has 8 bytes, two channels of 4. The first 7 bytes wait in the pipe until `started`
  // arrives and make no frame; the other 17 complete all three.
  await vi.waitFor(() => expect(heardSound(page, id)).toEqual([1, -1, 2, -2, 3, -3]), 20_000)

  expect(await page.call('system-audio:native-stop', 'unknown')).toBe(false)
  expect(await page.call('system-audio:native-stop', 7)).toBe(false)
  expect(await page.call('system-audio:native-stop', id)).toBe(true)
  // Code 0 without a signal shows that the helper left when its input closed, and was not killed.
  expect(await once(programs[0] ?? expect.unreachable(), 'close')).toEqual([0, null])
  // The capture is forgotten once the process has closed. Before that, a second stop would still
  // return true.
  expect(await page.call('system-audio:native-stop', id)).toBe(false)
  const events = page.pushed('system-audio:native-event')
  // No `exit` error follows, because the page asked for this end.
  expect(events).toEqual([[id, expect.objectContaining({ event: 'started', channels: 2 })]])
})

test('a capture ends with its document, and a fresh page finds none', async () => {
  const { page, start, hasEnded } = startOnWindows(ENDS_WITH_INPUT)
  await start()
  page.emit('navigated', 'reloaded')
  // The lost document has already stopped the first capture, so it is not counted. The second one
  // below still runs when the page asks, and counts.
  expect(await page.call('system-audio:native-release-owner')).toBe(0)
  await start()
  expect(await page.call('system-audio:native-release-owner')).toBe(1)
  await vi.waitFor(() => expect(hasEnded()).toBe(true), 20_000)
})

// The second program writes sound but never says `started`, so nobody reads its output. It must be
// drained after the exit, or the end would not be reported.
test.each([
  ['console.error("Add-Type : Cannot add type."); process.exitCode = 1', 'Add-Type : Cannot add type.', 'code 1'],
  ['process.stdout.write(Buffer.alloc(4)); console.error("late")', 'late', 'code 0'],
])('the page learns that the helper %j ended by itself', async (program, text, how) => {
  const { page, start } = startOnWindows(program)
  const id = await start()
  const failure = { event: 'error', stage: 'exit', message: `The helper exited (${how})` }
  await vi.waitFor(
    () =>
      expect(page.pushed('system-audio:native-event')).toEqual([
        [id, { event: 'stderr', text }],
        [id, failure],
      ]),
    20_000,
  )
})

test('a helper that hangs is stopped, and its page learns of it', async () => {
  const { page } = installFakeShell().openWindow()
  const captures = new NativeCaptures(10)
  const hung = spawn(process.execPath, ['-e', STARTED + DEAF])
  const id = await captures.start(page, hung)
  const events = () => page.pushed('system-audio:native-event')
  // Quiet sweeps count only after `started`, so the sweeps below must not begin before it.
  await vi.waitFor(() => expect(events()).toHaveLength(1), 20_000)
  // Two quiet sweeps are tolerated and the third stops the helper. The fourth passes over it, as
  // it is already stopping.
  expect([1, 2, 3, 4].map(() => captures.stopHungCaptures())).toEqual([0, 0, 1, 0])
  expect(events().at(-1)).toEqual([id, { event: 'error', stage: 'capture', message: 'The helper hangs' }])
  expect(await once(hung, 'exit')).toEqual([null, 'SIGKILL'])
})

test('a helper that ignores its closed input is killed, and one whose window is gone is swept up', async () => {
  const shell = installFakeShell()
  const captures = new NativeCaptures(10)
  const window = shell.openWindow()
  const deaf = spawn(process.execPath, ['-e', DEAF])
  const id = await captures.start(window.page, deaf)
  // The page emits nothing here, so its watcher stays silent and only the sweep can notice.
  vi.spyOn(window.page, 'isDestroyed').mockReturnValue(true)
  expect([captures.sweepOrphanedCaptures(), captures.sweepOrphanedCaptures()]).toEqual([1, 0])
  // True although the sweep has stopped it: the capture stays known until its process has closed.
  expect(captures.stopNativeCapture(id)).toBe(true)
  expect(await once(deaf, 'exit')).toEqual([null, 'SIGKILL'])
})

test('without the helper, and on other systems, only the browser captures', async () => {
  const { shell, page, source, start } = startOnWindows('')
  rmSync(source)
  expect(await page.call('system-audio:native-plan')).toMatchObject({ reason: 'helper_missing', candidates: [] })
  shell.app.platform = 'linux'
  // The source is still missing, yet the reason names the system, so that is decided first. The
  // platform is read at each request, not just at the start.
  expect(await page.call('system-audio:native-plan')).toMatchObject({ reason: 'not_windows', candidates: [] })
  await expect(start()).rejects.toMatchObject({ code: 'NOT_SUPPORTED' })
})
