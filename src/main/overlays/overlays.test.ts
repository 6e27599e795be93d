/*
 * Runs the overlays against a fake shell, a test database and fake timers, speaking to them as
 * pages do, through the bridge. `setUp` starts everything with two screens and a main window; the
 * recorder and the captions each add helpers that publish something and find the window that
 * results. The checks read what was pushed to a page, where a window stands and what was stored.
 * Time passes only through `vi.advanceTimersByTime`, so delayed work waits until a test moves the
 * clock or stops the overlays.
 */
import { flowOverlays, type MeetingBarResolution } from '@bridge/namespaces/flow-overlays'
import { liveCaptions } from '@bridge/namespaces/live-captions'
import { getSetting } from '@main/database/settings'
import { selectAll } from '@main/database/statements'
import { setMainWindow } from '@main/window/main-window'
import type { LiveCaptionFrame } from '@shared/captions/frame'
import { DEFAULT_OVERLAY_PALETTE } from '@shared/overlays/config'
import { FLOATING_RECORDER_COMPACT_SIZE, type FloatingRecorderSnapshot } from '@shared/recordings/floating-recorder'
import { SECOND } from '@shared/time/durations'
import type { FakePage, FakeWindow } from '@shell/fake'
import { openTestDatabase } from '@test/fixtures/database'
import { desktopOf } from '@test/fixtures/desktop-of'
import { overlayConfig } from '@test/fixtures/overlay-config'
import { installFakeShell } from '@test/fixtures/shell'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { getOverlayConfig, resolveMeetingBar, setOverlayConfig } from './config'
import { startOverlays } from './start'

const DISPLAY = {
  id: '1',
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  workArea: { x: 0, y: 0, width: 1920, height: 1040 },
}
const RIGHT = {
  id: '2',
  bounds: { x: 1920, y: 0, width: 2560, height: 1440 },
  workArea: { x: 1920, y: 0, width: 2560, height: 1400 },
}

function setUp() {
  vi.useFakeTimers()
  const shell = installFakeShell()
  shell.setDisplays(DISPLAY, RIGHT)
  const db = openTestDatabase()
  const main = shell.openWindow()
  setMainWindow(main)
  const stop = startOverlays()
  onTestFinished(async () => {
    // Stopped while the timers are still fake. The configuration is held by its module, so it is
    // replaced here for the next test.
    await stop()
    setOverlayConfig({ enabled: false })
    vi.useRealTimers()
  })
  // Looked up on each call, because the window appears late and may be replaced by a new one.
  const overlay = () => shell.windows.all().find(({ options }) => options.overlay)
  return { shell, db, main, desktop: desktopOf(main.page), stop, overlay }
}

describe('the configuration', () => {
  test('counts only from the main window, and only when it is whole', async () => {
    const { shell, main, desktop } = setUp()
    // This page belongs to a second window, not the one given to `setMainWindow`, so its
    // configuration has no effect. Without one, a call is resolved to null and the main page is
    // not asked.
    await desktopOf(shell.openWindow().page).flowOverlays.configure(overlayConfig())
    expect(getOverlayConfig()).toBeNull()
    expect(await resolveMeetingBar('teams')).toBeNull()
    expect(main.page.pushes).toEqual([])

    // A `url()` and a colour name fall back to the default of their own key, while the two valid
    // colours are kept with their spaces tidied. An unknown locale becomes 'en'.
    const palette = {
      ...DEFAULT_OVERLAY_PALETTE,
      pop: 'url(//x)',
      tx: 'rgb(37  99 235)',
      tx2: 'rgba(1, 2, 3, 50%)',
      acc: 'red',
    }
    await desktop.flowOverlays.configure({ ...overlayConfig(), locale: 'not one', palette })
    expect(getOverlayConfig()).toMatchObject({
      locale: 'en',
      palette: { ...DEFAULT_OVERLAY_PALETTE, tx: 'rgb(37 99 235)', tx2: 'rgba(1,2,3,50%)' },
    })
    // A blank label is no detail to repair: the whole configuration is refused, and the one set
    // before is gone as well.
    await desktop.flowOverlays.configure(overlayConfig({ bar: { dismiss: ' ' } }))
    expect(getOverlayConfig()).toBeNull()
  })

  // `read` holds what differs from the answer once it has been checked, and null means that
  // nothing usable came. A collection goes when its colour is bad or when there is no event title,
  // but a bad colour leaves the title.
  test.each([
    { answer: { eventTitle: 'Review', collection: { name: 'Bridges', color: '#60a5fa' } }, read: {} },
    { answer: { eventTitle: null, collection: { name: 'Bridges', color: '#60a5fa' } }, read: { collection: null } },
    { answer: { eventTitle: 'Review', collection: { name: 'Bridges', color: 'url(x)' } }, read: { collection: null } },
    { answer: 'nope', read: null },
    { answer: undefined, read: null },
  ])('the answer $answer about a call', async ({ answer, read }) => {
    const { main, desktop } = setUp()
    await desktop.flowOverlays.configure(overlayConfig())
    const asked = resolveMeetingBar('teams')
    const [[question]] = main.page.pushed(flowOverlays.onResolveMeetingBar.channel) as [[{ requestId: number }]]
    if (answer) await desktop.flowOverlays.meetingBarResolved(question.requestId, answer as MeetingBarResolution)
    // Needed for the row without an answer, where only the passing of time can end the wait.
    vi.advanceTimersByTime(10 * SECOND)
    expect(await asked).toEqual(read && { ...(answer as object), ...read })
  })
})

