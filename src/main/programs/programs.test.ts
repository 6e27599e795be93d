/*
 * Checks running programs, calling ffmpeg, finding its binaries and opening links. The process
 * tests start real shell scripts and the ffmpeg test a real ffmpeg, so both need those commands on
 * the system. The shell around them is a fake, whose folders, platform and list of opened links
 * the tests set or read.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type RunOptions, runProgram } from '@node/processes/run'
import { SECOND } from '@shared/time/durations'
import { isRunning } from '@test/fixtures/is-running'
import { installFakeShell } from '@test/fixtures/shell'
import { waitUntil } from '@test/fixtures/wait-until'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { runFfmpeg } from './ffmpeg'
import { resolveFfmpegPath, resolveFfprobePath } from './ffmpeg-path'
import { openExternalSafely } from './open-external'

const runScript = (script: string, options?: Partial<RunOptions>) =>
  runProgram('sh', ['-c', script], { timeoutMs: 20_000, ...options })

describe('a program', () => {
  test('returns its exit code and the end of its output, also when it ignores its input', async () => {
    // The script never reads its input, which is far larger than a pipe holds, so writing it
    // cannot complete. The limit of 7 characters keeps exactly `100000` and its line break from
    // the end of the long output.
    const script = 'seq 100000; echo broken >&2; exit 3'
    const result = await runScript(script, { maxOutputLength: 7, input: Buffer.alloc(1_000_000) })
    expect(result).toEqual({ exitCode: 3, stdout: '100000\n', stderr: 'broken\n' })
  })

  test('that is missing, or too slow, rejects', async () => {
    await expect(runProgram('no-such-program', [], { timeoutMs: 1000 })).rejects.toMatchObject({ code: 'ENOENT' })
    await expect(runScript('exec sleep 60', { timeoutMs: 10 })).rejects.toMatchObject({ code: 'TIMEOUT' })
  })

  // Signal 0 only asks whether the process exists, and ESRCH means that it does not.
  test('that ignores the polite request is gone all the same when the cancel is reported', async () => {
    const cancel = new AbortController()
    let pid = 0
    const onOutput = (text: string) => {
      pid = Number(text)
      cancel.abort()
    }
    // The trap is set before the pid is printed, so the cancel cannot arrive too early. `exec`
    // keeps both the pid and the ignored signal, so `sleep` itself is the process that has to be
    // killed.
    const run = runScript('trap "" TERM; echo $$; exec sleep 60', { signal: cancel.signal, graceMs: 20, onOutput })
    await expect(run).rejects.toMatchObject({ code: 'CANCELLED' })
    expect(() => process.kill(pid, 0)).toThrow('ESRCH')
  })

  test('that goes silent is stopped, and its own children with it', async () => {
    let pid = 0
    const onErrorOutput = (text: string) => {
      pid = Number(text)
    }
    // Only these two are faked, so that the test can jump over the silence while real processes
    // run on.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    onTestFinished(() => void vi.useRealTimers())
    // `$!` is the pid of the background `sleep`, not of the shell, and `wait` keeps the shell
    // alive beside it.
    const run = runScript('sleep 600 & echo $! >&2; wait', { stallMs: SECOND, hasChildren: true, onErrorOutput })
    await waitUntil('its child', () => pid)
    vi.advanceTimersByTime(SECOND)
    await expect(run).rejects.toMatchObject({ code: 'STALLED' })
    await waitUntil('its end', () => !isRunning(pid))
  })
})

test('ffmpeg reports progress, says why it failed, and reads only local files', async () => {
  const folder = installFakeShell().app.getFolder('temp')
  const output = join(folder, 'out.wav')
  const progress: number[] = []
  const options = { timeoutMs: 20_000, onProgress: (seconds: number) => progress.push(seconds) }

  // The input never ends, so `-t 2` before `-i` is what stops it. The result is two seconds of
  // silence, which the later steps use.
  await runFfmpeg(['-f', 's16le', '-t', '2', '-i', '/dev/zero', output], options)
  // With 0 digits the value may be off by less than 0.5: 1.6 passes and 1.5 does not.
  expect(progress.at(-1)).toBeCloseTo(2, 0)
  await expect(runFfmpeg(['-i', join(folder, 'gone.wav'), output], options)).rejects.toThrow('No such file')
  await expect(runFfmpeg(['-i', 'http://localhost:1/a', output], options)).rejects.toMatchObject({ code: 'BAD_INPUT' })

  // ffmpeg goes by the content, so this is read as a playlist despite its ending. The file it
  // names does exist, so the refusal is not about a missing one.
  const playlist = join(folder, 'playlist.mp3')
  writeFileSync(playlist, 'ffconcat version 1.0\nfile out.wav\n')
  await expect(runFfmpeg(['-i', playlist, join(folder, 'copy.wav')], options)).rejects.toThrow('not on whitelist')
  const lines: string[] = []
  await runFfmpeg(['-i', output, '-af', 'silencedetect=d=1', '-f', 'null', '-'], {
    ...options,
    onLogLine: (line) => lines.push(line),
  })
  // The two seconds of silence exceed the one second that `d=1` asks for, so a start at 0 is
  // logged.
  expect(lines).toContainEqual(expect.stringContaining('silence_start: 0'))
})

test.each([
  { platform: 'linux', file: 'ffprobe' },
  { platform: 'win32', file: 'ffprobe.exe' },
] as const)(
  'a packed $file is used, while ffmpeg, which is not packed, comes from the system',
  ({ platform, file }) => {
    const { app } = installFakeShell()
    app.platform = platform
    const folder = join(app.getFolder('resources'), 'bin')
    mkdirSync(folder)
    // An empty file will do, because the lookup only tests that it exists.
    writeFileSync(join(folder, file), '')
    expect([resolveFfprobePath(), resolveFfmpegPath()]).toEqual([join(folder, file), 'ffmpeg'])
  },
)

test.each([
  ['https://example.com/help', 'opened'],
  ['mailto:ada@example.com', 'opened'],
  ['file:///C:/help?article=meeting-mode', 'refused-local-file'],
  ['not a link', 'refused-unparsable'],
  ['smb://host/share/run.exe', 'failed'],
  ['javascript:alert(1)', 'failed'],
])('the link %s is %s', async (link, outcome) => {
  const shell = installFakeShell()
  expect(await openExternalSafely(link)).toBe(outcome)
  expect(shell.outside.urls).toEqual(outcome === 'opened' ? [link] : [])
})
