/** Runs in every document of every window, before the page's own code. It leaves nothing in the global scope. */
import type { KeyChord } from '@shared/key-chords'
import type { PageTransport } from '@shared/page-transport'
import { Finder } from './find/finder'
import { reportInput, silenceBrowser } from './input'
import { guardLinks } from './links'
import { PAGE_ORIGIN, type PageCommand, type PageSetup, SIGNAL_BINDING, type Signal } from './protocol'
import { guardScreenCapture, refuseScreenCapture, ScreenCaptureRequests } from './screen-capture'
import { SocketTransport } from './transport'
import { WindowDrag } from './window-drag'

/** The main process wraps the script in a function with these two parameters. */
declare const setup: PageSetup
declare const installBridge: (transport: PageTransport) => void

function start(): void {
  const binding: ((json: string) => void) | undefined = Reflect.get(window, SIGNAL_BINDING)
  // While the script is being replaced by a newer one, a document may get both.
  if (!binding) return
  Reflect.deleteProperty(window, SIGNAL_BINDING)

  silenceBrowser(setup.isMac)
  if (window !== top || (setup.isOwn && origin !== PAGE_ORIGIN)) guardScreenCapture(refuseScreenCapture)
  else serveTopFrame((signal) => binding(JSON.stringify(signal)))
}

function serveTopFrame(signal: Signal): void {
  const transport = setup.bridge && new SocketTransport(setup.bridge.token, setup.bridge.launchValues)
  const drag = new WindowDrag(signal)
  const finder = new Finder()
  const captureRequests = new ScreenCaptureRequests(signal)
  let chords: KeyChord[] = []

  function obey(command: PageCommand): unknown {
    switch (command.kind) {
      case 'behave':
        chords = command.chords
        return drag.behave(command)
      case 'find':
        return finder.find(command)
      case 'stop-find':
        return finder.stop()
      case 'take-file':
        return transport?.takeFile(command.name)
      case 'await-file':
        return transport?.awaitFile(command.name)
      case 'answer-screen-capture':
        return captureRequests.answer(command)
    }
  }

  addEventListener(setup.commandEvent, (event) => {
    const { detail } = event as CustomEvent<{ command: PageCommand; answer?: unknown }>
    detail.answer = obey(detail.command)
  })
  reportInput(signal, () => chords)
  guardLinks(signal, setup.isOwn)
  guardScreenCapture((capture, hasSound) => captureRequests.add(capture, hasSound))
  reportWindowFacts(signal)
  askBeforeClosing()
  if (transport) installBridge(transport)
}

/** Makes the browser ask before it closes the window; the main process answers in the person's place. */
function askBeforeClosing(): void {
  let isNavigating = false
  navigation.addEventListener('navigate', ({ destination }) => {
    isNavigating = !destination.sameDocument
    setTimeout(() => {
      isNavigating = false
    })
  })
  addEventListener('beforeunload', (event) => {
    if (!isNavigating) event.preventDefault()
  })
}

function reportWindowFacts(signal: Signal): void {
  // The browser drops the keys that come before a document's first paint, although the document has the focus.
  let hasPainted = false
  const reportFocus = () => signal({ kind: 'focus', hasFocus: hasPainted && document.hasFocus() })
  new PerformanceObserver(() => {
    hasPainted = true
    reportFocus()
  }).observe({ type: 'paint', buffered: true })
  for (const name of ['focus', 'blur']) addEventListener(name, reportFocus)
  const reportPointer = (isOver: boolean) => () => signal({ kind: 'pointer-over', isOver })
  document.addEventListener('mouseenter', reportPointer(true))
  document.addEventListener('mouseleave', reportPointer(false))
  addEventListener('fullscreenchange', () => signal({ kind: 'html-full-screen', isOn: !!document.fullscreenElement }))
}

start()
