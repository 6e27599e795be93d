/*
 * Checks the memory log, the watchdog of the main thread, the forwarding of a child's output and
 * the stored consent to crash reports. The memory log runs on fake timers, with made-up processes
 * and a made-up page, and its lines are collected in an array. The watchdog test blocks the real
 * thread instead. Timers and mocks are restored after each test, so the real clock is back for the
 * next one.
 */
import { once } from 'node:events'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import type { RecordingState } from '@bridge/namespaces/recording'
import { getUserDataDir } from '@main/shell'
import { attachBoundedChildLogDrain } from '@node/processes/child-log'
import { MINUTE } from '@shared/time/durations'
import { installFakeShell } from '@test/fixtures/shell'
import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { serveDiagnostics } from '.'
import { getBreadcrumbs } from './breadcrumbs'
import { isCrashReportingEnabled } from './consent'
import { startRecordingMemoryLog } from './memory-log'
import { startMainThreadWatchdog } from './watchdog'

const MB = 1024 * 1024

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

describe('the memory log', () => {
  // The timers must be faked before the log starts, or its interval would run in real time. The
  // recording is handed back as the same object the log reads, so a test switches recordings by
  // changing its fields.
  function record(evaluate: () => Promise<unknown>, heapUsage: { v8Heap: number } | null = null) {
    vi.useFakeTimers()
    const lines: string[] = []
    const recording: RecordingState = { kind: 'meeting', sessionId: 's1', startedAt: Date.now() }
    startRecordingMemoryLog({
      log: { write: (_level, line) => lines.push(line) },
      getRecording: () => recording,
      getProcesses: async () => [
        { type: 'Browser', pid: 1, workingSetBytes: 400 * MB, peakWorkingSetBytes: 500 * MB },
        { type: 'Tab', pid: 2, workingSetBytes: 9 * MB, peakWorkingSetBytes: 10 * MB, privateBytes: 11 * MB },
      ],
      // Process id 2 is that of the Tab above, which is why the line calls it 'Tab(recording)'.
      getOwner: () => ({ evaluate, getHeapUsage: async () => heapUsage, getProcessId: async () => 2 }),
    })
    return { lines, recording, heaps: () => lines.map((line) => /jsHeap=(\S+)/.exec(line)?.[1]) }
  }

  test("shows the page's reply a minute late, starts over with each recording, and is silent in between", async () => {
    // The negative number and the text are not usable sizes, and neither shows up in the expected
    // line.
    const breakdown = { v8Heap: 31 * MB, external: -1, blinkAllocated: 95 * MB, blinkTotal: 140 * MB, images: 'many' }
    const { lines, recording, heaps } = record(async () => 204 * MB, breakdown)
    await vi.advanceTimersByTimeAsync(2 * MINUTE)
    // A new session must not show the reply that the last one was waiting for, so its first line
    // says 'pending' again.
    recording.sessionId = 's2'
    await vi.advanceTimersByTimeAsync(MINUTE)
    recording.kind = 'none'
    await vi.advanceTimersByTimeAsync(MINUTE)
    // Three lines for four minutes: the last minute had no recording.
    expect(heaps()).toEqual(['pending', '204', 'pending'])
    expect(lines[1]).toBe(
      '[Memory] meeting min=2 MB: jsHeap=204 v8Heap=31 blink=95/140 Browser#1 ws=400 peak=500, Tab(recording)#2 ws=9 peak=10 private=11',
    )
  })

  test.each([
    { page: 'hangs', answer: () => new Promise(() => {}), heap: 'no-reply', probes: 1 },
    { page: 'fails', answer: () => Promise.reject(new Error('gone')), heap: 'unknown', probes: 3 },
  ])('says $heap of a page that $page', async ({ answer, heap, probes }) => {
    const evaluate = vi.fn(answer)
    const { heaps } = record(evaluate)
    await vi.advanceTimersByTimeAsync(3 * MINUTE)
    expect(heaps()).toEqual(['pending', heap, heap])
    // A page that hangs is asked once in three minutes, as no second question is sent while the
    // first is open. A page that fails is asked again each minute.
    expect(evaluate).toHaveBeenCalledTimes(probes)
  })
})

test('the watchdog reports a stalled event loop', async () => {
  const onBlock = vi.fn()
  onTestFinished(startMainThreadWatchdog({ tickIntervalMs: 5, blockThresholdMs: 50, onBlock }))
  // Starts a second watchdog with the defaults and stops it at once; the first must go on
  // regardless.
  startMainThreadWatchdog()()
  // Nobody changes or wakes the zero, so this holds the whole thread for 80 ms, well over the
  // threshold of 50.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 80)
  // The report can only come once the loop turns again, hence the polling.
  await expect.poll(() => onBlock.mock.calls[0]?.[0]).toBeGreaterThanOrEqual(80)
  expect(getBreadcrumbs().at(-1)).toMatchObject({ category: 'main_thread_blocked', data: { threshold_ms: 50 } })
})

test("a child's output is forwarded in whole lines up to the cap, and drained beyond it", async () => {
  const log = vi.spyOn(console, 'log')
  // 'two' is split across chunks and must come out whole; the carriage return and the empty line
  // must vanish. The two floods of 6 bytes each are the 12 drained bytes in the last message.
  const stdout = Readable.from(['one\r\n\ntw', 'o\nthree\n', 'flood\n', 'flood\n'])
  attachBoundedChildLogDrain({ stdout }, 'worker', 12)
  await once(stdout, 'end')
  expect(log.mock.calls.flat()).toEqual([
    '[worker] one',
    '[worker] two',
    '[worker] three',
    '[worker] log forward cap (12 bytes) reached; further child output is drained but not forwarded.',
    '[worker] (12 bytes of child output were drained without forwarding)',
  ])
})

describe('consent to crash reports', () => {
  const consentFile = () => join(getUserDataDir(), 'diagnostics-consent.json')

  // Null stands for no file, which means yes. A file cut short means no, because it may have held
  // one.
  test.each([
    [null, true],
    ['{"crashReports":true}', true],
    ['{"crashReports":false}', false],
    ['{"crashRep', false],
  ])('the file %s means %s', (content, enabled) => {
    installFakeShell()
    if (content) writeFileSync(consentFile(), content)
    expect(isCrashReportingEnabled()).toBe(enabled)
  })

  test('a choice reaches the pages that load next, and holds even when it cannot be saved', async () => {
    const shell = installFakeShell()
    const { page } = shell.openWindow()
    const published: boolean[] = []
    serveDiagnostics(() => published.push(isCrashReportingEnabled()))
    expect(isCrashReportingEnabled()).toBe(true)
    // A folder in the file's place makes each save fail. It comes after the first read, because
    // reading a folder is not the same as finding no file and would mean no.
    mkdirSync(consentFile())
    expect(await page.call('diagnostics:set-crash-reports', { enabled: false })).toMatchObject({ ok: false })
    expect(published).toEqual([false])
    // Without an argument the call falls back to enabled, which also replaces the choice held in
    // memory.
    await page.call('diagnostics:set-crash-reports')
    expect(await page.call('diagnostics:get-crash-reports')).toEqual({ enabled: true })
  })
})
