/*
 * Checks native screen recording from the pure helpers up to real ffmpeg runs. The first tests
 * feed fixed text and sizes to the argument builder, the output parsers and the display picker.
 * The middle ones start `NativeCaptures` in a fake shell with made-up probes and captures, to see
 * which backend is chosen and what is left after a failure. The tests on a virtual display need a
 * working ffmpeg and wait for real pictures. The last group drives `NativePicture` with fake
 * captures, mostly on stopped clocks, so that the times in its parts list can be checked to the
 * millisecond.
 */
import { chmodSync, copyFileSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { measureDuration } from '@main/media/duration'
import { joinFilms } from '@main/media/film'
import type { ProgramResult, runProgram } from '@node/processes/run'
import { deferred } from '@shared/deferred'
import { AppError } from '@shared/errors'
import { HOUR, SECOND } from '@shared/time/durations'
import { installFakeShell } from '@test/fixtures/shell'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { startVirtualDisplay } from '@test/fixtures/virtual-display'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ActiveSession } from '../screen/manager'
import { buildFfmpegCaptureArgs, type CaptureLine, resolveCaptureScale } from './arguments'
import { ChangeSampler } from './change-sampler'
import { FfmpegScreenCapture } from './ffmpeg-screen-capture'
import { isDdagrabOptedIn, NativeCaptures } from './native-capture'
import { NativePicture } from './native-picture'
import {
  classifyNvencProbeStderr,
  parseAvfoundationScreenIndex,
  parseDdagrabSize,
  parseFfmpegFrameCount,
  parseFfmpegTimeSeconds,
} from './output'
import * as probes from './probes'
import { parseGetWindowRectStdout, parseWindowSourceHwnd, pickDisplayForRect } from './region'
import { grabNativeScreenshot } from './screenshot'

const region = (x: number, width: number, height = 1440) => ({ x, y: 0, width, height })

/**
 * A second display to the right of one that is 2560 wide. Cases spread their changes over it one
 * level deep, so a case that gives `input` replaces the backend and its region together.
 */
const BASE: CaptureLine = {
  input: { backend: 'gdigrab', region: region(2560, 2560) },
  size: region(2560, 2560),
  outputPath: 'out.mp4',
  frameRate: 30,
}

// Each expected text is one unbroken stretch of the command line, so it also proves that nothing
// stands between its options: in the first case no `-vf` comes between the input and the encoder.
// For the odd width, trunc(2559/2)*2 gives 2558, as yuv420p needs even sides.
test.each<[string, Partial<CaptureLine>, string]>([
  [
    'a second display as it is',
    {},
    '-f gdigrab -framerate 30 -draw_mouse 1 -offset_x 2560 -offset_y 0 -video_size 2560x1440 -i desktop -c:v libx264',
  ],
  ['a smaller picture', { resolution: '720p' }, '-i desktop -vf scale=-2:720 -c:v libx264'],
  ['an odd width', { size: region(0, 2559) }, '-vf crop=trunc(iw/2)*2:trunc(ih/2)*2 -c:v libx264'],
  [
    'macOS',
    { input: { backend: 'other', args: ['-i', '1:none'] }, resolution: '1080p' },
    '-y -i 1:none -vf fps=30,scale=-2:1080,format=yuv420p',
  ],
  [
    'pictures that stay on the card',
    { input: { backend: 'ddagrab' }, encoder: 'h264_nvenc' },
    'draw_mouse=1 -c:v h264_nvenc -preset p4 -rc vbr -cq 23 -g 60 -movflags',
  ],
  [
    'pictures that leave the card',
    { input: { backend: 'ddagrab' } },
    '-vf hwdownload,format=bgra -c:v libx264 -preset veryfast -crf 23 -pix_fmt yuv420p -g 60',
  ],
])('ffmpeg records %s', (_, changes, expected) => {
  const args = buildFfmpegCaptureArgs({ ...BASE, ...changes }).join(' ')
  expect(args).toContain(expected)
  // ffmpeg applies options to the file named after them, so the output has to come last.
  expect(args).toMatch(/ out\.mp4$/)
})

