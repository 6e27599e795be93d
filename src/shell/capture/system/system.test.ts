import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { endChildren } from '@node/processes/children'
import { installPrograms, OSASCRIPT } from '@test/fixtures/programs-on-path'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { CaptureWindowState } from '../../api'
import { CaptureGrants } from '../grants'
import { ProgramBorder } from './border'
import { MacDesktop } from './macos'
import { WindowsDesktop } from './windows'

const MARK = '[mark]'
const base64 = (text: string) => Buffer.from(text).toString('base64')

/** Only window 7 takes a mark. Window 9 gives no picture, and window 13 ends the program. */
const OTHER_WINDOWS = `
  const answers = {
    list: '7:${base64('Réunion – 会議')} 8:${base64('Notes')}',
    picture: '2x1:${Buffer.from([1, 2, 3, 0, 4, 5, 6, 0]).toString('base64')}',
    unmark: 'ok',
    'hide-sharing-bar': 'ok',
  }
  console.log('WARNING: noise')
  require('readline').createInterface({ input: process.stdin }).on('line', (line) => {
    const [command, ...rest] = line.split(' ')
    if (line.endsWith('window:13')) process.exit(1)
    console.log('=' + (command === 'mark' ? (rest[0] === '7' ? 'ok' : 'failed') : line.endsWith('window:9') ? 'failed' : answers[command]))
  })`

/** Windows, with a program in place of PowerShell. */
function startOnWindows() {
  const questions: string[] = []
  const startPowerShell = vi.fn((_args: string[]) => {
    const program = spawn(process.execPath, ['-e', OTHER_WINDOWS])
    const write = program.stdin.write.bind(program.stdin)
    vi.spyOn(program.stdin, 'write').mockImplementation((question) => {
      questions.push(String(question).trim())
      return write(question)
    })
    return program
  })
  onTestFinished(() => endChildren(0))
  const options = { sourcePath: 'C:\\OtherWindows.cs', captureMark: MARK, getBrowserPid: () => 99, startPowerShell }
  return { desktop: new WindowsDesktop(options), startPowerShell, questions }
}

test('Windows: one program lists the windows and takes their pictures, and is replaced when it ends', async () => {
  const { desktop, startPowerShell } = startOnWindows()
  const windows = [
    { id: 7, title: 'Réunion – 会議' },
    { id: 8, title: 'Notes' },
  ]
  expect(await desktop.listWindows()).toEqual(windows)
  expect(startPowerShell.mock.lastCall?.[0].at(-1)).toBe(
    "Add-Type -Path 'C:\\OtherWindows.cs' -ReferencedAssemblies 'System.Drawing','System.Windows.Forms'; [Quorvel.OtherWindows]::Run(@()); Stop-Process -Id $PID",
  )
  const take = (...ids: number[]) =>
    desktop.takeThumbnails(
      ids.map((window) => ({ window })),
      { width: 320, height: 180 },
    )
  const picture = { width: 2, height: 1, scale: 1, pixels: Buffer.from([1, 2, 3, 0, 4, 5, 6, 0]) }
  expect(await take(7, 9)).toEqual([picture, null])
  await expect(take(7, 13)).rejects.toThrow('has ended')
  expect(await desktop.listWindows()).toEqual(windows)
  expect(startPowerShell).toHaveBeenCalledTimes(2)
})

test('Windows: a window is marked while the browser looks for it, and a closed one is refused', async () => {
  const { desktop, questions } = startOnWindows()
  const grants = new CaptureGrants(
    () => desktop,
    () => expect.unreachable(),
  )
  const capture = vi.fn(async () => {
    questions.push('captured')
    return true
  })
  const grant = (id: string) =>
    grants.grant({ id, name: '', displayId: null }, { x11: null, hasFocus: async () => true }, capture)
  await grant('window:7:0')
  expect(capture).toHaveBeenLastCalledWith('window', {})
  const [marked = '', ...others] = questions
  expect(Buffer.from(marked.split(' ')[2] ?? '', 'base64').toString()).toMatch(/^ {200}\[mark\]$/)
  expect(others.filter((each) => !each.startsWith('hide'))).toEqual(['captured', 'unmark'])
  await grant('window:8:0')
  expect(capture).toHaveBeenLastCalledWith(null)
})

/** Writes the states, one at a time, and stays until its input ends. */
const drawing = (...states: string[]) =>
  `${states.map((state) => `console.log('${state}')`).join(';')}; process.stdin.resume()`