describe('the floating recorder', () => {
  const SNAPSHOT: FloatingRecorderSnapshot = {
    meetingSessionId: 'ms-1',
    title: 'Review',
    duration: 83,
    sentAt: 1000,
    paused: false,
    micLevel: 0.5,
    systemLevel: 0,
    speakingLine: '',
    lines: [],
    collections: [],
    look: 'paper',
    askDisabledReason: null,
  }

  async function setUpRecording() {
    const setting = setUp()
    const { desktop, overlay } = setting
    await desktop.flowOverlays.configure(overlayConfig())
    const publish = (changes: object = {}) => desktop.flowOverlays.publish({ ...SNAPSHOT, ...changes })
    await publish()
    // A new window stays hidden until it has loaded, so loading is finished here. If it is still
    // hidden after that, the recorder wants it hidden and the result is null.
    const card = () => {
      const window = overlay()
      if (window && !window.isVisible()) window.finishLoading()
      return window?.isVisible() ? window : null
    }
    return { ...setting, publish, card }
  }

  test('shows while its window is out of sight, and a dismissed one only after that window has been back', async () => {
    const { main, desktop, card, overlay } = await setUpRecording()
    expect(overlay()).toBeUndefined()
    main.minimize()
    expect(card()?.getBounds()).toMatchObject({ ...FLOATING_RECORDER_COMPACT_SIZE, y: 12 })
    main.restore()
    expect(card()).toBeNull()
    main.hide()
    const shown = card() as FakeWindow
    await desktopOf(shown.page).flowOverlays.dismiss()
    expect(shown.isVisible()).toBe(false)
    // Showing the main window ends the dismissal; the next time it goes out of sight, the same
    // card returns.
    main.show()
    main.minimize()
    expect(shown.isVisible()).toBe(true)
    await desktop.flowOverlays.publish(null)
    expect(shown.isDestroyed()).toBe(true)
  })

  test('grows under the mouse away from the edge, and comes back to where the person has put it', async () => {
    const { shell, main, publish, desktop, card } = await setUpRecording()
    main.minimize()
    const window = card() as FakeWindow
    const { flowOverlays: card$ } = desktopOf(window.page)
    // Stands for a drag by the person. After a second the card has moved to 12 px from the right
    // and bottom edges, with y at 1040 - 52 - 12 = 976.
    window.setBounds({ ...window.getBounds(), x: 1590, y: 980 })
    vi.advanceTimersByTime(SECOND)
    const settled = {
      ...FLOATING_RECORDER_COMPACT_SIZE,
      x: 1920 - FLOATING_RECORDER_COMPACT_SIZE.width - 12,
      y: 1040 - 52 - 12,
    }
    expect(window.getBounds()).toEqual(settled)

    window.emit('pointer-over', true)
    // The right and bottom edges stay where they are and the card grows left and up: x is 1920 -
    // 374 - 12 = 1534 and y is 1040 - 300 - 12 = 728.
    await card$.setHeight(300)
    expect(window.getBounds()).toEqual({ x: 1920 - 374 - 12, y: 1040 - 300 - 12, width: 374, height: 300 })
    // Leaving and coming back at once must not fold the card; no second 'expanded' is pushed
    // either, as the list of modes below shows.
    window.emit('pointer-over', false)
    window.emit('pointer-over', true)
    vi.advanceTimersByTime(SECOND)
    expect(window.getBounds().height).toBe(300)
    window.emit('pointer-over', false)
    vi.advanceTimersByTime(SECOND)
    expect(window.getBounds()).toEqual(settled)
    expect(window.page.pushed(flowOverlays.onRecorderMode.channel)).toEqual([['expanded'], ['compact']])

    await desktop.flowOverlays.publish(null)
    await publish()
    expect(card()?.getBounds()).toEqual(settled)
    // The work area now ends at 1280 by 700. The card is pushed back just far enough to fit,
    // without the 12 px margin.
    shell.setDisplays({ ...DISPLAY, workArea: { x: 0, y: 0, width: 1280, height: 700 } })
    expect(card()?.getBounds()).toMatchObject({ x: 1280 - FLOATING_RECORDER_COMPACT_SIZE.width, y: 700 - 52 })
    // At 40 px this work area is lower than the card's 52, so its top left corner is what counts.
    const tooSmall = { x: 10, y: 20, width: 300, height: 40 }
    shell.setDisplays({ ...DISPLAY, workArea: tooSmall })
    expect(card()?.getBounds()).toMatchObject({ x: 10, y: 20 })
  })

  test('its buttons reach the page that records, and all but the mark bring that forward', async () => {
    const { main, desktop, card } = await setUpRecording()
    main.minimize()
    const { flowOverlays: card$ } = desktopOf((card() as FakeWindow).page)
    expect([await card$.sendCommand('mark'), main.isMinimized()]).toEqual([true, true])
    expect([await card$.sendCommand('stop'), main.isMinimized()]).toEqual([true, false])
    expect(main.page.pushed(flowOverlays.onRecorderCommand.channel)).toEqual([['mark'], ['stop']])
    await desktop.flowOverlays.publish(null)
    expect(await card$.sendCommand('stop')).toBe(false)
  })

  test('shows only what can be shown of a snapshot, and goes with the page that sent it', async () => {
    const { main, publish, card } = await setUpRecording()
    const line = (text: string) => ({ speaker: 'A', text })
    // The level is cut to 1, the blank line is dropped before the last two are taken, and the
    // collection without a name goes.
    await publish({
      systemLevel: 2,
      lines: ['one', 'two', 'three', ' '].map(line),
      collections: [{ id: 'c', name: '', color: null }],
    })
    main.minimize()
    const window = card() as FakeWindow
    expect(await desktopOf(window.page).flowOverlays.getSnapshot()).toMatchObject({
      systemLevel: 1,
      lines: [line('two'), line('three')],
      collections: [],
    })
    main.page.emit('navigated', 'pages/index.html')
    expect(window.isDestroyed()).toBe(true)
  })
})