test('a picture is never scaled up', () => {
  // The wish for 2160 lines is still reported, but a source of 1912 lines is recorded as it is,
  // without a filter. In the next case wish and source are equal, and no requested height is
  // reported at all.
  expect(resolveCaptureScale(1912, '4k')).toEqual({ requestedHeight: 2160, outputHeight: 1912, filter: null })
  expect(resolveCaptureScale(1440, '1440p')).toMatchObject({ requestedHeight: undefined, outputHeight: 1440 })
})

test('what the programs say is read', () => {
  // 1 × 3600 + 2 × 60 + 3.5 = 3723.5.
  expect(parseFfmpegTimeSeconds('frame=120 fps=30 time=01:02:03.50 bitrate=2073.0kbits/s')).toBe(3723.5)
  // ffmpeg rewrites its status line after a carriage return, so one text can hold several counters
  // and the last one counts. Zero frames is an answer of its own and must not be confused with
  // null, which means no counter was seen.
  expect(
    ['\rframe=    0 fps=0\rframe=   15 fps=30\rframe=   30 fps=30', 'frame=    0', 'no counter'].map(
      parseFfmpegFrameCount,
    ),
  ) //
    .toEqual([30, 0, null])
  const devices =
    'AVFoundation video devices:\n[0] FaceTime\n[1] Capture screen 0\nAVFoundation audio devices:\n[0] Mic'
  // The number in brackets is the answer, not the place in the list. With "Capture card 0" in its
  // place there is no screen, and the cameras and microphones must not be taken for one.
  expect([devices, devices.replace('screen', 'card')].map(parseAvfoundationScreenIndex)).toEqual([1, null])
  expect([
    parseDdagrabSize('[ddagrab] Opened dxgi output 0 with dimensions 2560x1440'),
    parseDdagrabSize('[ddagrab] Failed to duplicate output'),
  ]).toEqual([{ width: 2560, height: 1440 }, null])
  // The order of the patterns matters: "Unknown encoder nvenc" would also match the loose `nvenc`
  // pattern of `init-failed`, but `encoder-absent` is tried first. "Killed" matches none and
  // becomes `probe-error`.
  expect(
    ['Unknown encoder nvenc', 'Unrecognized option cq', 'Cannot load nvcuda.dll', 'Killed'].map(
      classifyNvencProbeStderr,
    ),
  ).toEqual(['encoder-absent', 'argument-rejected', 'init-failed', 'probe-error'])
  // Other output before the marker is skipped, and a negative left edge is valid for a display
  // left of the main one. The last rectangle is refused because its right edge, 50, lies before
  // its left edge, 100.
  expect(
    ['WARNING: something\nQVRECT -2560 0 0 1440\r\n', 'QVRECT FAIL', 'QVRECT 100 100 50 200'].map(
      parseGetWindowRectStdout,
    ),
  ).toEqual([{ left: -2560, top: 0, right: 0, bottom: 1440 }, null, null])
  // A handle of zero, a missing last field and a screen source all give null.
  expect(['window:68818:0', 'window:0:0', 'window:68818', 'screen:1:0'].map(parseWindowSourceHwnd)) //
    .toEqual([68818, null, null, null])
  expect(
    [' yes ', 'TRUE', 'off', undefined].map((QUORVEL_ENABLE_DDAGRAB) => isDdagrabOptedIn({ QUORVEL_ENABLE_DDAGRAB })),
  ).toEqual([true, true, false, false])
})

