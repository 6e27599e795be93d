/*
 * Runs the desktop services from `createDesktop` against D-Bus sessions, a virtual display and
 * service fixtures. The environment handed to `startDesktop` decides which bus and display a
 * desktop finds, so two desktops with the same environment act as two programs, or two runs, on
 * one computer. Effects cross process or socket borders and arrive late, which is why the tests
 * poll for them before they assert. The virtual display is shared by the whole file, while
 * desktops are disposed as their test ends.
 */
import { once } from 'node:events'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { FIRST_TRAY_ICON, findTrayIcon, startPanel } from '@test/fixtures/desktop/panel'
import {
  startInhibitServices,
  startKeyring,
  startLoginManager,
  startNotificationServer,
} from '@test/fixtures/desktop/services'
import { startDesktopSession } from '@test/fixtures/desktop/session'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { startVirtualDisplay, type VirtualDisplay } from '@test/fixtures/virtual-display'
import { waitUntil } from '@test/fixtures/wait-until'
import { beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { Bitmap } from '../api'
import { createFakeShell } from '../fake'
import { createDesktop } from '.'

/**
 * One half-transparent pixel in the byte order blue, green, red, alpha, with the colours already
 * multiplied by alpha. The tray test expects alpha first and the colours restored: red 128 × 255 /
 * 128 = 255, green 64 × 255 / 128 = 127.5, rounded to 128.
 */
const HALF_ORANGE: Bitmap = { width: 1, height: 1, scale: 1, pixels: Uint8Array.of(0, 64, 128, 128) }
const FEATURES = ['tray', 'notifications', 'secrets', 'global-shortcuts'] as const

let display: VirtualDisplay
beforeAll(async () => {
  display = await startVirtualDisplay()
  // Vitest runs a function returned from `beforeAll` as the teardown, after the last test.
  return display.stop
})

async function startDesktop(environment: NodeJS.ProcessEnv, headless = false) {
  const { app, windows } = createFakeShell()
  const desktop = createDesktop({ app, windows, getBrowserPath: () => null, environment })
  // Registered before the start, so the desktop is disposed even if starting it fails.
  onTestFinished(desktop.dispose)
  await desktop.start({ headless })
  return desktop
}

describe('without a desktop', () => {
  async function silentBus() {
    const path = join(temporaryFolder(), 'bus')
    // Accepts the connection but writes nothing, so the bus handshake gets no answer. Both the
    // server and its sockets are unreferenced, so they do not keep the process alive.
    const server = createServer((socket) => socket.unref().on('error', () => {})).unref()
    await once(server.listen(path), 'listening')
    return { DBUS_SESSION_BUS_ADDRESS: `unix:path=${path}` }
  }

  test.each([
    { what: 'nothing there', environment: async () => ({}) },
    {
      what: 'addresses of nothing',
      environment: async () => ({ DBUS_SESSION_BUS_ADDRESS: 'disabled:', DISPLAY: ':987' }),
    },
    { what: 'a bus that never answers', environment: silentBus },
    { what: 'a bus without services', environment: async () => (await startDesktopSession()).env },
    { what: 'a headless run', environment: async () => (await startDesktopSession(display)).env, headless: true },
  ])('$what supports nothing, and every call is harmless', async ({ environment, headless }) => {
    const desktop = await startDesktop(await environment(), headless)
    // `supports` is passed without its object, so it must not depend on `this`.
    expect(FEATURES.filter(desktop.supports)).toEqual([])

    desktop.tray.create(HALF_ORANGE).setMenu([{ label: 'Quit' }])
    await desktop.notifications.show({ title: 'Saved', body: '' })
    expect(await desktop.shortcuts.register('Control+Alt+K', () => {})).toBe(false)
    expect(await desktop.secrets.isAvailable()).toBe(false)
    // Encrypting is the exception among these quiet calls: it has to reject, or the caller might
    // believe that the secret was sealed.
    await expect(desktop.secrets.encrypt('token')).rejects.toMatchObject({ code: 'ENCRYPTION_UNAVAILABLE' })
  })
})

describe('the tray', () => {
  test('follows a panel that starts late, goes away and comes back, and is clicked there', async () => {
    const session = await startDesktopSession(display)
    const desktop = await startDesktop(session.env)
    // The icon and its tooltip are set before any panel exists, so they have to be kept and shown
    // to each panel that appears later.
    const tray = desktop.tray.create(HALF_ORANGE)
    const activate = vi.fn()
    tray.on('activate', activate)
    tray.setToolTip('Quorvel Desktop')

    const panel = await startPanel(session)
    await findTrayIcon(session)
    expect(desktop.supports('tray')).toBe(true)
    await panel.stop()
    await waitUntil('the loss of the tray', () => !desktop.supports('tray'))

    await startPanel(session)
    const icon = await findTrayIcon(session)
    expect(await icon.toolTip()).toBe('Quorvel Desktop')
    expect(await icon.pixmaps()).toEqual([[1, 1, Buffer.of(128, 255, 128, 0)]])
    // The click is repeated until it lands, as the panel may not have drawn the icon yet. More
    // than one activation is therefore fine.
    await waitUntil('a click on the icon', async () => {
      await display.run('xdotool', 'mousemove', ...FIRST_TRAY_ICON, 'click', '1')
      return activate.mock.calls.length > 0
    })
  })

  test('renews its menu as it opens, and a click on the old one runs nothing', async () => {
    const session = await startDesktopSession(display)
    await startPanel(session)
    const tray = (await startDesktop(session.env)).tray.create(HALF_ORANGE)
    const clicked: string[] = []
    const entry = (label: string, enabled = true) => ({ label, enabled, click: () => clicked.push(label) })
    tray.setMenu([entry('Record')])
    const icon = await findTrayIcon(session)
    // Kept from the first menu, to click its outdated id once the menu has been replaced.
    const [record] = await icon.entries()

    tray.on('menu-will-show', () => tray.setMenu([entry('Quit'), entry('Up next', false), entry('q3_plan')]))
    const entries = await icon.entries()
    // The underscore is doubled because a single one marks an access key in menu labels sent over
    // D-Bus.
    expect(entries.map(({ label }) => label)).toEqual(['Quit', 'Up next', 'q3__plan'])
    // Reading the menu again must give the same ids too, or a click on an entry already on screen
    // would miss.
    expect(await icon.entries()).toEqual(entries)
    // Four ids are clicked and two count: `Record` belongs to the old menu, and `Up next` is
    // disabled.
    for (const each of [record, ...entries]) await icon.clickId(each?.id ?? 0)
    expect(clicked).toEqual(['Quit', 'q3_plan'])
  })
})

test('a notification shows its text as text, and a click reaches only its own sender', async () => {
  const session = await startDesktopSession(display)
  const desktop = await startDesktop(session.env)
  const server = await startNotificationServer(session)
  // The server started after the desktop, so its arrival has to be noticed first.
  await waitUntil('notifications', () => desktop.supports('notifications'))
  const [first, second] = [vi.fn(), vi.fn()]

  await desktop.notifications.show({ title: 'Saved', body: 'Q&A <b>now</b>', onClick: first })
  await waitUntil('the notification', server.countShown)
  // Notification servers may read the body as markup, so its special characters must arrive
  // escaped.
  expect(await server.closeAll()).toEqual([{ title: 'Saved', body: 'Q&amp;A &lt;b&gt;now&lt;/b&gt;' }])

  await desktop.notifications.show({ title: 'Uploaded', body: '', onClick: second })
  await waitUntil('the notification', server.countShown)
  await server.clickNewest()
  await waitUntil('the click', () => second.mock.calls.length)
  expect(first).not.toHaveBeenCalled()
})

describe('secrets', () => {
  test('are read by the next run, but not after a change and not with another keyring', async () => {
    const [mine, theirs] = await Promise.all([startDesktopSession(), startDesktopSession()])
    await Promise.all([startKeyring(mine), startKeyring(theirs)])
    const sealed = await (await startDesktop(mine.env)).secrets.encrypt('tökén')
    expect(Buffer.from(sealed).includes('tökén')).toBe(false)

    const { secrets } = await startDesktop(mine.env)
    expect(await secrets.decrypt(sealed)).toEqual({ text: 'tökén', shouldReEncrypt: false })
    const failure = { code: 'DECRYPTION_FAILED' }
    // Inverts all bits of a single byte. The sealed value must be longer than 30 bytes, or the
    // copy would equal the original and decrypt.
    await expect(secrets.decrypt(sealed.map((byte, at) => (at === 30 ? ~byte : byte)))).rejects.toMatchObject(failure)
    await expect(secrets.decrypt(sealed.subarray(0, 5))).rejects.toMatchObject(failure)
    await expect((await startDesktop(theirs.env)).secrets.decrypt(sealed)).rejects.toMatchObject(failure)
  })

  // Both profiles find a keyring without a key. If each made its own and one replaced the other,
  // the third desktop could read only one of the tokens.
  test('of two profiles that start together are both kept', async () => {
    const session = await startDesktopSession()
    await startKeyring(session)
    const profiles = await Promise.all([startDesktop(session.env), startDesktop(session.env)])
    const sealed = await Promise.all(profiles.map(({ secrets }, index) => secrets.encrypt(`token ${index}`)))

    const { secrets } = await startDesktop(session.env)
    expect(await Promise.all(sealed.map((bytes) => secrets.decrypt(bytes)))).toMatchObject([
      { text: 'token 0' },
      { text: 'token 1' },
    ])
  })

  test.each(['with', 'without'])('wait for no locked keyring %s our key, and work once it is open', async (key) => {
    const session = await startDesktopSession()
    const keyring = await startKeyring(session)
    if (key === 'with') await (await startDesktop(session.env)).secrets.encrypt('token')
    await keyring.lock()
    const { secrets } = await startDesktop(session.env)
    // A locked keyring must give a plain `false` at once, not a promise that waits for someone to
    // unlock it.
    expect(await secrets.isAvailable()).toBe(false)

    await keyring.stop()
    await startKeyring(session)
    // The same `secrets` object has to find the reopened keyring, without a new start.
    await waitUntil('the open keyring', () => secrets.isAvailable())
  })
})

test('sleep and the lock of our own session are each reported once', async () => {
  const session = await startDesktopSession()
  const loginManager = await startLoginManager(session)
  const { power } = await startDesktop(session.env)
  const events: string[] = []
  for (const name of ['suspend', 'resume', 'lock-screen', 'unlock-screen'] as const) {
    power.on(name, () => events.push(name))
  }

  // The hint is sent again at each poll until it is heard, and the repeats must still add up to
  // one `lock-screen`.
  await waitUntil('the lock', () => {
    loginManager.setLockedHint(true)
    return events.length > 0
  })
  // Adds no event, as the session already counts as locked. The `Unlock` for `theirs` below adds
  // none either, because it is for another session.
  loginManager.signal('Lock')
  loginManager.setSleeping(true)
  loginManager.signal('Unlock', 'theirs')
  loginManager.setSleeping(false)
  loginManager.signal('Unlock')
  await waitUntil('the unlock', () => events.includes('unlock-screen'))
  expect(events).toEqual(['lock-screen', 'suspend', 'resume', 'unlock-screen'])
})

test.each([
  {
    desktop: 'GNOME',
    services: ['org.gnome.SessionManager'],
    held: ['org.gnome.SessionManager 4', 'org.gnome.SessionManager 8'],
  },
  {
    desktop: 'KDE',
    services: ['org.freedesktop.ScreenSaver', 'org.freedesktop.PowerManagement'],
    held: ['org.freedesktop.PowerManagement', 'org.freedesktop.ScreenSaver'],
  },
])('sleep is blocked on $desktop until it is released, however soon', async ({ services, held }) => {
  const session = await startDesktopSession()
  const inhibitors = await startInhibitServices(session, services)
  const { sleep } = await startDesktop(session.env)

  // Released right away, before the service can have answered, so the release has to be remembered
  // until the blocker is granted.
  sleep.block('system', 'A moment')()
  const releases = [sleep.block('display', 'Recording'), sleep.block('system', 'Recording')]
  // Counts the blocker already released as well. Only once all three requests have arrived does a
  // list of two show that the first was given back.
  await waitUntil('three requests', () => inhibitors.countRequests() === 3)
  await expect.poll(inhibitors.held).toEqual(held)
  for (const release of releases) release()
  await expect.poll(inhibitors.held).toEqual([])
})

test('a computer that grants a sleep blocker late may sleep again all the same', async () => {
  const session = await startDesktopSession()
  // A delay of 6000 ms outlasts the five seconds of an ordinary bus call. Were the request dropped
  // then, the late grant would have nobody to release it.
  const inhibitors = await startInhibitServices(session, ['org.freedesktop.ScreenSaver'], 6000)
  const { sleep } = await startDesktop(session.env)
  const release = sleep.block('display', 'Recording')
  await expect.poll(inhibitors.held).toHaveLength(1)
  release()
  await expect.poll(inhibitors.held).toEqual([])
})

test('a global shortcut has one holder, and fires once for each press, held or with Num Lock', async () => {
  // With only `DISPLAY` set there is no session bus, so both desktops compete for the keys on the
  // same X display.
  const [first, second] = [await startDesktop({ DISPLAY: display.name }), await startDesktop({ DISPLAY: display.name })]
  const presses: string[] = []
  const keys = 'CommandOrControl+Alt+Shift+R'
  expect(await first.shortcuts.register(keys, () => presses.push('record'))).toBe(true)
  expect(await first.shortcuts.register('Control+F9', () => presses.push('end'))).toBe(true)
  expect(await second.shortcuts.register(keys, () => {})).toBe(false)

  const chord = 'ctrl+alt+shift+r'
  // The first chord lacks Alt and must not count. The second is pressed with Num Lock toggled,
  // which X reports as one more modifier.
  await display.run('xdotool', 'key', 'ctrl+shift+r', 'Num_Lock', chord, 'Num_Lock')
  // Holding the chord for a second lets the key repeat, yet it counts once. Control+F9 comes last
  // as a marker: once `end` is there, the earlier presses have been handled.
  await display.run('xdotool', 'keydown', chord, 'sleep', '1', 'keyup', chord, 'key', 'ctrl+F9')
  await waitUntil('the last key', () => presses.includes('end'))
  expect(presses).toEqual(['record', 'record', 'end'])

  first.shortcuts.unregisterAll()
  // Tried again until it succeeds, because the two desktops have separate connections and the
  // release may arrive after the first attempt.
  await waitUntil('the free keys', () => second.shortcuts.register(keys, () => {}))
})
