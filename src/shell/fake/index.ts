/** The shell in memory, for tests of the main process. Each part adds test controls to its interface. */
import { Emitter } from '@shared/events'
import type { Shell, ShellFeature } from '../api'
import { chooseAmongDisplays, type DisplayList, MADE_UP_DISPLAY } from '../displays/choose'
import { FakeApp } from './app'
import { FakeCapture } from './capture'
import { createFakeDesktop } from './desktop'
import { FakeDialogs } from './dialogs'
import { FakePages } from './pages'
import { type FakeWindow, FakeWindows } from './window'

export type { FakeMenu, FakeTray } from './desktop'
export type { FakePage } from './page'
export type { FakeWindow }

export type FakeShell = ReturnType<typeof createFakeShell>

/** Behaves as a full Linux desktop. Its folders lie below `root`; none is made. */
export function createFakeShell(root = '/nowhere') {
  const features = new Set<ShellFeature>([
    'frameless',
    'hide',
    'always-on-top',
    'overlays',
    'tray',
    'notifications',
    'notification-clicks',
    'global-shortcuts',
    'secrets',
    'window-sources',
    'capture-without-picker',
  ])
  let displayList: DisplayList = [MADE_UP_DISPLAY]
  const displayChanges = new Emitter<{ changed: [] }>()
  const displays = chooseAmongDisplays(() => displayList, displayChanges)
  const pages = new FakePages()
  const windows = new FakeWindows(displays, pages.handlers)
  const parts = {
    ...createFakeDesktop(features),
    app: new FakeApp(root, windows),
    windows,
    pages,
    displays,
    capture: new FakeCapture(displays, features),
    dialogs: new FakeDialogs(),
    supports: (feature: ShellFeature) => features.has(feature),
  } satisfies Shell

  return {
    ...parts,
    setSupported(feature: ShellFeature, isSupported: boolean): void {
      if (isSupported) features.add(feature)
      else features.delete(feature)
    },
    /** The first is the primary one. */
    setDisplays(...list: DisplayList): void {
      displayList = list
      displayChanges.emit('changed')
    },
    /** A visible window with the bridge; `page.call` and `page.pushed` act as its page. */
    openWindow(): FakeWindow {
      return windows.create({
        content: { file: 'pages/index.html' },
        bridge: true,
        bounds: { width: 1200, height: 800 },
      })
    },
  }
}
