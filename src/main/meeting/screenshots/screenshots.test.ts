/*
 * Checks what captureScreen takes a picture of, and where saved pictures go. The grabs are real
 * ones from a virtual X11 display, shared by the whole file, while the shell is told of displays
 * that divide it; the width of a picture then shows which part was shot. Only the Windows case
 * replaces the grab by a made-up thumbnail. The last test needs no screen, just the stored data.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { createNotesPanelWindow } from '@main/overlays/notes-panel'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { startVirtualDisplay, type VirtualDisplay } from '@test/fixtures/virtual-display'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'

const displayAt = (id: string, x: number, width: number) => {
  const bounds = { x, y: 0, width, height: 600 }
  return { id, bounds, workArea: bounds }
}

let screen: VirtualDisplay
beforeAll(async () => {
  // As wide as the two displays of setUp together, 900 + 700, so that both lie within what can be
  // grabbed.
  screen = await startVirtualDisplay({ windowManager: false, size: '1600x600' })
})
afterAll(() => screen.stop())

/** The displays are 900 and 700 wide, and the one window covers both: a picture's width tells what it shows. */
function setUp() {
  const { shell, desktop, page } = setUpStoredData()
  // x11Input reads DISPLAY at each grab, so it has to name the virtual one for as long as the test
  // runs.
  vi.stubEnv('DISPLAY', screen.name)
  onTestFinished(() => void vi.unstubAllEnvs())
  shell.setDisplays(displayAt('left', 0, 900), displayAt('right', 900, 700))
  const widthOf = async (sourceId?: string) => (await desktop.meeting.captureScreen(sourceId))?.width
  return { shell, page, meeting: desktop.meeting, widthOf }
}

test('shoots the recorded source, and a display when that is gone or no source at all', async () => {
  const { shell, widthOf } = setUp()
  // The root window spans the whole screen, so its picture is 1600 wide, which neither display
  // could give.
  const root = Number((await screen.run('xwininfo', '-root', '-int')).match(/Window id: (\d+)/)?.[1])
  // The shell lists this window but the X server has none of that number: the lookup succeeds and
  // the grab fails.
  const closedMeanwhile = 77
  shell.capture.windows = [root, closedMeanwhile].map((id) => ({ id, title: 'Call' }))

  const ids = [`window:${root}:0`, 'screen:1:0', 'window:77:0', 'window:5:0', `window:${root}:0; rm`, 'camera:1:0']
  // The root gives 1600 and the second display 700. The other four end at the first display, 900
  // wide: 77 fails when grabbed, 5 is not listed, and the last two do not match the pattern.
  expect(await Promise.all(ids.map(widthOf))).toEqual([1600, 700, 900, 900, 900, 900])
})

test('on Windows a window gives its own picture, also what the graphics card draws', async () => {
  const { shell, meeting } = setUp()
  shell.app.platform = 'win32'
  shell.capture.windows = [{ id: 7, title: 'Call' }]
  const pixels = Uint8Array.from([0, 0, 255, 255, 0, 0, 255, 255])
  const takeThumbnails = vi.spyOn(shell.capture, 'takeThumbnails')
  takeThumbnails.mockResolvedValueOnce([{ width: 2, height: 1, scale: 1, pixels }])
  expect(await meeting.captureScreen('window:7:0')).toMatchObject({ width: 2, height: 1 })
  // The source is the one that grabWindow rebuilds from the number, hence no display id.
  expect(takeThumbnails.mock.lastCall?.[0]).toMatchObject([{ id: 'window:7:0', displayId: null }])
})

test('keeps the notes panel out of the picture, unless its display was chosen since the page was loaded', async () => {
  const { page, meeting, widthOf } = setUp()
  const panel = createNotesPanelWindow()
  onTestFinished(() => panel.destroy())
  // The panel lies on the left display, so without a choice the right one is shot.
  expect(await widthOf()).toBe(700)
  await meeting.setCaptureDisplay(0)
  expect(await widthOf()).toBe(900)
  // A reload forgets the choice, and the panel is avoided again.
  page.emit('navigated', 'reloaded')
  expect(await widthOf()).toBe(700)
  await meeting.setCaptureDisplay(0)
  // Replaces the choice of 0 by an index that no display has, which then counts as no choice.
  await meeting.setCaptureDisplay(5)
  expect(await widthOf()).toBe(700)
})

test('a dense display is shot at its own size, a recorded one in all its pixels, and no screen gives null', async () => {
  const { shell, meeting, widthOf } = setUp()
  shell.setDisplays({ ...displayAt('dense', 0, 800), bounds: { x: 0, y: 0, width: 800, height: 300 } })
  // Two pixels to each unit: the display shot is reduced to its 800 units, the recorded one keeps
  // all 1600 pixels.
  shell.displays.toPixels = () => ({ x: 0, y: 0, width: 1600, height: 600 })
  expect([await widthOf(), await widthOf('screen:0:0')]).toEqual([800, 1600])
  // Without a screen the grab of the display throws too, and nothing is left to fall back on.
  vi.stubEnv('DISPLAY', '')
  expect(await meeting.captureScreen()).toBeNull()
})

test('each saved picture is a file of its own in the meeting’s folder, and never outside it', async () => {
  const { desktop, userDataDir } = setUpStoredData()
  const save = (id: string) => desktop.meeting.saveScreenshot(id, `data:image/png;base64,${btoa('picture')}`)
  for (const id of ['../m1', 'a/b', '']) expect(await save(id)).toEqual({ error: 'Invalid session ID' })

  // Both at once and for the same meeting, so a name made from the time or a count could clash.
  await Promise.all([save('m1'), save('m1')])
  const folder = join(userDataDir, 'meeting', 'm1', 'images')
  expect(readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'))).toEqual(['picture', 'picture'])
})