test('a window lies on the display that holds its middle, else on the nearest', () => {
  const displays = [region(0, 1000), region(1000, 1000)].map((each, index) => ({
    display: { id: `${index}`, bounds: each, workArea: each },
    region: each,
  }))
  const pick = (left: number, right: number) => {
    const picked = pickDisplayForRect({ left, top: 0, right, bottom: 10 }, displays)
    return picked && [picked.display.id, picked.match]
  }
  // The middle of 900 to 1100 is 1000, which is the first column of the second display: a left
  // edge belongs to its display, a right edge does not. 2150 and -30 lie on neither display, so
  // the closer one is taken.
  expect([pick(900, 1100), pick(2100, 2200), pick(-50, -10)]) //
    .toEqual([
      ['1', 'contains'],
      ['1', 'nearest'],
      ['0', 'nearest'],
    ])
})

/** Captures that say at once whether they have frames. */
function startOnWindows({
  environment = {},
  ddagrabFrames = true,
  size = region(0, 1920, 1080),
  audioLead = 0,
  isSilent = false,
} = {}) {
  const shell = installFakeShell()
  const bounds = region(0, 1920, 1080)
  shell.setDisplays({ id: 'a', bounds, workArea: bounds })
  const lines: CaptureLine[] = []
  const abort = vi.fn(async () => {})
  const probeDdagrabCapture = vi.fn(async () => ({ ok: true as const, ...size }))
  const captures = new NativeCaptures({
    platform: 'win32',
    environment,
    storePicture: () => {},
    probes: {
      ...probes,
      probeDdagrabCapture,
      // Keeps the encoder the same on every computer, whatever graphics card runs the tests.
      probeNvencEncoder: async () => ({ encoder: 'libx264', failure: 'encoder-absent', detail: null }),
    },
    createCapture(line) {
      lines.push(line)
      // Only the graphics card's backend can be made to give no frames, so the gdigrab that
      // follows it always works.
      const hasFrames = line.input.backend !== 'ddagrab' || ddagrabFrames
      // `lost` never settles, so `NativePicture` does not try to replace this capture behind the
      // test's back.
      const capture = {
        waitForFirstFrame: async () => hasFrames,
        waitForCaptureEvidence: async () => !isSilent,
        startedAt: Date.now(),
        lost: new Promise(() => {}),
        failure: '',
        stop: async () => '',
        abort,
      }
      return capture as unknown as FfmpegScreenCapture
    },
    // The middle of this window is at 105, 105, which is on the only display.
    measureWindow: async () => ({ left: 10, top: 10, right: 200, bottom: 200 }),
  })
  const session = { folder: '/session', ended: null, nativeCapture: null } as unknown as ActiveSession
  const options = { displayId: 'a', frameRate: 30, resolutionPreset: '1080p', cursor: true }
  // Moves the start of the sound back by `audioLead` seconds, as if a window had been tried in
  // vain for that long. With a lead of zero, `start` leaves these options out.
  const afterWindow = { windowFallback: { sourceId: 'window:7:0' }, audioStartEpochMs: Date.now() - audioLead * SECOND }
  const start = () => captures.start(session, audioLead ? { ...options, ...afterWindow } : options)
  return { captures, start, session, lines, abort, probeDdagrabCapture }
}

test.each([
  ['nobody asked for it', {}, 'gdigrab', 0],
  [
    'the card holds another display',
    { environment: { QUORVEL_ENABLE_DDAGRAB: '1' }, size: region(0, 2560) },
    'gdigrab',
    2,
  ],
  ['it works', { environment: { QUORVEL_ENABLE_DDAGRAB: '1' } }, 'ddagrab', 2],
  ['no frame comes', { environment: { QUORVEL_ENABLE_DDAGRAB: '1' }, ddagrabFrames: false }, 'gdigrab', 1],
] as const)("the graphics card's own pictures: %s", async (_, computer, captureBackend, probeCount) => {
  const { start, abort, probeDdagrabCapture } = startOnWindows(computer)
  // Two starts on the same `NativeCaptures` show what it remembers. A card that gave no frame is
  // not probed again, hence one probe, while a card that works or holds another display is probed
  // at each start.
  expect([await start(), await start()]).toMatchObject([{ ok: true, captureBackend }, { captureBackend }])
  expect(probeDdagrabCapture).toHaveBeenCalledTimes(probeCount)
  expect(abort).toHaveBeenCalledTimes('ddagrabFrames' in computer ? 1 : 0)
})

