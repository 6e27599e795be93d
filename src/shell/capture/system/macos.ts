import { spawn } from 'node:child_process'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runProgram } from '@node/processes/run'
import type { Size } from '@shared/geometry'
import { isRecord, parseJson } from '@shared/json'
import { SECOND } from '@shared/time/durations'
import type { Bitmap, CaptureBorder } from '../../api'
import {
  type BorderTarget,
  type CaptureTarget,
  describeTarget,
  type ListedWindow,
  type SystemWindows,
} from '../sources'
import { parseBmp } from './bitmap'
import { ProgramBorder } from './border'

const TIMEOUT_MS = 10 * SECOND
const PNG_WIDTH_OFFSET = 16

/** Only ordinary windows are on layer 0. Without the permission for the screen, macOS gives no titles. */
const LIST_SCRIPT = `
ObjC.import('CoreGraphics')
const [onScreenOnly, withoutDesktop] = [1, 16]
const windows = ObjC.deepUnwrap(
  ObjC.castRefToObject($.CGWindowListCopyWindowInfo(onScreenOnly | withoutDesktop, 0)),
)
JSON.stringify(
  windows
    .filter((each) => each.kCGWindowLayer === 0 && each.kCGWindowAlpha > 0)
    .map((each) => ({ id: each.kCGWindowNumber, title: each.kCGWindowName || '', program: each.kCGWindowOwnerName })),
)`

/** A window's coordinates go upwards from the bottom of the first screen, those of the list downwards from the top. */
const BORDER_SCRIPT = `
ObjC.import('Cocoa')
ObjC.import('CoreGraphics')
ObjC.bindFunction('getppid', ['int', []])
const [borderless, buffered, onAllSpaces, besideFullScreen, aboveAll, accessory] = [0, 2, 1, 256, 1000, 1]
const [thisWindow, followSeconds, thickness] = [8, 0.1, 3]

function placeOf(window) {
  const [found] = ObjC.deepUnwrap(ObjC.castRefToObject($.CGWindowListCopyWindowInfo(thisWindow, window)))
  if (!found) return { state: 'gone' }
  // Minimised, or on another desktop, where it goes on drawing.
  if (!found.kCGWindowIsOnscreen) return { state: 'hidden' }
  const { X: x, Y: y, Width: width, Height: height } = found.kCGWindowBounds
  return { state: 'visible', area: [x, y, width, height] }
}

function run([target, colour]) {
  const [kind, numbers] = target.split(':')
  const app = $.NSApplication.sharedApplication
  app.setActivationPolicy(accessory)
  app.finishLaunching
  const border = $.NSWindow.alloc.initWithContentRectStyleMaskBackingDefer($.NSMakeRect(0, 0, 1, 1), borderless, buffered, false)
  border.opaque = false
  border.hasShadow = false
  border.ignoresMouseEvents = true
  border.backgroundColor = $.NSColor.clearColor
  border.level = aboveAll
  border.collectionBehavior = onAllSpaces | besideFullScreen
  const [red, green, blue] = [0, 2, 4].map((at) => parseInt(colour.substr(at, 2), 16) / 255)
  border.contentView.wantsLayer = true
  border.contentView.layer.borderWidth = thickness
  border.contentView.layer.borderColor = $.NSColor.colorWithSRGBRedGreenBlueAlpha(red, green, blue, 1).CGColor

  let shown = ''
  let told = ''
  // The process that started it has ended once another one is its parent.
  const parent = $.getppid()
  while ($.getppid() === parent) {
    const { state, area } =
      kind === 'window' ? placeOf(Number(numbers)) : { state: 'visible', area: numbers.split(',').map(Number) }
    if (String(area) !== shown) {
      shown = String(area)
      if (area) {
        const [x, y, width, height] = area
        const top = $.NSScreen.screens.objectAtIndex(0).frame.size.height
        border.setFrameDisplay($.NSMakeRect(x, top - y - height, width, height), true)
        border.orderFrontRegardless
      } else border.orderOut($())
    }
    if (state !== told) {
      told = state
      const line = $(state + '\\n').dataUsingEncoding($.NSUTF8StringEncoding)
      $.NSFileHandle.fileHandleWithStandardOutput.writeData(line)
    }
    $.NSRunLoop.currentRunLoop.runUntilDate($.NSDate.dateWithTimeIntervalSinceNow(followSeconds))
  }
}`

/** Asks macOS by scripts and programs of its own, which share the browser's permission for the screen. */
export class MacDesktop implements SystemWindows {
  async listWindows(): Promise<ListedWindow[]> {
    const { stdout, stderr } = await runProgram('osascript', ['-l', 'JavaScript', '-e', LIST_SCRIPT], {
      timeoutMs: TIMEOUT_MS,
    })
    const windows = parseJson(stdout)
    if (!Array.isArray(windows)) throw new Error(`macOS lists no windows: ${stderr.trim()}`)
    // Once one has a title, those without are no windows for the person.
    const hasTitles = windows.some((each) => isRecord(each) && each.title)
    return windows.filter(isRecord).flatMap(({ id, title, program }) => {
      const name = title || (hasTitles ? '' : program)
      return typeof id === 'number' && typeof name === 'string' && name ? [{ id, title: name }] : []
    })
  }

  async takeThumbnails(targets: CaptureTarget[], largest: Size): Promise<(Bitmap | null)[]> {
    const folder = await mkdtemp(join(tmpdir(), 'capture-'))
    const take = (target: CaptureTarget, index: number) =>
      takeThumbnail(target, largest, join(folder, `${index}`)).catch(() => null)
    try {
      return await Promise.all(targets.map(take))
    } finally {
      await rm(folder, { recursive: true, force: true })
    }
  }

  showBorder(target: BorderTarget, rgb: number): CaptureBorder {
    const colour = rgb.toString(16).padStart(6, '0')
    const args = (place: string) => ['-l', 'JavaScript', '-e', BORDER_SCRIPT, place, colour]
    return new ProgramBorder(target, (place) => spawn('osascript', args(place)))
  }
}

async function takeThumbnail(target: CaptureTarget, largest: Size, path: string): Promise<Bitmap> {
  const [kind, numbers] = describeTarget(target).split(':')
  const [png, bmp] = [`${path}.png`, `${path}.bmp`]
  const what = kind === 'window' ? ['-o', `-l${numbers}`] : [`-R${numbers}`]
  await runProgram('screencapture', ['-x', '-t', 'png', ...what, png], { timeoutMs: TIMEOUT_MS })
  const whole = await readFile(png)
  const [width, height] = [whole.readUInt32BE(PNG_WIDTH_OFFSET), whole.readUInt32BE(PNG_WIDTH_OFFSET + 4)]
  const scale = Math.min(1, largest.width / width, largest.height / height)
  const size = [height, width].map((length) => `${Math.max(1, Math.round(length * scale))}`)
  await runProgram('sips', ['-z', ...size, '-s', 'format', 'bmp', png, '--out', bmp], { timeoutMs: TIMEOUT_MS })
  return parseBmp(await readFile(bmp))
}
