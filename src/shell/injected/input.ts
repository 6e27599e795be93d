import { isSameChord, type KeyChord, shortcutKey } from '@shared/key-chords'
import { afterThePage, cancel } from './after-the-page'
import { isBrowserKey } from './browser-keys'
import type { Signal } from './protocol'

/** A pinch reports many small turns of the wheel. */
const WHEEL_PER_ZOOM_STEP = 50

const HISTORY_COMMANDS: Partial<Record<string, 'browser-backward' | 'browser-forward'>> = {
  BrowserBack: 'browser-backward',
  BrowserForward: 'browser-forward',
  MouseButton3: 'browser-backward',
  MouseButton4: 'browser-forward',
}

/** Keeps the browser's own keys, menu and file opening away. */
export function silenceBrowser(isMac: boolean): void {
  afterThePage('keydown', (event) => isBrowserKey(event, isMac), cancel)
  afterThePage('contextmenu', () => true, cancel)
  afterThePage('drop', wouldOpenDropped, cancel)
  afterThePage('dragover', wouldOpenDropped, (event) => {
    event.preventDefault()
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
  })
}

/** Hands the main process what it asked for, before the page sees it. */
export function reportInput(signal: Signal, getChords: () => KeyChord[]): void {
  const reportHistory = (event: Event, source: string) => {
    const command = HISTORY_COMMANDS[source]
    if (!command) return
    event.preventDefault()
    signal({ kind: 'app-command', command })
  }
  const reportKeys = (event: KeyboardEvent) => {
    // A field that the browser fills in gets a key event without a key.
    if (!event.key) return
    reportHistory(event, event.key)
    const { code, ctrlKey: control, metaKey: meta, altKey: alt, shiftKey: shift } = event
    const chord = { key: shortcutKey(event), code, control, meta, alt, shift }
    if (!getChords().some((each) => isSameChord(each, chord))) return
    event.preventDefault()
    event.stopImmediatePropagation()
    signal({ kind: 'keys', chord })
  }
  addEventListener('keydown', reportKeys, { capture: true })
  addEventListener('mouseup', (event) => reportHistory(event, `MouseButton${event.button}`), { capture: true })
  reportWheelZoom(signal)
}

/** A wheel listener that may cancel makes all scrolling wait for the page, so it is there only while it can matter. */
function reportWheelZoom(signal: Signal): void {
  let turned = 0
  const zoom = (event: WheelEvent) => {
    if (!event.ctrlKey || event.defaultPrevented) return
    event.preventDefault()
    turned += event.deltaY
    if (Math.abs(turned) < WHEEL_PER_ZOOM_STEP) return
    signal({ kind: 'zoom', direction: turned < 0 ? 'in' : 'out' })
    turned = 0
  }
  const followControl = ({ ctrlKey }: KeyboardEvent | PointerEvent) => {
    if (ctrlKey || !document.hasFocus()) addEventListener('wheel', zoom, { passive: false })
    else removeEventListener('wheel', zoom)
  }
  for (const name of ['keydown', 'keyup', 'pointermove'] as const) addEventListener(name, followControl, true)
}

function wouldOpenDropped(event: DragEvent): boolean {
  const [target] = event.composedPath()
  if (target instanceof HTMLInputElement && target.type === 'file') return false
  const isTextField = target instanceof Element && target.matches(':read-write')
  return !isTextField || (event.dataTransfer?.types.includes('Files') ?? false)
}