// A precision of -1 allows a difference of less than 5 seconds, which leaves room for the time the
// start itself takes. At 200 seconds the lead is given up and becomes null.
test.each([
  [20, expect.closeTo(20, -1)],
  [200, null],
])('after a window without a picture for %d s, the sound is cut to fit', async (audioLead, expected) => {
  const { start, session } = startOnWindows({ audioLead })
  expect(await start()).toMatchObject({ fallbackDisplayId: 'a', fallbackDisplayResolvedFrom: 'window-rect' })
  expect(session.nativeCapture).toMatchObject({ videoPath: '/session/recording-native.mp4', audioLead: expected })
})

test('the sampler of the automatic screenshots is started again after it has ended', async () => {
  const { captures, start, session } = startOnWindows()
  await start()
  // Here it ends at once, as on a locked Windows.
  const sample = () => captures.sampleChange(session)
  const ended = { pending: true, error: expect.stringContaining('ended') }
  await vi.waitFor(() => expect(sample()).toMatchObject(ended), 20 * SECOND)
  // The call that reported the end also cleared the way for a fresh sampler, which has no frame to
  // show yet.
  expect(sample()).toMatchObject({ pending: true, error: 'no frame yet' })
  await session.nativeCapture?.stop()
})

test('an ffmpeg that never answers is given up', async () => {
  const { start, session, abort } = startOnWindows({ isSilent: true })
  await expect(start()).rejects.toThrow('The display could not be recorded')
  // The capture is aborted once and the session holds none, so nothing half started is left
  // behind.
  expect([abort.mock.calls.length, session.nativeCapture]).toEqual([1, null])

  const bin = join(installFakeShell().app.getFolder('resources'), 'bin')
  mkdirSync(bin)
  // `exec` puts the sleep in place of the shell, so that ending the process ends the sleep too and
  // leaves no child behind.
  writeFileSync(join(bin, 'ffmpeg'), '#!/bin/sh\nexec sleep 600\n')
  chmodSync(join(bin, 'ffmpeg'), 0o755)
  const capture = new FfmpegScreenCapture(BASE)
  expect(await capture.waitForCaptureEvidence(50)).toBe(false)
  await capture.abort('it says nothing')
})

