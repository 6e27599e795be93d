/*
 * Drives the page of one window over a DevTools session and turns what the page reports into
 * events. Attaching comes first: it subscribes to the session and installs the page script. From
 * then on one state field follows the main frame from its launch address to content, or to nothing
 * after a failed load or a crash, and it decides which commands may run. Commands with an answer
 * wait until the first load has ended one way or another. Key chords, frame behaviour and zoom are
 * kept here and applied again for each new document.
 */
import { randomUUID } from 'node:crypto'
import type { DevToolsSession } from '@node/browser/devtools'
import type { Evaluation, HeapUsage, ProtocolEvents, RemoteObject } from '@node/browser/protocol'
import { deferred } from '@shared/deferred'
import { Emitter, type Unsubscribe } from '@shared/events'
import { isSameChord } from '@shared/key-chords'
import { settlesWithin } from '@shared/time/time-limit'
import type { KeyChord, PageEvents, ScreenCaptureHandler, ShellPage, ShellWindow, WindowOptions } from '../api'
import { isAllowed } from '../cancellable'
import type { CaptureGrants } from '../capture/grants'
import { ScreenCaptureHandlers } from '../capture/handlers'
import {
  type CaptureAnswer,
  type CaptureSurface,
  type FindAnswer,
  PAGE_ORIGIN,
  type PageCommand,
  type PageSignal,
  SIGNAL_BINDING,
} from '../injected/protocol'
import type { BridgeConnection, BridgeServer } from '../server/bridge-server'
import type { X11Window } from '../x11/window'
import { catchCloseRequests } from './close-requests'
import { describeException, followConsole } from './console'
import { watchForHang } from './hang-watch'
import { guardNavigation } from './navigation-guard'
import type { PageScript } from './page-script'
import { readProcessId } from './process-id'

const BUSY_AFTER_MS = 1000

export interface PageServices {
  bridge: BridgeServer
  captures: CaptureGrants
  script: PageScript
}

/** What only the page's window receives. */
interface WindowSideEvents {
  signal: [signal: PageSignal]
  'close-requested': []
}

export class AppPage extends Emitter<PageEvents & WindowSideEvents> implements ShellPage {
  readonly id: number
  readonly hasBridge: boolean
  readonly #foreignUrl: string | null
  readonly #services: PageServices
  readonly #connection: BridgeConnection | null
  /**
   * Each registration is an object of its own, so the same listener can be added twice and each
   * removal takes away just one.
   */
  readonly #interceptors = new Set<{ chords: KeyChord[]; listener: (chord: KeyChord) => void }>()
  readonly #captureHandlers = new ScreenCaptureHandlers()
  readonly #firstLoad = deferred()
  #target: { session: DevToolsSession; frameId: string } | null = null
  /**
   * A blank document leaves this at the launch state. Failure and crash both lead to nothing, and
   * the next real document leads back to content.
   */
  #showing: 'launch-url' | 'content' | 'nothing' = 'launch-url'
  #frameBehaviour = { canMove: false, canResize: false }
  /**
   * Mirrors the promise as a plain flag, because awaiting even a resolved promise would put a
   * command off to a later turn.
   */
  #hasSettled = false
  #processId: number | null = null
  #zoomFactor = 1
  #lastFindId = 0

