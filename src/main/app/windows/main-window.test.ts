/*
 * Drives the main window from opening to quitting against a fake shell, a test database and fake
 * timers. The window listeners are put in place before each test, and the test then opens windows,
 * emits their events and moves the clock by hand. Results are read from the fake windows, the
 * stored settings, the message boxes and what was pushed to a page. The quitting and recording
 * flags outlive a window, so they are put back after each test.
 */
import { getDatabase } from '@main/database/connection'
import { getSetting, setSetting } from '@main/database/settings'
import { setQuitting } from '@main/lifecycle'
import { isRecording, setTrayRecordingFlag } from '@main/recording/is-recording'
import { getMainWindow, showMainWindowAt } from '@main/window/main-window'
import { markOverlayWindow, pickWindowToBringForward } from '@main/window/overlays'
import { parseWindowState } from '@main/window/restore-placement'
import { MAIN_WINDOW_STATE_SETTING_KEY as STATE_KEY } from '@main/window/saved-state'
import { startWindows } from '@main/window/serve'
import { createSplashWindow, isSplashOpen } from '@main/window/splash'
import type { FakeShell, FakeWindow } from '@shell/fake'
import { openTestDatabase } from '@test/fixtures/database'
import { installFakeShell } from '@test/fixtures/shell'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { handleLaunches } from '../launches'
import { setUpNewWindows } from './every-window'
import { openMainWindow } from './open'

const PLACE = { x: 40, y: 50, width: 1000, height: 650 }

let shell: FakeShell

beforeEach(() => {
  vi.useFakeTimers()
  shell = installFakeShell()
  openTestDatabase()
  // Has to run before a window is made: it listens for `created`, so an earlier window would get
  // no reload guard and no crash recovery.
  setUpNewWindows()
  startWindows()
})

afterEach(() => {
  // Destroyed while the timers are still fake, so the reopening that a closed window puts off with
  // `setImmediate` does not run after the test.
  for (const window of shell.windows.all()) window.destroy()
  vi.useRealTimers()
  setQuitting(false)
  setTrayRecordingFlag(false)
})

const mainWindow = () => getMainWindow() as FakeWindow

/**
 * Loading only starts a timer for showing the window. 500 ms covers the pause with a splash as
 * well as the delay of 0 without one.
 */
function load(): FakeWindow {
  mainWindow().finishLoading()
  vi.advanceTimersByTime(500)
  return mainWindow()
}

/**
 * A second call in one test stands for the next start of the app: it makes a new main window from
 * what the first one stored.
 */
function start(): FakeWindow {
  openMainWindow()
  return load()
}