test('a border tells how its window is, moves with its screen, and comes back when its program ends', async () => {
  const programs: { place: string; program: ChildProcess }[] = []
  const start = (script: string) => (place: string) => {
    const program = spawn(process.execPath, ['-e', script])
    programs.push({ place, program })
    return program
  }
  onTestFinished(() => endChildren(0))
  const states: CaptureWindowState[] = []
  const followed = new ProgramBorder({ window: 7 }, start(drawing('visible', 'minimised', 'hidden', 'visible', 'gone')))
  followed.on('window-state', (state) => states.push(state))
  await expect.poll(() => states).toEqual(['minimised', 'visible', 'gone'])
  followed.remove()
  await once(programs[0]?.program ?? expect.unreachable(), 'exit')

  const area = { x: 0, y: 0, width: 800, height: 600 }
  const framed = new ProgramBorder({ getArea: () => area }, start(drawing('visible')), 10)
  programs.at(-1)?.program.kill()
  await expect.poll(() => programs.length).toBe(3)
  area.width = 1024
  await expect.poll(() => programs.length).toBe(4)
  framed.remove()
  expect(programs.map(({ place }) => place)) //
    .toEqual(['window:7', 'area:0,0,800,600', 'area:0,0,800,600', 'area:0,0,1024,600'])
  const hasEnded = ({ program }: (typeof programs)[number]) => program.exitCode !== null || program.signalCode !== null
  await expect.poll(() => programs.every(hasEnded)).toBe(true)
})

/** macOS, with programs of ours in place of its own. */
function startOnMac(windows: unknown[][], programs: Record<string, string> = {}) {
  const frames = join(temporaryFolder(), 'frames')
  installPrograms({ osascript: OSASCRIPT, ...programs }, { WINDOWS: JSON.stringify(windows), FRAMES: frames })
  return { desktop: new MacDesktop(), readFrames: () => readFileSync(frames, 'utf8').trim().split('\n') }
}

const macWindow = (id: number, title?: string, more = {}) => ({
  kCGWindowNumber: id,
  kCGWindowLayer: 0,
  kCGWindowAlpha: 1,
  kCGWindowOwnerName: 'Mail',
  ...(title && { kCGWindowName: title }),
  ...more,
})

test.each([
  ['titles', [macWindow(3, 'Inbox'), macWindow(4), macWindow(5, 'Clock', { kCGWindowLayer: 25 })], ['Inbox']],
  ['programs without the permission', [macWindow(3), macWindow(4)], ['Mail', 'Mail']],
])('macOS: lists windows by their %s', async (_, windows, titles) => {
  const { desktop } = startOnMac([windows])
  expect((await desktop.listWindows()).map(({ title }) => title)).toEqual(titles)
})

test('macOS: pictures are as large as fits, and a window without one is left out', async () => {
  const { desktop } = startOnMac([], {
    screencapture: `
      case "$*" in *-l9*) exit 1; esac
      for file; do :; done
      exec ffmpeg -loglevel error -f lavfi -i "color=red:s=640x480,format=rgb24,drawbox=0:240:640:240:blue:fill" -frames:v 1 "$file"`,
    sips: 'exec ffmpeg -loglevel error -i "$7" -vf "scale=$3:$2" -pix_fmt bgr24 "$9"',
  })
  const area = { x: 0, y: 0, width: 640, height: 480 }
  const [screen, window] = await desktop.takeThumbnails([{ area }, { window: 9 }], { width: 241, height: 900 })
  expect([screen, window]).toMatchObject([{ width: 241, height: 181 }, null])
  const colour = (at: number) => [...(screen?.pixels.subarray(at, at + 3) ?? [])].map((each) => Math.round(each / 255))
  // Blue, green and red.
  expect([colour(0), colour(-4 + 241 * 181 * 4)]).toEqual([
    [0, 0, 1],
    [1, 0, 0],
  ])
})

test('macOS: a border follows its window until that is gone', async () => {
  const at = (X: number, kCGWindowIsOnscreen = true) => [
    macWindow(3, 'Inbox', { kCGWindowBounds: { X, Y: 50, Width: 400, Height: 300 }, kCGWindowIsOnscreen }),
  ]
  const { desktop, readFrames } = startOnMac([at(10), at(20), at(20, false), at(20), []])
  const border = desktop.showBorder({ window: 3 }, 0xf4483f)
  const states: CaptureWindowState[] = []
  border.on('window-state', (state) => states.push(state))
  await expect.poll(() => states).toEqual(['gone'])
  expect(readFrames()).toEqual(['10,650,400,300', '20,650,400,300', '20,650,400,300'])
  border.remove()
})
