/*
 * Builds the shell by wiring together the app, the browser supervisor and the desktop services.
 * One `facts` object feeds the app and the supervisor, and the parts reach each other through
 * callbacks: the app starts and disposes the desktop, while the supervisor's events set up
 * downloads and explain a lost browser. The returned object mostly forwards to those parts.
 * Printing alone keeps changing state here, as a queue of promises.
 */
import { join } from 'node:path'
import { printToPdf } from '@node/browser/print-to-pdf'
import type { Platform } from '@shared/launch-values'
import { englishText, type MainText } from '@shared/main-strings'
import type { Shell, ShellFeature } from './api'
import { DesktopApp } from './app/desktop-app'
import { BrowserSupervisor } from './browser-supervisor'
import { createDesktop } from './desktop'
import { DesktopThread } from './desktop/windows/thread'
import { createDialogs } from './dialogs'
import { handleDownloads } from './pages/downloads'

const QUIT_SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP'] as const
const WINDOW_FEATURES: ShellFeature[] = ['frameless', 'hide', 'always-on-top', 'overlays']

interface ShellOptions {
  name: string
  version: string
  isPackaged: boolean
  /** Holds `pages`, `preload` and `resources`. */
  applicationFolder: string
  environment?: NodeJS.ProcessEnv
  /** For the dialogs that the shell draws itself. In English by default. */
  text?: MainText
  /** The last step of quitting. */
  exit?(): void
}

/** The real shell. Nothing runs until `app.start`. */
export function createShell({
  environment = process.env,
  text = englishText,
  exit = () => process.exit(),
  ...options
}: ShellOptions): Shell {
  const { platform: system } = process
  // Any other system, such as FreeBSD, is treated as Linux.
  const platform: Platform = system === 'win32' || system === 'darwin' ? system : 'linux'
  const windowsThread = platform === 'win32' ? new DesktopThread() : null
  const readMemory = windowsThread ? (pid: number) => windowsThread.call('readMemory', pid) : undefined
  const facts = { ...options, platform, environment, windowsThread, readMemory }
  const supervisor = new BrowserSupervisor(facts)
  const { windows, displays } = supervisor
  // `app` is declared further down, which works because the name is read only when a signal
  // arrives.
  const handleSignal = (signal: NodeJS.Signals) => (signal === 'SIGINT' ? app.quit() : app.terminate())
  const app: DesktopApp = new DesktopApp(facts, supervisor, {
    start(startOptions) {
      for (const signal of QUIT_SIGNALS) process.on(signal, handleSignal)
      return desktop.start(startOptions)
    },
    exit() {
      // This has to be the same function object that `start` registered, or the listeners stay.
      // The desktop is disposed before `exit()`, since the default `process.exit()` does not
      // return.
      for (const signal of QUIT_SIGNALS) process.off(signal, handleSignal)
      desktop.dispose()
      exit()
    },
  })
  const desktop = createDesktop({
    app,
    windows,
    environment,
    windowsThread,
    // Read afresh at each call, because `program` may still be empty when the desktop is built.
    getBrowserPath: () => supervisor.program?.path ?? null,
    onSessionEnding: () => app.terminate(),
  })
  const dialogs = createDialogs({ app, supervisor, environment, text })
  supervisor.on('launched', (browser) => {
    const waitingFolder = join(app.getFolder('sessionData'), 'downloading')
    handleDownloads(browser, dialogs, text, { waitingFolder, suggestedFolder: app.getFolder('downloads') })
  })

  supervisor.on('lost', () => {
    if (supervisor.isHeadless) return
    const notification = { title: text('pageBrokenTitle'), body: text('pageBrokenDetail'), isLast: true }
    // A notification that fails still settles this promise without an error, so a quit that waits
    // for it can go on.
    const shown = desktop.notifications.show(notification).catch(() => {})
    app.once('will-quit', (event) => event.waitUntil(shown))
  })

  // Each print starts a browser of its own, so they run one at a time.
  let lastPrint: Promise<unknown> = Promise.resolve()

  // `start` and `dispose` stay out of the returned shell, since the app's callbacks above run
  // them.
  const { start: _start, dispose: _dispose, supports, ...services } = desktop
  return {
    ...services,
    app,
    windows,
    displays,
    capture: {
      listSources: (options) => supervisor.listCaptureSources(options),
      takeThumbnails: (sources, largest) => supervisor.takeThumbnails(sources, largest),
      showBorder: (source, rgb) => supervisor.showCaptureBorder(source, rgb),
    },
    dialogs,
    pages: {
      handle: (channel, handler) => supervisor.bridge.handle(channel, handler),
      setLaunchValues: (values) => supervisor.script.setLaunchValues(values),
      route: (prefix, handler) => supervisor.server.route(prefix, handler),
      async printToPdf(html, pdfOptions) {
        if (!supervisor.program) throw new Error('The shell has not started')
        const { program } = supervisor
        const printing = lastPrint.then(() => printToPdf(program, html, pdfOptions))
        // The queue keeps a promise that cannot reject. If print a times out, print b still runs,
        // while the caller of a gets the rejection through `printing`.
        lastPrint = printing.catch(() => {})
        return printing
      },
    },
    supports(feature) {
      if (feature === 'window-sources') return supervisor.knowsOtherWindows
      if (feature === 'capture-without-picker') return supervisor.picksSources
      // `hide` is in the list and goes to the supervisor; `tray` is not, and falls through to the
      // desktop's own `supports`.
      return WINDOW_FEATURES.includes(feature) ? supervisor.canWindows(feature) : supports(feature)
    },
  }
}