describe('taking over from the splash', () => {
  test.each([
    { name: 'a loaded page', act: () => mainWindow().finishLoading(), afterMs: 500 },
    { name: 'a page that failed', act: () => mainWindow().page.emit('load-failed', '404'), afterMs: 0 },
    { name: 'a page that never loads', act: () => {}, afterMs: 15_000 },
  ])('$name ends the splash and shows the window', ({ act, afterMs }) => {
    // The splash must be open before the page loads, because that is when the pause of 500 ms or 0
    // is chosen.
    void createSplashWindow()
    openMainWindow()
    act()
    // Even a failed page, with its delay of 0, goes through a timer, so nothing has changed until
    // the clock moves.
    expect([isSplashOpen(), mainWindow().isVisible()]).toEqual([true, false])
    vi.advanceTimersByTime(afterMs)
    expect([isSplashOpen(), mainWindow().isVisible()]).toEqual([false, true])
  })

  test.each([true, false])('start_minimized hides the window only where a tray can bring it back: %s', (hasTray) => {
    shell.setSupported('tray', hasTray)
    // Stored before `start`, because `openMainWindow` reads it once and afterwards only follows
    // the show and hide events.
    setSetting('start_minimized', 'true')
    void createSplashWindow()
    expect(start().isVisible()).toBe(!hasTray)
    expect(isSplashOpen()).toBe(false)
  })

  test('a restart, like a launch that came before the window, overrules start_minimized', () => {
    setSetting('start_minimized', 'true')
    shell.app.argv = ['--show']
    // Comes before the window exists, so the request has to be remembered until the window is
    // ready. There it counts for more than the stored setting.
    handleLaunches()
    expect(start().isVisible()).toBe(true)
  })

  test('settings that cannot be read do not keep the window from opening', () => {
    getDatabase().exec('DROP TABLE desktop_settings')
    expect(start().isVisible()).toBe(true)
  })

  test('a window that was lost is made again, but not one that never opened', () => {
    void createSplashWindow()
    openMainWindow()
    // Destroyed before it loaded, so the listener that arranges the reopening was never added.
    // Closing it still ends the splash.
    mainWindow().destroy()
    vi.runOnlyPendingTimers()
    expect([isSplashOpen(), getMainWindow()]).toEqual([false, null])
    shell.app.emit('second-instance', [])
    load().destroy()
    // This window had loaded, so its end has scheduled a reopening, which runs here.
    vi.runOnlyPendingTimers()
    expect(load().isVisible()).toBe(true)
  })

  test.each([true, false])('after the browser died the window is back as it was: visible %s', (wasVisible) => {
    const first = start()
    // Closing hides the window, and `openMainWindow` remembers that beyond the life of this one
    // window.
    if (!wasVisible) first.close()
    first.destroy()
    // Reopens at once. The reopening that `destroy` had scheduled runs later, finds a main window
    // and does nothing.
    shell.app.emit('browser-restarted')
    expect(load().isVisible()).toBe(wasVisible)
  })
})

describe('size and place', () => {
  test('come back at the next start, maximised too', () => {
    const first = start()
    // Set before maximising, so that these remain the normal bounds under the maximised window.
    first.setBounds(PLACE)
    first.maximize()
    first.close()
    const second = start()
    expect([second.getNormalBounds(), second.isMaximized()]).toEqual([PLACE, true])
  })

  test.each([true, false])(
    'come back from a screen unplugged while the window was hidden, maximised: %s',
    (isMaximized) => {
      const area = { x: 0, y: 0, width: 1536, height: 816 }
      const laptop = { id: '1', bounds: area, workArea: area }
      const beside = { ...area, x: 1536 }
      shell.setDisplays(laptop, { id: '2', bounds: beside, workArea: beside })
      const window = start()
      // Mostly beyond the edge, as the person wants it.
      const place = { ...PLACE, x: 2900 }
      // The second screen ends at 1536 + 1536 = 3072, so a window at 2900 shows 172 of its 1000
      // pixels. That is enough for it to be left there.
      window.setBounds(place)
      if (isMaximized) window.maximize()
      window.close()
      showMainWindowAt()
      expect([window.getNormalBounds(), window.isMaximized()]).toEqual([place, isMaximized])
      window.close()
      // With the second screen gone the place is out of reach. The window gets nine tenths of the
      // work area, 1382 by 734, centred: (1536 - 1382) / 2 = 77 and (816 - 734) / 2 = 41.
      shell.setDisplays(laptop)
      showMainWindowAt()
      expect([window.getNormalBounds(), window.isMaximized()]).toEqual([
        { x: 77, y: 41, width: 1382, height: 734 },
        isMaximized,
      ])
    },
  )

  test('are not saved while a video fills the screen', () => {
    const window = start()
    window.emit('enter-html-full-screen')
    window.setBounds(PLACE)
    // Gives a delayed save the chance to run, so the null below means that none was made.
    vi.runOnlyPendingTimers()
    expect(getSetting(STATE_KEY)).toBeNull()
    window.emit('leave-html-full-screen')
    window.close()
    expect(parseWindowState(getSetting(STATE_KEY))?.bounds).toEqual(PLACE)
  })

  test('a reset leaves full screen, and leaves nothing saved', async () => {
    const window = start()
    const first = window.getBounds()
    window.setBounds(PLACE)
    window.setFullScreen(true)
    expect(await window.page.call('window:reset-size')).toBe(true)
    // The changes of bounds may have left a save waiting. It must not bring the old place back
    // after the reset.
    vi.runOnlyPendingTimers()
    expect([window.getBounds(), getSetting(STATE_KEY)]).toEqual([first, ''])
  })

  test('a chain of snaps returns to where it began', async () => {
    const area = { x: 100, y: 30, width: 1601, height: 900 }
    shell.setDisplays({ id: '1', bounds: area, workArea: area })
    const window = start()
    const before = window.getBounds()
    const snap = (position: string) => window.page.call('window:snap', position).then(() => window.getBounds())
    // Without a snap before it, restoring changes nothing.
    expect(await snap('restore')).toEqual(before)
    // 100 + 800 = 900. The odd width of 1601 leaves one pixel over, so this ends at 1700 and the
    // area at 1701.
    expect(await snap('right-half')).toEqual({ ...area, x: 900, width: 800 })
    // 640 is about two fifths of 1601, and 1061 + 640 = 1701 meets the right edge exactly.
    expect(await snap('right-third')).toEqual({ ...area, x: 1061, width: 640 })
    // Goes back to the bounds before the first snap, not to the right half that came just before.
    expect(await snap('restore')).toEqual(before)
  })
})