describe('live captions', () => {
  const frame = (text: string): LiveCaptionFrame => ({ lines: [{ text, tail: '' }], paused: false })

  function setUpCaptions() {
    const setting = setUp()
    const { liveCaptions: page } = setting.desktop
    const window = () => setting.overlay() as FakeWindow
    // Only frames pushed to the window count here; the one that was current when it opened is
    // fetched with `getFrame`.
    const shown = () =>
      window()
        .page.pushed(liveCaptions.onFrame.channel)
        .map(([each]) => (each as LiveCaptionFrame).lines[0]?.text)
    /** Opened from the main window, near which they appear. */
    async function open(settle = true) {
      expect(await page.toggle()).toEqual({ ok: true, open: true })
      if (settle) window().finishLoading()
      return desktopOf(window().page).liveCaptions
    }
    return { ...setting, page, window, shown, open }
  }

  test('follow the newest recording, and close after the last one', async () => {
    const { main, page, window, shown, open } = setUpCaptions()
    expect(await page.toggle()).toEqual({ ok: false, reason: 'not-live' })
    page.publish('cloud', frame('cloud'))
    const captions = await open()
    expect([window().isVisible(), await page.getState(), await captions.getFrame()]).toEqual([
      true,
      { available: true, open: true },
      frame('cloud'),
    ])
    // Of these five calls only the first may reach the window as a frame. 'late' belongs to an
    // older source and is stored for its turn; the frame of the captions page itself is ignored.
    page.publish('local-2', frame('local'))
    page.publish('cloud', frame('late'))
    page.publish('bad name', frame('bad'))
    page.publish('local-2', 'junk' as never)
    captions.publish('cloud', frame('own'))
    page.close()
    page.rememberVoice()
    expect(main.page.pushed(liveCaptions.onRememberVoice.channel)).toEqual([])
    main.hide()
    captions.rememberVoice()
    expect([main.isVisible(), main.page.pushed(liveCaptions.onRememberVoice.channel)]).toEqual([true, [[]]])
    // With the newest source gone, the older one returns with its stored 'late', not with the
    // 'cloud' it began with.
    page.publish('local-2', null)
    expect(shown()).toEqual(['local', 'late'])
    const { page: captionsPage } = window()
    main.page.emit('navigated', 'pages/index.html')
    expect(captionsPage.isDestroyed()).toBe(true)
    expect(main.page.pushed(liveCaptions.onState.channel).at(-1)).toEqual([{ available: false, open: false }])
  })

  test('open on the screen that asks, and come back where and how the person left them', async () => {
    const { shell, main, page, stop, window, open } = setUpCaptions()
    // On the right screen, so the captions are centred there: 1920 + (2560 - 960) / 2 = 2720.
    main.setBounds({ x: 2200, y: 100, width: 1200, height: 800 })
    page.publish('cloud', frame('Hello'))
    const captions = await open()
    expect(window().getBounds()).toEqual({ x: 2720, y: 1179, width: 960, height: 173 })
    captions.setSettings({ fontPx: 14, opacity: 0.6, theme: 'light', flow: 'lines' })
    const place = { x: 2000, y: 60, width: 700, height: 200 }
    window().setBounds(place)
    expect(window().opacity).toBe(0.6)
    // The main window's Settings follow, and change them, too.
    expect(main.page.pushed(liveCaptions.onSettings.channel)).toHaveLength(1)
    page.setSettings({ fontPx: 14, opacity: 0.6, theme: 'light', flow: 'lines' })
    expect(window().page.pushed(liveCaptions.onSettings.channel)).toHaveLength(1)
    // The clock has not moved, so the delayed save is still pending, and stopping is what writes
    // it.
    await stop()
    expect(JSON.parse(getSetting('live_captions_window') ?? '')).toEqual({
      ...{ fontPx: 14, opacity: 0.6, theme: 'light', flow: 'lines' },
      size: 's',
      bounds: place,
    })

    // The next start of the application.
    shell.pages.handlers.clear()
    startOverlays()
    page.publish('cloud', frame('Hello'))
    await open()
    expect(window().getBounds()).toEqual(place)
    // Without its screen the window gets a default place, centred at (1920 - 960) / 2 = 480. That
    // move is not remembered, so the old place is back when the screen is.
    shell.setDisplays(DISPLAY)
    expect(window().getBounds()).toMatchObject({ x: 480, width: 960 })
    shell.setDisplays(DISPLAY, RIGHT)
    expect(window().getBounds()).toEqual(place)
  })

  test('are resized by their own page alone, within the screen, and in the pixels of a zoomed page', async () => {
    const { page, window, open } = setUpCaptions()
    page.publish('cloud', frame('Hello'))
    const captions = await open()
    window().setBounds({ x: 1500, y: 900, width: 400, height: 120 })
    page.resize({ width: 900, height: 20 })
    expect(window().getBounds().width).toBe(400)
    // From x 1500 only 420 px remain up to 1920, and a height of 20 is raised to 48.
    captions.resize({ width: 900, height: 20 })
    expect(window().getBounds()).toEqual({ x: 1500, y: 900, width: 420, height: 48 })
    window().setBounds({ x: 0, y: 0, width: 600, height: 200 })
    window().page.setZoomFactor(1.25)
    captions.resize({ width: 480, height: 240 })
    expect(window().getBounds()).toMatchObject({ width: 600, height: 300 })
    window().emit('pointer-over', true)
    expect(window().page.pushed(liveCaptions.onHover.channel)).toEqual([[true]])
  })

  test('that break close, say so, and leave a trace', async () => {
    const { db, main, page, window, open } = setUpCaptions()
    page.publish('cloud', frame('Hello'))
    await open()
    const broken = window().page as FakePage
    broken.emit('crashed')
    expect([broken.isDestroyed(), main.page.pushed(liveCaptions.onFailed.channel)]).toEqual([
      true,
      [['live_captions_page_gone']],
    ])
    expect(selectAll(db, 'SELECT event_type, source, user_id FROM system_events')).toEqual([
      { event_type: 'live_captions_page_gone', source: 'live_captions', user_id: null },
    ])
    expect(await page.getState()).toEqual({ available: true, open: false })
  })

  test('get no more of a frame than they can show', async () => {
    const { page, open } = setUpCaptions()
    const speaker = { label: 'A', name: 'n'.repeat(70), you: false }
    // 22 lines go in and the last 12 come out. Of a text of 1500 characters the final 1200 remain,
    // the id of 81 and the cut of 0 are left out, and the name is shortened to 60.
    const lines = [
      ...Array.from({ length: 20 }, (_, index) => ({ text: String(index), tail: '' })),
      { text: '', tail: '' },
      {
        text: `${'a'.repeat(300)}${'b'.repeat(1200)}`,
        tail: '',
        id: 'i'.repeat(81),
        cut: 0,
        live: true as const,
        speaker,
      },
    ]
    page.publish('cloud', { lines, paused: false, speakingNow: null })
    const shown = await (await open()).getFrame()
    expect(shown?.lines).toHaveLength(12)
    expect(shown?.speakingNow).toBeNull()
    expect(shown?.lines.at(-1)).toEqual({
      text: 'b'.repeat(1200),
      tail: '',
      live: true,
      speaker: { ...speaker, name: 'n'.repeat(60) },
    })
  })
})
