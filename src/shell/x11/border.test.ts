import { startVirtualDisplay, type VirtualDisplay } from '@test/fixtures/virtual-display'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { CaptureWindowState } from '../api'
import { connectX11, type X11Connection } from './connection'
import { openX11Desktop, type X11Desktop } from './desktop'

const RED = [0, 0, 255]

let display: VirtualDisplay
let x11: X11Connection
let desktop: X11Desktop

beforeAll(async () => {
  display = await startVirtualDisplay()
  x11 = (await connectX11(display.name)) as X11Connection
  desktop = (await openX11Desktop(x11, '[mark]')) as X11Desktop
})
afterAll(async () => {
  x11.close()
  await display.stop()
})

/** From the top down. */
async function readColumn(x: number, y: number, height: number): Promise<number[][]> {
  const size = { width: 1, height }
  const [picture] = await desktop.takeThumbnails([{ area: { x, y, ...size } }], size)
  return Array.from({ length: height }, (_, index) => [...(picture?.pixels.subarray(index * 4, index * 4 + 3) ?? [])])
}

const readPixel = async (x: number, y: number) => (await readColumn(x, y, 1))[0]

test('a border round a screen is thin, above new windows, and lets the mouse through', async () => {
  const border = desktop.showBorder({ getArea: () => ({ x: 0, y: 0, width: 1600, height: 1000 }) }, 0xff0000)
  await expect
    .poll(() => Promise.all([readPixel(0, 0), readPixel(1599, 999), readPixel(800, 4)])) //
    .toEqual([RED, RED, [0, 0, 0]])
  void display.run('xmessage', '-geometry', '300x200+0+0', 'Text').catch(() => {})
  await expect.poll(() => readPixel(100, 100)).not.toEqual([0, 0, 0])
  await expect.poll(() => readPixel(100, 1)).toEqual(RED)

  const windowUnderMouse = async (x: string) =>
    (await display.run('xdotool', 'mousemove', x, '500', 'getmouselocation', '--shell')).match(/WINDOW=.*/)?.[0]
  expect(await windowUnderMouse('1')).toBe(await windowUnderMouse('800'))
  border.remove()
  await expect.poll(() => readPixel(1599, 999)).toEqual([0, 0, 0])
})

test('a border round a window follows it, and is gone while the window cannot be seen', async () => {
  void display.run('xmessage', '-title', 'Followed', '-geometry', '300x200+400+300', 'Text').catch(() => {})
  await expect.poll(() => display.run('wmctrl', '-l')).toContain('Followed')
  const window = (await desktop.listWindows()).find(({ title }) => title === 'Followed')?.id ?? 0
  const border = desktop.showBorder({ window }, 0xff0000)
  const states: CaptureWindowState[] = []
  border.on('window-state', (state) => states.push(state))

  async function readBelowWindow(): Promise<number[][]> {
    const text = await display.run('xwininfo', '-id', String(window))
    const read = (name: string) => Number(text.match(new RegExp(`${name}: +(-?\\d+)`))?.[1])
    return readColumn(read('Absolute upper-left X') + 50, read('Absolute upper-left Y') + read('Height'), 20)
  }
  await expect.poll(readBelowWindow).toContainEqual(RED)
  await display.run('wmctrl', '-r', 'Followed', '-e', '0,900,500,400,300')
  await expect.poll(readBelowWindow).toContainEqual(RED)

  await display.run('xdotool', 'windowminimize', String(window))
  await expect.poll(() => states).toEqual(['minimised'])
  await display.run('wmctrl', '-a', 'Followed')
  await expect.poll(readBelowWindow).toContainEqual(RED)
  await display.run('wmctrl', '-c', 'Followed')
  await expect.poll(() => states).toEqual(['minimised', 'visible', 'gone'])
  border.remove()
})