describe('closing', () => {
  test('hides the window, or minimises it without a tray, and only a quit really closes it', () => {
    const window = start()
    window.close()
    expect([window.isVisible(), window.isDestroyed()]).toEqual([false, false])
    showMainWindowAt()
    shell.setSupported('tray', false)
    window.close()
    // A minimised window still counts as visible, so both values are needed to tell it from a
    // hidden one.
    expect([window.isVisible(), window.isMinimized()]).toEqual([true, true])
    setQuitting(true)
    window.close()
    expect(window.isDestroyed()).toBe(true)
  })

  test('asks once while recording, and Cancel keeps the window', async () => {
    const window = start()
    setTrayRecordingFlag(true)
    // Cancel comes first because it leaves the window visible for the second round.
    for (const [answer, isVisible] of [
      [1, true],
      [0, false],
    ] as const) {
      window.close()
      // Falls into the time when the question is open, so it adds no second box: four closes make
      // two boxes.
      window.close()
      shell.dialogs.answerMessageBox(answer)
      // Moves no time but lets the promises settle, which hides the window and clears the flag
      // that would block the next round's question.
      await vi.advanceTimersByTimeAsync(0)
      expect(window.isVisible()).toBe(isVisible)
    }
    expect(shell.dialogs.messageBoxes).toHaveLength(2)
  })
})

test('a route waits for the page of the main window to listen, and is taken once', async () => {
  showMainWindowAt('/record')
  const { page } = start()
  // Another window's page subscribes first and must not use up the route.
  await shell.openWindow().page.call('navigate:subscribe')
  await page.call('navigate:subscribe')
  page.emit('navigated', 'a reload')
  // The reloaded page subscribes again and gets nothing, as the route was already delivered.
  await page.call('navigate:subscribe')
  expect(page.pushed('navigate:to')).toEqual([['/record']])
})

