/*
 * Starts the browser, connects it with the desktop and puts a new one in place when it dies.
 * `start` prepares the page server and the desktop once and passes the first process to `#adopt`;
 * when its DevTools session detaches, `#replace` spawns another and adopts that in the same way.
 * `#browser` holds a promise, so whoever asks during a replacement waits for the new browser.
 * `stop` sets `#isStopped`, which breaks this circle for good.
 */
import { join } from 'node:path'
import { BrowserProcess, type BrowserProgram } from '@node/browser/browser-process'
import type { DevToolsSession } from '@node/browser/devtools'
import { findBrowser } from '@node/browser/find-browser'
import { AppError } from '@shared/errors'
import { Emitter } from '@shared/events'
import type { Rectangle, Size } from '@shared/geometry'
import type { Platform } from '@shared/launch-values'
import { MINUTE, SECOND } from '@shared/time/durations'
import type { Bitmap, CaptureBorder, CaptureSource, ShellFeature, StartOptions } from './api'
import { preferredLanguages, withInstalledLocale } from './app/languages'
import { prepareProfile } from './browser/profile'
import { windowSwitches } from './browser/switches'
import { CaptureGrants } from './capture/grants'
import { type SystemWindows, toCaptureSources } from './capture/sources'
import { openSystemWindows } from './capture/system'
import { WindowsCatcher } from './desktop/windows/browser-window'
import type { DesktopThread } from './desktop/windows/thread'
import { chooseAmongDisplays } from './displays/choose'
import { Screens } from './displays/screens'
import { PageScript } from './pages/page-script'
import { BridgeServer } from './server/bridge-server'
import { createSecret, PageServer } from './server/page-server'
import { AppWindows } from './windows/app-windows'
import type { WindowCatcher } from './windows/system-window'
import { WindowBrowser } from './windows/window-browser'
import { createCaptureMark } from './x11/capture-marks'
import { connectX11, type X11Connection } from './x11/connection'
import { openX11Desktop, type X11Desktop } from './x11/desktop'

const SCREEN_CHECK_INTERVAL_MS = 3 * SECOND
/**
 * Three replacements within a minute are allowed; a fourth death in that time ends in `lost`.
 */
const MOST_RESTARTS_A_MINUTE = 3

interface SupervisorOptions {
  name: string
  platform: Platform
  applicationFolder: string
  environment: NodeJS.ProcessEnv
  /** Given on Windows. */
  windowsThread?: DesktopThread | null
}

interface SupervisorEvents {
  /** Each time a browser has started, before it has windows. */
  launched: [browser: DevToolsSession]
  restarted: []
  /** The browser keeps dying, or cannot be started again. */
  lost: []
}

/** All that windows stand on: the page server, the window manager, and a browser that is replaced when it dies. */
export class BrowserSupervisor extends Emitter<SupervisorEvents> {
  readonly bridge = new BridgeServer()
  readonly script = new PageScript()
  readonly server: PageServer
  readonly captures = new CaptureGrants(
    () => this.#systemWindows,
    (source) => this.#areaOf(source),
  )
  /**
   * Made once, because the desktop is joined once while browsers come and go: each browser's
   * switches must carry the same mark that the desktop was given.
   */
  readonly #captureMark = createCaptureMark(createSecret())
  readonly #screens = new Screens()
  readonly displays = chooseAmongDisplays(
    () => this.#screens.list,
    this.#screens,
    (bounds) => this.#screens.areaInPixels(bounds),
  )
  /**
   * Passed as a function because `#isHeadless` is settled only in `start`, and the browser is
   * another one after each restart.
   */
  readonly windows = new AppWindows(() => ({
    browser: this.#currentBrowser(),
    bridge: this.bridge,
    captures: this.captures,
    script: this.script,
    screens: this.#screens,
    displays: this.displays,
    isHeadless: this.#isHeadless,
  }))
  program: BrowserProgram | null = null
  browserVersion = ''
  #browser: Promise<WindowBrowser> | null = null
  #process: BrowserProcess | null = null
  #x11: X11Connection | null = null
  #catcher: WindowCatcher | null = null
  #systemWindows: SystemWindows | null = null
  #isHeadless = false
  /**
   * Set when the first browser is ready, and left set during a replacement: windows made then wait
   * for the new browser.
   */
  #isRunning = false
  #isStopped = false
  #inspectPort = 0
  #restartTimes: number[] = []

  constructor(private readonly options: SupervisorOptions) {
    super()
    this.server = new PageServer(options.applicationFolder, (...request) => this.bridge.accept(...request))
  }

  get isHeadless(): boolean {
    return this.#isHeadless
  }

