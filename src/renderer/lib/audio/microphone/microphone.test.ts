/*
 * Runs the preflight check on made-up readings, synthetic streams and a refusing opener, and the
 * label classifier on sample names. The durations are short because takeReadings really waits 16
 * ms for each reading.
 */
import { constantStream } from '@test/pages/sound'
import { expect, onTestFinished, test, vi } from 'vitest'
import { classifyHearingInput } from './hearing-input'
import { MicPreflightError, runMicPreflightCheck, takeReadings } from './preflight'

// 100 ms allow 6 readings and the extension of 200 ms another 12. Sound from reading 9 ends the
// extension at once, with 9 readings, and sound from reading 19 comes after the last one, the
// 18th.
test.each([
  { soundFrom: 1, result: { ok: true, samplesReceived: 6 } },
  { soundFrom: 9, result: { ok: true, samplesReceived: 9 } },
  { soundFrom: 19, result: { ok: false, reason: 'all-zero', samplesReceived: 18, rmsAvg: 0 } },
  { soundFrom: 19, abortAt: 3, result: { ok: false, reason: 'aborted', samplesReceived: 3 } },
])('sound from reading $soundFrom gives $result', async ({ soundFrom, abortAt, result }) => {
  const check = new AbortController()
  let count = 0
  const readRms = () => {
    if (++count === abortAt) check.abort()
    return count >= soundFrom ? 0.01 : 0
  }
  expect(await takeReadings(readRms, { durationMs: 100, extendMs: 200, signal: check.signal })).toMatchObject(result)
})

// The faint sample is negative because the conversion to bytes rounds down: 128 × (1 − 0.0001)
// gives 127, one step from silence, while +0.0001 would stay at 128.
test('the faintest sound passes and digital silence does not; either way the microphone is released', async () => {
  const [faint, silent] = [constantStream(-0.0001), constantStream(0)]
  const patient = { durationMs: 50, extendMs: 30_000 }
  expect(await runMicPreflightCheck(patient, async () => ({ stream: faint }))).toMatchObject({ ok: true })
  const hasty = { durationMs: 50, extendMs: 50 }
  expect(await runMicPreflightCheck(hasty, async () => ({ stream: silent }))).toMatchObject({ reason: 'all-zero' })
  expect([faint.active, silent.active]).toEqual([false, false])
})

test('a refused microphone is logged in one line and explained, unless the check is bypassed', async () => {
  const warn = vi.spyOn(console, 'warn')
  onTestFinished(() => warn.mockRestore())
  const refuse = () => Promise.reject(new DOMException('Permission denied', 'NotAllowedError'))
  // The bypass returns before the microphone is opened, so this call adds no line to the warnings
  // compared below.
  expect(await runMicPreflightCheck({ bypass: true }, refuse)).toMatchObject({ ok: true })

  const result = await runMicPreflightCheck({ deviceId: 'usb' }, refuse)
  expect(!result.ok && new MicPreflightError(result).message).toMatch(/^The microphone could not be opened/)
  expect(warn.mock.calls.map(([line]) => line.replace(/Ms=\d+/, 'Ms=0'))).toEqual([
    '[MicPreflight] failed reason=no-mic-access device="unknown" requestedDevice=chosen listenedMs=0 samples=0 ' +
      'rms=0.00000 error=NotAllowedError message="Permission denied"',
  ])
})

// The first two labels fit both patterns, which shows that the remote microphone is tested first.
// The sixth holds a listed word only inside a longer one, and the word boundaries reject that.
test.each([
  ['Phonak Roger On', 'remote-mic'],
  ['ReSound Multi Mic', 'remote-mic'],
  ['Roger’s AirPods', null],
  ['Cochlear Nucleus 8', 'hearing-device'],
  ['Médel AudioLink', 'hearing-device'],
  ['Insignia Headset', null],
  ['', null],
])('"%s" is %s', (label, kind) => {
  expect(classifyHearingInput(label)).toBe(kind)
})