  constructor(
    readonly window: ShellWindow,
    { content, bridge }: WindowOptions,
    services: PageServices,
  ) {
    super()
    this.id = window.id
    this.#services = services
    // Parsing brings the address into the browser's own spelling, such as a slash after a bare
    // host, so that it can be compared with the address of the first navigation.
    this.#foreignUrl = 'url' in content ? new URL(content.url).href : null
    // A page from elsewhere gets no bridge, even when the options ask for one.
    this.hasBridge = Boolean(bridge) && !this.#foreignUrl
    this.#connection = this.hasBridge ? services.bridge.openConnection(this) : null
    // Whichever of these comes first releases the waiting commands. Failures count as well, or a
    // caller would wait forever for a page that never loads.
    for (const ending of ['load-finished', 'load-failed', 'crashed', 'destroyed'] as const) {
      this.once(ending, () => {
        this.#hasSettled = true
        this.#firstLoad.resolve()
      })
    }
    // Kinds that the handler does not know, such as drags, pass through it without effect and are
    // left to other listeners of the same event.
    this.on('signal', (signal) => this.#handleSignal(signal))
  }

  /** The first document has loaded, or never will. */
  get settled(): Promise<void> {
    return this.#firstLoad.promise
  }

  /** Writes every command without waiting for any, since the page replies only after it is resumed. */
  attach(session: DevToolsSession, frameId: string): Promise<unknown> {
    // Stored before any event can come in, because the handlers below reach the session through
    // this field.
    this.#target = { session, frameId }
    session.post('Page.enable')
    session.post('Runtime.enable')
    // Gives the page a function that takes one string; each call comes back below as an event,
    // with the signal as JSON.
    session.post('Runtime.addBinding', { name: SIGNAL_BINDING })
    guardNavigation(session, frameId, {
      mayGoTo: (url) => this.#mayGoTo(url),
      isForeign: this.#foreignUrl !== null,
    })
    catchCloseRequests(session, frameId, () => this.emit('close-requested'))
    followConsole(session, (level, text) => this.emit('console', level, text))
    watchForHang(session, () => this.emit('unresponsive'))
    session.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === SIGNAL_BINDING) this.emit('signal', JSON.parse(payload))
    })
    session.on('Page.windowOpen', ({ url }) => this.emit('open-link', url))
    session.on('Page.frameNavigated', ({ frame }) => {
      // Frames inside the page navigate too, and they must not reset the state of the whole page.
      if (frame.id === frameId) this.#noteDocument(frame)
    })
    session.on('Page.loadEventFired', () => {
      // Load events of a blank document, or after a failed load, do not count as a finished load.
      if (this.#showing === 'content') this.emit('load-finished')
    })
    session.on('Inspector.targetCrashed', () => {
      // The state changes before the event goes out, so a listener that sends a command at once is
      // refused and does not wait on a dead page.
      this.#loseDocument()
      this.emit('crashed')
    })
    return this.#injectScript(session)
  }

  /** Whether the page script stands in for the window's frame. */
  setFrameBehaviour(behaviour: { canMove: boolean; canResize: boolean }): void {
    this.#frameBehaviour = behaviour
    this.#sendBehaviour()
  }

  isDestroyed(): boolean {
    return this.window.isDestroyed()
  }

  push(channel: string, args: unknown[]): boolean {
    // False also stands for a page without a bridge.
    return this.#connection?.push(channel, args) ?? false
  }

  async evaluate(expression: string): Promise<unknown> {
    // The result is copied out as JSON-like data, and a promise is awaited in the page first, so
    // the expression must end in something that can be serialized.
    return (await this.#evaluate(expression, { returnByValue: true, awaitPromise: true })).value
  }

  reload(): void {
    const session = this.#target?.session
    // Before the first document there is nothing to load again. After a failure or a crash the
    // state is different, so a reload is let through.
    if (!session || this.#showing === 'launch-url') return
    void this.#interruptIfBusy(session).then(() => session.post('Page.reload'))
  }

  async getHeapUsage(): ReturnType<ShellPage['getHeapUsage']> {
    const usage = await this.#target?.session.send<HeapUsage>('Runtime.getHeapUsage')
    if (!usage) return null
    return { v8Heap: usage.usedSize, external: usage.backingStorageSize, blinkAllocated: usage.embedderHeapUsedSize }
  }

  async getProcessId(): Promise<number | null> {
    await this.settled
    // Checked after the wait, since the load may have ended in a failure or with the window gone.
    if (!this.#target || this.#showing !== 'content' || this.isDestroyed()) return null
    // Kept until the next document, which may run in another process and therefore clears it.
    this.#processId ??= await readProcessId(this.#target.session, this.#target.frameId)
    return this.#processId
  }

  interceptKeys(chords: KeyChord[], listener: (chord: KeyChord) => void): Unsubscribe {
    const interceptor = { chords, listener }
    this.#interceptors.add(interceptor)
    this.#sendBehaviour()
    return () => {
      this.#interceptors.delete(interceptor)
      // The page holds its own copy of the chords and would go on reporting the removed ones.
      this.#sendBehaviour()
    }
  }

  handleScreenCapture(handler: ScreenCaptureHandler): Unsubscribe {
    return this.#captureHandlers.add(handler)
  }

  getZoomFactor(): number {
    return this.#zoomFactor
  }

  setZoomFactor(factor: number): void {
    if (factor === this.#zoomFactor) return
    this.#zoomFactor = factor
    this.#applyZoom()
  }

  findInPage(text: string, options: { forward: boolean; findNext: boolean }): number {
    // The number is returned before the answer can arrive, so the caller can match the later event
    // to its search.
    const requestId = ++this.#lastFindId
    this.#command({ kind: 'find', text, ...options }, (answer) => {
      const { selectionArea: area, ...counts } = answer as FindAnswer
      const zoom = this.#zoomFactor
      // The page measures in its own zoomed units: at a factor of 1.5, a match 100 wide is
      // reported as 150. Without a match the empty area is passed on as it is.
      const selectionArea = area && {
        x: area.x * zoom,
        y: area.y * zoom,
        width: area.width * zoom,
        height: area.height * zoom,
      }
      this.emit('found-in-page', { requestId, finalUpdate: true, selectionArea, ...counts })
    })
    return requestId
  }

  stopFindInPage(): void {
    this.#command({ kind: 'stop-find' })
  }

  async getPathOfFile(name: string): Promise<string> {
    // Not asked for by value: the browser needs a handle to the live file object to tell its path.
    const { objectId } = await this.#evaluate(this.#services.script.expressionFor({ kind: 'take-file', name }))
    const session = this.#target?.session
    // A name that yields no object has no handle, and the caller gets an empty path instead of an
    // error.
    if (!objectId || !session) return ''
    const file = await session.send<{ path: string }>('DOM.getFileInfo', { objectId }).catch(() => null)
    // A handle keeps its object alive in the page. The failed lookup is caught above, so the
    // release happens in that case as well.
    session.post('Runtime.releaseObject', { objectId })
    return file?.path ?? ''
  }

  async giveFile(path: string): Promise<string> {
    const name = randomUUID()
    // The page makes a file input under a fresh name and the browser fills it. The name is
    // returned only after that, so whoever uses it finds the file in place.
    const { objectId } = await this.#evaluate(this.#services.script.expressionFor({ kind: 'await-file', name }))
    const session = this.#target?.session
    if (!objectId || !session) throw new Error('The page takes no files')
    await session.send('DOM.setFileInputFiles', { files: [path], objectId })
    session.post('Runtime.releaseObject', { objectId })
    return name
  }

  #injectScript(session: DevToolsSession): Promise<unknown> {
    const { script } = this.#services
    const add = () => {
      const source = script.sourceFor({ isOwn: !this.#foreignUrl, token: this.#connection?.token })
      const added = session.send<object>('Page.addScriptToEvaluateOnNewDocument', { source })
      // A failed registration becomes an empty object, so this promise does not reject and the
      // chain of renewals goes on.
      return added.catch(() => ({}))
    }
    let current = add()
    const stopRenewing = script.on('changed', () => {
      // The removal hangs on the old promise, so it must be set up before the field is
      // overwritten. The new source applies to later documents; the one on show keeps what it was
      // started with.
      void current.then((stale) => session.post('Page.removeScriptToEvaluateOnNewDocument', stale))
      current = add()
    })
    // The script can outlive this session, and its listener would go on posting to a closed one.
    session.once('detached', stopRenewing)
    return current
  }

  #mayGoTo(url: string): boolean {
    // The launch address passes without asking anyone, but only until the first document has
    // arrived.
    const isFirstStep = url === this.#foreignUrl || url.startsWith(`${PAGE_ORIGIN}/`)
    if (this.#showing === 'launch-url' && isFirstStep) return true
    // A foreign page may go where it likes unless a listener cancels the event.
    if (this.#foreignUrl) return isAllowed((event) => this.emit('will-navigate', event, url))
    if (url.startsWith(`${PAGE_ORIGIN}/`)) return true
    // One of our own pages stays where it is, and the outside address is handed on as a link to
    // open.
    this.emit('open-link', url)
    return false
  }

  #noteDocument({ url, urlFragment = '', unreachableUrl }: ProtocolEvents['Page.frameNavigated'][0]['frame']): void {
    if (url === 'about:blank') return
    // The browser shows an error document in this case. The message drops the query and the
    // fragment, so a path like /a?b=1#c is reported as /a.
    if (unreachableUrl) {
      this.#loseDocument()
      this.emit('load-failed', `${unreachableUrl.replace(/[?#].*/, '')} could not be loaded`)
      return
    }
    // Has to come before the behaviour is sent, which does nothing in any other state.
    this.#showing = 'content'
    this.#processId = null
    this.#connection?.expectDocument()
    this.#sendBehaviour()
    if (this.#zoomFactor !== 1) this.#applyZoom()
    this.emit('navigated', url + urlFragment)
  }

  #loseDocument(): void {
    this.#showing = 'nothing'
    this.#connection?.disconnect()
  }

  #handleSignal(signal: PageSignal): void {
    // A leave signal is run through the navigation rule for its events alone; the verdict is not
    // used here.
    if (signal.kind === 'open-link') this.emit('open-link', signal.url)
    else if (signal.kind === 'leave') this.#mayGoTo(signal.url)
    else if (signal.kind === 'zoom') this.emit('zoom-requested', signal.direction)
    else if (signal.kind === 'keys') {
      // Iterates over a copy, because a listener may unsubscribe while it is being called. Each
      // registration is called at most once per signal, with its own chord object.
      for (const { chords, listener } of [...this.#interceptors]) {
        const chord = chords.find((each) => isSameChord(each, signal.chord))
        if (chord) listener(chord)
      }
    }
  }

  /** `x11` is the window that the page is in. */
  async answerScreenCapture(
    { requestId, hasSound }: { requestId: number; hasSound: boolean },
    x11: X11Window | null,
  ): Promise<void> {
    const source = await this.#captureHandlers.decide({ hasSound })
    // A page that cannot be asked counts as one without focus.
    const hasFocus = () => this.evaluate('document.hasFocus()').then(Boolean, () => false)
    // Resolves with false only when the page says that it got another source than the label names
    // and still waits. An evaluation that fails counts as done, because no later try would reach
    // that request.
    const answer = async (surface: CaptureSurface | null, { label, delayMs }: CaptureAnswer = {}) => {
      const command = { kind: 'answer-screen-capture', requestId, surface, label, delayMs } as const
      const expression = this.#services.script.expressionFor(command)
      // The click behind the request may be too long ago for the browser.
      const options = { awaitPromise: true, userGesture: true, returnByValue: true }
      return this.#evaluate(expression, options).then(
        ({ value }) => value !== false,
        () => true,
      )
    }
    if (source) await this.#services.captures.grant(source, { x11, hasFocus }, answer)
    else await answer(null)
  }

  /** Counts as a user gesture, too: the browser asks before closing only a page that has had one. */
  #sendBehaviour(): void {
    if (this.#showing !== 'content') return
    // The whole list goes out each time and not a difference, so adding, removing and a new
    // document can share this path.
    const chords = [...this.#interceptors].flatMap((interceptor) => interceptor.chords)
    const expression = this.#services.script.expressionFor({ kind: 'behave', chords, ...this.#frameBehaviour })
    // Posted directly, since the usual route waits for the first load and the page needs its
    // behaviour while it is still loading.
    this.#target?.session.post('Runtime.evaluate', { expression, userGesture: true })
  }

  /** With no size given, the page is laid out for the window divided by the scale: `vh` and media queries follow. */
  #applyZoom(): void {
    const scale = this.#zoomFactor
    const metrics = { width: 0, height: 0, deviceScaleFactor: 0, mobile: false, scale }
    if (scale === 1) this.#target?.session.post('Emulation.clearDeviceMetricsOverride')
    else this.#target?.session.post('Emulation.setDeviceMetricsOverride', metrics)
  }

  async #interruptIfBusy(session: DevToolsSession): Promise<void> {
    if (this.#showing !== 'content') return
    // Even this trivial expression needs the page's main thread. If a second passes without an
    // answer, the running script is stopped so that the reload can get through.
    const answer = session.send('Runtime.evaluate', { expression: '0' })
    if (!(await settlesWithin(answer, BUSY_AFTER_MS))) session.post('Runtime.terminateExecution')
  }

  /** A command that meets a page shutting down is dropped. */
  #command(command: PageCommand, onAnswer?: (answer: unknown) => void): void {
    this.evaluate(this.#services.script.expressionFor(command))
      .then(onAnswer)
      .catch(() => {})
  }

  async #evaluate(expression: string, options: object = {}): Promise<RemoteObject> {
    // A loaded page gets the command at once, even when the caller goes on to block the event loop.
    if (!this.#hasSettled) await this.settled
    if (!this.#target || this.#showing !== 'content') throw new Error('The window shows no page')
    const evaluation = await this.#target.session.send<Evaluation>('Runtime.evaluate', { expression, ...options })
    // An exception in the page becomes a rejection here, with the page's own description as its
    // message.
    if (evaluation.exceptionDetails) throw new Error(describeException(evaluation.exceptionDetails))
    return evaluation.result
  }
}