describe('keys', () => {
  test.each([
    { stored: '', keys: '==', level: '1' },
    { stored: '0.2', keys: '-', level: '-0.5' },
    { stored: '99', keys: '+-', level: '3.5' },
    { stored: 'big', keys: '+0', level: '0' },
  ])('zoom from "$stored" by $keys is kept as $level', ({ stored, keys, level }) => {
    // Steps are half a level and land on multiples of a half: from 0.2 one step down gives -0.5,
    // not -0.3. 99 is held to 4, so up and down ends at 3.5. Text that is no number does no harm,
    // and the key 0 goes back to level 0.
    setSetting('zoom_level', stored as never)
    const { page } = start()
    for (const key of keys) page.pressKeys({ key, control: true, shift: key === '+' })
    expect(page.pressKeys({ key: '=', control: true, alt: true })).toBe(false)
    expect(getSetting('zoom_level')).toBe(level)
    // A new window takes up the stored level. Each level multiplies the size by 1.2, so 3.5 gives
    // about 1.89.
    expect(start().page.getZoomFactor()).toBeCloseTo(1.2 ** Number(level))
  })

  test.each([
    { recording: false, isPackaged: false, reloads: 1, told: 0 },
    { recording: false, isPackaged: true, reloads: 0, told: 0 },
    { recording: true, isPackaged: false, reloads: 0, told: 1 },
  ])(
    'a reload in any window, recording $recording, packaged $isPackaged',
    ({ recording, isPackaged, reloads, told }) => {
      shell.app.isPackaged = isPackaged
      const main = start()
      const other = shell.openWindow()
      setTrayRecordingFlag(recording)
      // The key counts as handled even where nothing reloads, so it does not reach the page.
      expect(other.page.pressKeys({ key: 'R', control: true, shift: true })).toBe(true)
      expect(other.page.reloadCount).toBe(reloads)
      // The notice goes to the main window, although the key was pressed in the other one.
      expect(main.page.pushed('reload:blocked-while-recording')).toHaveLength(told)
    },
  )
})

test('find reports in the units of the zoomed page, and a request without text ends the search', async () => {
  const { page } = start()
  await page.call('find:start', { text: 'plan', forward: true, findNext: false })
  await page.call('find:start', { text: 'plan', forward: true, findNext: true })
  page.setZoomFactor(2)
  const found = { requestId: 2, activeMatchOrdinal: 2, matches: 3, finalUpdate: true }
  page.emit('found-in-page', { ...found, selectionArea: PLACE })
  // The area is divided by the zoom factor of 2, so x 40 becomes 20 and the width 1000 becomes
  // 500.
  expect(page.pushed('find:result')).toEqual([[{ ...found, selectionArea: { x: 20, y: 25, width: 500, height: 325 } }]])
  expect(await page.call('find:start', { text: '' })).toBeNull()
  expect(page.search).toBeNull()
})

describe('a page in trouble', () => {
  test('is loaded again after a crash, without the recording flag it had raised; a loop of crashes ends in a question', () => {
    const { page } = start()
    // The flag is tied to this page, so the navigation and the end of another window below must
    // leave it raised.
    setTrayRecordingFlag(true, page)
    const other = shell.openWindow()
    other.page.emit('navigated', 'its first load')
    other.destroy()
    expect(isRecording()).toBe(true)
    // The clock stands still, so all five fall within one minute: three reload, the fourth asks,
    // and the fifth is dropped while that question is open.
    for (let crash = 0; crash < 5; crash++) page.emit('crashed')
    expect([page.reloadCount, shell.dialogs.messageBoxes.length, isRecording()]).toEqual([3, 1, false])
  })

  test('is loaded again after a hang only when the person says so', async () => {
    const { page } = start()
    for (const [answer, reloadCount] of [
      [1, 0],
      [0, 1],
    ] as const) {
      page.emit('unresponsive')
      shell.dialogs.answerMessageBox(answer)
      await vi.advanceTimersByTimeAsync(0)
      expect(page.reloadCount).toBe(reloadCount)
    }
  })
})

test('an overlay is never the window to bring forward', () => {
  const [overlay, minimized, shown] = [shell.openWindow(), shell.openWindow(), shell.openWindow()]
  markOverlayWindow(overlay)
  minimized.minimize()
  // A preferred window that is no overlay wins even when minimised. Only in place of an overlay is
  // a shown window chosen before a minimised one.
  expect(pickWindowToBringForward(minimized, [minimized, shown])).toBe(minimized)
  expect(pickWindowToBringForward(overlay, [overlay, minimized, shown])).toBe(shown)
  expect(pickWindowToBringForward(overlay, [overlay, minimized])).toBe(minimized)
  expect(pickWindowToBringForward(overlay, [overlay])).toBeNull()
})