  /** True while windows can be made. */
  get isRunning(): boolean {
    return this.#isRunning && !this.#isStopped
  }

  /** Of the features of windows. Without a screen nothing stands in the way. */
  canWindows(feature: ShellFeature): boolean {
    // Before `start`, and on a desktop without a catcher, no feature is supported unless the shell
    // is headless.
    return this.#isHeadless || (this.#catcher?.features.includes(feature) ?? false)
  }

  /** Whether windows of other programs are listed and can be captured. */
  get knowsOtherWindows(): boolean {
    return this.#systemWindows !== null
  }

  /** Whether the browser can be made to pick what a page captures. */
  get picksSources(): boolean {
    return this.#systemWindows?.markForCapture !== undefined
  }

  /** Returns the address for `inspectPages`. */
  async start(dataFolder: string, options: StartOptions): Promise<string | null> {
    const { name, platform, environment, applicationFolder } = this.options
    this.#isHeadless = options.headless ?? false
    const needsScreen = platform === 'linux' && !this.#isHeadless
    if (needsScreen && !environment.DISPLAY && !environment.WAYLAND_DISPLAY) throw noScreen('DISPLAY is not set')
    const path = findBrowser(platform, environment)
    // The port goes into the browser's switches, so the server has to listen before the first
    // spawn.
    const [serverPort, withLocale] = await Promise.all([
      this.server.listen(),
      platform === 'linux' ? withInstalledLocale(environment) : environment,
    ])
    // The browser's own texts are hardly ever seen, and `CAPTURED_SCREEN_NAME` is one of them.
    const program = { path, environment: { ...withLocale, LANGUAGE: 'en' } }
    this.program = program
    const profile = join(dataFolder, 'browser')
    // With WAYLAND_DISPLAY alone a start is allowed, but there is no X11 connection, and so no
    // catcher from it.
    const usesX11 = needsScreen && Boolean(environment.DISPLAY)

    // Runs for the first browser and again for each replacement, with the same profile folder and
    // the options of the first start.
    const spawnBrowser = async () => {
      await prepareProfile(profile, preferredLanguages(environment))
      // `stop` may have been called while the profile was being prepared. Without this check a
      // browser would start that nobody closes any more.
      if (this.#isStopped) throw new Error('The application is quitting')
      const switches = windowSwitches({
        ...options,
        name,
        serverPort,
        usesX11,
        inspectPort: this.#inspectPort,
        captureMark: this.#captureMark,
        platform,
      })
      this.#process = new BrowserProcess(program, profile, switches)
      return this.#process
    }
    const process = await spawnBrowser()
    // The browser takes longest, so it goes first and the rest is done while it starts.
    await Promise.all([this.bridge.load(), this.script.load(applicationFolder), this.#joinDesktop(usesX11)])
    // Has to follow `#joinDesktop`: `#adopt` hands the catcher to the new browser and looks at
    // `#x11` to explain a failure. The promise is stored before it is awaited, so others can
    // already wait for it.
    this.#browser = this.#adopt(process, spawnBrowser)
    const browser = await this.#browser
    this.#isRunning = true
    if (!options.inspectPages) return null
    // The port is kept for the switches of later browsers, so that the address returned here holds
    // after a restart.
    this.#inspectPort = await browser.readInspectPort()
    return `http://127.0.0.1:${this.#inspectPort}`
  }

  async stop(): Promise<void> {
    // Set before the browser is closed, or its detaching would be taken for a death and a new one
    // started.
    this.#isStopped = true
    await this.#process?.close()
    this.server.close()
    this.#x11?.close()
  }

  async devtools(): Promise<DevToolsSession> {
    return (await this.#currentBrowser()).process.devtools
  }

  async listCaptureSources({ withWindows } = { withWindows: true }): Promise<CaptureSource[]> {
    // Where windows of other programs are not known, the list holds only the screens.
    const windows = withWindows ? await this.#systemWindows?.listWindows() : []
    return toCaptureSources(this.displays.all(), windows ?? [])
  }

  async takeThumbnails(sources: CaptureSource[], largest: Size): Promise<(Bitmap | null)[]> {
    // A source without a display is a window, and its number stands in the id: `window:42` gives
    // 42. The result has one entry for each source, all null when there is no access to system
    // windows.
    const targets = sources.map((source) =>
      source.displayId === null ? { window: Number(source.id.split(':')[1]) } : { area: this.#areaOf(source) },
    )
    return (await this.#systemWindows?.takeThumbnails(targets, largest)) ?? sources.map(() => null)
  }

  showCaptureBorder(source: CaptureSource, rgb: number): CaptureBorder | null {
    const target = source.id.startsWith('window:')
      ? { window: Number(source.id.split(':')[1]) }
      : { getArea: () => this.#areaOf(source) }
    return this.#systemWindows?.showBorder(target, rgb) ?? null
  }

  /** Of a screen, in the system's own units. One that is gone counts as the primary one. */
  #areaOf({ displayId }: CaptureSource): Rectangle {
    const { displays } = this
    const display = displays.all().find(({ id }) => id === displayId) ?? displays.primary()
    return this.options.platform === 'darwin' ? display.bounds : displays.toPixels(display.bounds)
  }

  /**
   * Throws before `start` has got as far as a browser. Later the promise may be pending, or
   * rejected once the browser is given up.
   */
  #currentBrowser(): Promise<WindowBrowser> {
    if (!this.#browser) throw new Error('The shell has not started')
    return this.#browser
  }

  async #joinDesktop(usesX11: boolean): Promise<void> {
    const { platform, environment, applicationFolder } = this.options
    let x11Desktop: X11Desktop | null = null
    if (usesX11) {
      this.#x11 = await connectX11(environment.DISPLAY)
      // Without a connection this stays null and the start goes on; `#adopt` names the display as
      // the cause if the browser fails too.
      x11Desktop = this.#x11 && (await openX11Desktop(this.#x11, this.#captureMark))
    }
    // A function, since the process is another one after each restart while the desktop objects
    // stay.
    const getBrowserPid = () => this.#process?.pid
    const { windowsThread } = this.options
    this.#catcher = windowsThread && !this.#isHeadless ? new WindowsCatcher(windowsThread, getBrowserPid) : x11Desktop
    // On X11 one object both catches windows and lists those of other programs. Headless there is
    // no access to system windows at all.
    this.#systemWindows = this.#isHeadless
      ? null
      : (x11Desktop ??
        openSystemWindows(platform, {
          sourcePath: join(applicationFolder, 'resources', 'OtherWindows.cs'),
          captureMark: this.#captureMark,
          getBrowserPid,
        }))
  }

  async #adopt(process: BrowserProcess, spawnBrowser: () => Promise<BrowserProcess>): Promise<WindowBrowser> {
    const { devtools } = process
    const browser = new WindowBrowser(process, this.server, this.#catcher, this.#isHeadless)
    // Both must be done before the browser is handed out, so that windows find the list of screens
    // filled.
    const [version] = await Promise.all([process.whenReady(), this.#screens.refresh(devtools)]).catch((error) => {
      const { DISPLAY } = this.options.environment
      throw DISPLAY && !this.#isHeadless && !this.#x11 ? noScreen(`nothing answers at DISPLAY=${DISPLAY}`) : error
    })
    this.browserVersion = version
    // Unreferenced, so that the timer alone does not keep the process alive.
    const screenCheck = setInterval(() => this.#screens.refresh(devtools), SCREEN_CHECK_INTERVAL_MS).unref()
    // Listened for only once the browser is ready. One that fails before that makes `#adopt`
    // reject and is not replaced from here.
    devtools.once('detached', () => {
      clearInterval(screenCheck)
      if (!this.#isStopped) this.#replace(process, spawnBrowser)
    })
    this.emit('launched', devtools)
    return browser
  }

  #replace(dead: BrowserProcess, spawnBrowser: () => Promise<BrowserProcess>): void {
    const now = performance.now()
    // Deaths older than a minute are dropped and this one is added. After deaths at 0, 10 and 20
    // s, one at 30 s makes four and ends the attempts; one at 75 s keeps only that at 20 s, which
    // makes two, and a browser is started again.
    this.#restartTimes = [...this.#restartTimes.filter((time) => now - time < MINUTE), now]
    console.error('[Shell] the browser has ended, and every window with it')
    // Assigned before the windows are destroyed, so a listener that opens a new window in response
    // waits for the next browser, not the dead one. The old process is killed first because the
    // next one uses the same profile.
    this.#browser = dead.kill().then(async () => {
      if (this.#restartTimes.length > MOST_RESTARTS_A_MINUTE) throw new Error('It keeps ending')
      return this.#adopt(await spawnBrowser(), spawnBrowser)
    })
    for (const window of this.windows.all()) window.destroy()
    this.#browser.then(
      () => this.emit('restarted'),
      (error) => {
        // Quitting during a replacement makes `spawnBrowser` throw as well. That is expected and
        // must not be reported as a loss.
        if (this.#isStopped) return
        console.error('[Shell] the browser is not started again:', error)
        this.emit('lost')
      },
    )
  }
}

function noScreen(reason: string): AppError {
  return new AppError('NO_SCREEN', `There is no screen for a window (${reason}). To run without one, add --headless.`)
}