test('ffmpeg records a real display, and its film plays also when it never came to an end', async () => {
  // The width is odd on purpose: 641 cannot be encoded as yuv420p until it is made even.
  const display = await startVirtualDisplay({ windowManager: false, size: '641x360' })
  onTestFinished(display.stop)
  const args = ['-f', 'x11grab', '-framerate', '30', '-i', display.name]
  const folder = temporaryFolder()
  const outputPath = join(folder, 'screen.mp4')
  const size = { width: 641, height: 360 }
  const capture = new FfmpegScreenCapture({ input: { backend: 'other', args }, size, outputPath, frameRate: 30 })
  expect(await capture.waitForFirstFrame(20 * SECOND)).toBe(true)
  const sampler = new ChangeSampler({ x: 0, y: 0, ...size }, args)
  await vi.waitFor(() => expect(sampler.sample()).toMatchObject({ ok: true, width: 64, height: 36 }), 20 * SECOND)
  sampler.stop()
  // A copy taken while ffmpeg is still writing is what a crash would leave: a file without its
  // proper end. Early copies may hold too little, so copying and measuring are repeated together.
  const copy = join(folder, 'after-a-crash.mp4')
  await vi.waitFor(async () => {
    copyFileSync(outputPath, copy)
    expect(await measureDuration(copy)).toBeGreaterThan(0.3)
  }, 20 * SECOND)
  expect(await capture.stop()).toBe(outputPath)
  expect(statSync(outputPath).size).toBeGreaterThan(1000)
  expect(await measureDuration(outputPath)).toBeGreaterThan(0.3)

  const later = new FfmpegScreenCapture({ input: { backend: 'other', args }, size, outputPath, frameRate: 30 })
  expect(await later.waitForCaptureEvidence(20 * SECOND)).toBe(true)
  // Only `Date` is replaced, so timers and ffmpeg run on. Nobody stops this capture: the clock
  // going back by an hour has to settle `lost`, or the test hangs on the last line.
  vi.useFakeTimers({ now: Date.now() - HOUR, toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  await later.lost
})

test('a picture that breaks off and is paused is one film, in which only the pause is missing', async () => {
  const display = await startVirtualDisplay({ windowManager: false, size: '320x180' })
  onTestFinished(display.stop)
  const line = { size: { width: 320, height: 180 }, frameRate: 30 }
  const folder = temporaryFolder()
  const captures: FfmpegScreenCapture[] = []
  const begin = async (outputPath: string) => {
    const isFirst = captures.length === 0
    // `-t 1` before the input makes the first capture end by itself after a second. That settles
    // its `lost`, and `NativePicture` begins the second part.
    const args = [...(isFirst ? ['-t', '1'] : []), '-f', 'x11grab', '-framerate', '30', '-i', display.name]
    const capture = new FfmpegScreenCapture({ ...line, input: { backend: 'other', args }, outputPath })
    captures.push(capture)
    expect(await capture.waitForCaptureEvidence(20 * SECOND)).toBe(true)
    return capture
  }
  const onMoved = vi.fn()
  const picture = new NativePicture(folder, begin, { onMoved })
  const soundStartedAt = Date.now()
  await picture.record(soundStartedAt)
  expect(picture.audioLead).toBeCloseTo(((captures[0]?.startedAt ?? 0) - soundStartedAt) / SECOND)
  // The list is first written with the second part, so this call means that the replacement is
  // recording.
  await vi.waitFor(() => expect(onMoved).toHaveBeenCalledOnce(), 20 * SECOND)
  // Asked for at once, as when the person changes their mind: each waits for the one before.
  const pause = 0.5 * SECOND
  // The start of the sound moves on by the length of the pause, because the sound has no gap
  // there: later parts then begin half a second earlier on its clock.
  await Promise.all([picture.pause(), picture.record(soundStartedAt + pause)])
  await picture.stop()

  const film = join(folder, 'whole.mp4')
  await joinFilms(picture.videoPath, film)
  // The second part is passed over because it does not affect the length. Each part is cut where
  // the next begins, so the film runs from the first start to the last one, less the pause, plus
  // the whole last part.
  const [first = 0, , last = 0] = captures.map(({ startedAt }) => startedAt)
  const lastLength = await measureDuration(join(folder, 'recording-native-3.mp4'))
  expect(await measureDuration(film)).toBeCloseTo((last - first - pause) / SECOND + lastLength, 1)
})

/**
 * An empty capture is already lost and has no frame, so `NativePicture` drops its part and starts
 * to replace it at once.
 */
function fakeCapture(startedAt: number, isEmpty = false): FfmpegScreenCapture {
  const lost = isEmpty ? Promise.resolve() : new Promise(() => {})
  const capture = { startedAt, lost, waitForFirstFrame: async () => !isEmpty, stop: async () => '' }
  return capture as unknown as FfmpegScreenCapture
}

test('a picture that does not come back at once is told, and tried again', async () => {
  // The first try to replace the empty part comes without a wait and is refused. Then `onLost` is
  // called, and after two real seconds the next try succeeds.
  const begin = vi
    .fn<(path: string) => Promise<FfmpegScreenCapture>>()
    .mockResolvedValueOnce(fakeCapture(1000, true))
    .mockRejectedValueOnce(new Error('Windows is locked'))
    .mockResolvedValueOnce(fakeCapture(5000))
  const events = { onLost: vi.fn(), onMoved: vi.fn() }
  const picture = new NativePicture(temporaryFolder(), begin, events)
  await picture.record(0)
  await vi.waitFor(() => expect(events.onMoved).toHaveBeenCalledOnce(), 20 * SECOND)
  expect(events.onLost).toHaveBeenCalledOnce()
  // The refused try used up number 2, so the film goes on in file 3. As the last part it has no
  // `outpoint`.
  expect(readFileSync(picture.videoPath, 'utf8')).toBe('ffconcat version 1.0\nfile recording-native-3.mp4\n')
})

test('a part that begins only after its pause is left out', async () => {
  stopClocks()
  // On the clock of the sound the parts begin at 1, at 6 - 2 = 4 and at 9 - 5.5 = 3.5 seconds. The
  // second begins after the third and is dropped, and the first is cut at 3.5 - 1 = 2.5.
  const beginnings = [1000, 6000, 9000]
  const picture = new NativePicture(temporaryFolder(), async () => fakeCapture(beginnings.shift() ?? 0))
  await picture.record(0)
  await picture.pause()
  await picture.record(2000)
  await picture.pause()
  await picture.record(5500)
  expect(readFileSync(picture.videoPath, 'utf8').split('\n').slice(1, -1)).toEqual([
    'file recording-native.mp4',
    'outpoint 2.500',
    'duration 2.500',
    'file recording-native-3.mp4',
  ])
})

test('when the clock is set back while the picture breaks off, all of it is kept', async () => {
  stopClocks()
  const [lost, moved] = [deferred(), deferred()]
  const captures = [Object.assign(fakeCapture(1000), { lost: lost.promise }), fakeCapture(3500)]
  const begin = async () => captures.shift() ?? fakeCapture(0)
  const picture = new NativePicture(temporaryFolder(), begin, { onMoved: moved.resolve })
  await picture.record(0)
  // Six seconds back, after the first part has begun and before it is lost. The new part starts at
  // 3500, half a second before the new time, which is 9.5 seconds into the sound; 9.5 - 1 = 8.5.
  // The times of day alone would give 2.5 and cut six seconds away.
  vi.setSystemTime(4000)
  lost.resolve()
  await moved.promise
  expect(readFileSync(picture.videoPath, 'utf8')).toContain('file recording-native.mp4\noutpoint 8.500\n')
})

/** At ten seconds. Setting the time of day then changes that alone. */
function stopClocks(): void {
  // Timers stay real, so the waits inside `NativePicture` still end. Both clocks must stand still,
  // since its times come from the difference between them and the tests compare them to three
  // decimals.
  vi.useFakeTimers({ now: 10 * SECOND, toFake: ['Date', 'performance'] })
  onTestFinished(() => void vi.useRealTimers())
}

test('a screenshot fails with what went wrong, and never shows another part of the screen', async () => {
  installFakeShell()
  const ends =
    (result: Partial<ProgramResult> | Error): typeof runProgram =>
    async () => {
      if (result instanceof Error) throw result
      return { exitCode: 0, stdout: '', stderr: '', ...result }
    }
  const grab = (run: typeof runProgram) => grabNativeScreenshot('win32', region(0, 100), run)
  // An unknown region or an unsupported platform comes back as a result, while a program that
  // fails makes the promise reject. Callers have to handle both.
  expect(await grabNativeScreenshot('win32', null)).toEqual({ ok: false, error: 'recording region unknown' })
  expect(await grabNativeScreenshot('linux', region(0, 100))).toMatchObject({ ok: false })
  await expect(grab(ends({ exitCode: 1, stderr: 'a\nb' }))).rejects.toThrow('exited 1 (signal null): a | b')
  // An exit code of 0 is not enough: without a picture in the output it is still a failure.
  await expect(grab(ends({}))).rejects.toThrow('empty/no PNG')
  await expect(grab(ends(new AppError('TIMEOUT', 'late')))).rejects.toThrow('timed out after 8s')
})
