/*
 * Checks which screen or window gets the recording border, and when that border goes away. The
 * tests start the real handlers on a fake shell with two displays side by side, then call them as
 * a recording page would over its channel. The borders that the fake shell collects show the
 * outcome.
 */
import { installFakeShell } from '@test/fixtures/shell'
import { expect, onTestFinished, test } from 'vitest'
import type { ActiveSession } from '../screen/manager'
import { startRecordingBorder } from './start'

function displayAt(id: string, x: number) {
  const bounds = { x, y: 0, width: 1920, height: 1080 }
  return { id, bounds, workArea: bounds }
}

/** `recordedDisplayId` is the display that the main process records itself. */
function setUp(recordedDisplayId?: string) {
  // The fake shell is installed first, because starting the border and opening a window both work
  // on it.
  const shell = installFakeShell()
  const session = recordedDisplayId && { nativeCapture: { displayId: recordedDisplayId } }
  const screenRecordings = { manager: { sessionOf: () => (session || null) as ActiveSession | null } }
  shell.setDisplays(displayAt('a', 0), displayAt('b', 1920))
  onTestFinished(startRecordingBorder({ screenRecordings }))
  const { page } = shell.openWindow()
  const show = (...source: [id: string, displayId: string]) => page.call('recorder:show-border', ...source)
  return { borders: shell.capture.borders, page, show }
}

// Columns are source id, asked display, framed display (null for a window) and the display
// recorded by the main process. An empty display lets `screen:1:0` pick position 1, which is `b`,
// while position 5 has no display and ends at `a`.
test.each([
  ['screen:0:0', 'b', 'b'],
  ['screen:1:0', '', 'b'],
  ['screen:5:0', '', 'a'],
  ['screen:1:0', 'unplugged', 'a'],
  ['window:7:0', '', null],
  ['window:7:0', '', 'b', 'b'],
])(
  'the border of %s on display "%s" is round %s',
  async (sourceId, displayId, framedId, recordedDisplayId?: string) => {
    const { borders, show } = setUp(recordedDisplayId)
    expect(await show(sourceId, displayId)).toEqual({ success: true })
    const id = framedId ? 'screen' : sourceId
    expect(borders.map(({ source }) => source)).toEqual([expect.objectContaining({ id, displayId: framedId })])
  },
)

test('there is one border, which tells how its window is and goes with the page that records', async () => {
  const { borders, page, show } = setUp()
  await show('screen:0:0', 'a')
  await show('window:7:0', '')
  const isRemoved = () => borders.map((border) => border.isRemoved)
  expect(isRemoved()).toEqual([true, false])
  borders[1]?.emit('window-state', 'minimised')
  expect(page.pushed('recorder:capture-window-state')).toEqual([['minimised']])
  page.emit('navigated', 'reloaded')
  expect(isRemoved()).toEqual([true, true])
  expect(await page.call('recorder:hide-border')).toEqual({ success: true })
})
