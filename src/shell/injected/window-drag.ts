/*
 * Turns presses on marked parts of a page, and on thin handles along its edges, into signals that
 * move, resize or maximize the window. Both kinds of press end in the same tracking routine, which
 * sends one start signal and then a position for each pointer move. Neither does anything until
 * the permissions arrive, since both begin as false.
 */
import { EDGES, type Edge, type PageBehaviour, type Signal } from './protocol'

/** A press that wanders less than this stays a click. */
const DRAG_THRESHOLD = 3

const CONTROLS = `a, button, input, select, textarea, label, summary, [contenteditable], [role=button], [role=link],
  [role=tab], [role=menuitem], [role=combobox], [data-window-drag=false]`

/** The side handles also draw the window's edge, in a grey that shows on light and dark pages. */
const HANDLE_STYLE = `
  div { position: fixed; inset: 0; z-index: 2147483647; pointer-events: auto }
  #n, #s { height: 4px; cursor: ns-resize }
  #e, #w { width: 4px; cursor: ew-resize }
  #ne, #sw { width: 9px; height: 9px; cursor: nesw-resize }
  #nw, #se { width: 9px; height: 9px; cursor: nwse-resize }
  #n, #e, #s, #w { box-sizing: border-box; border: 0 solid rgb(128 128 128 / 0.45) }
  #n { border-top-width: 1px } #e { border-right-width: 1px } #s { border-bottom-width: 1px } #w { border-left-width: 1px }
  [id*=n] { bottom: auto } [id*=s] { top: auto } [id*=e] { left: auto } [id*=w] { right: auto }`

/** What a frame would do: moves the window by whatever is marked `data-window-drag`, and resizes it by its edges. */
export class WindowDrag {
  readonly #signal: Signal
  #handles: HTMLElement | undefined
  #behaviour = { canMove: false, canResize: false }

  constructor(signal: Signal) {
    this.#signal = signal
    addEventListener('mousedown', (event) => this.#pressTitleBar(event), { capture: true })
    addEventListener('DOMContentLoaded', () => this.#placeHandles())
  }

  behave(behaviour: PageBehaviour): void {
    this.#behaviour = behaviour
    if (document.readyState !== 'loading') this.#placeHandles()
  }

  #pressTitleBar(press: MouseEvent): void {
    if (!this.#behaviour.canMove || press.button !== 0 || !(press.target instanceof Element)) return
    // The nearest match decides, so a button inside a marked bar stays a button. An element marked
    // false counts as a control and shields what is in it.
    const nearest = press.target.closest(`[data-window-drag], ${CONTROLS}`)
    if (!nearest || nearest.matches(CONTROLS)) return
    // The second press of a double click toggles; the first was followed like any other and sent
    // nothing if it did not wander.
    if (press.detail === 2) this.#signal({ kind: 'toggle-maximized' })
    else this.#follow(press)
    press.preventDefault()
  }

  #follow(press: MouseEvent, edge?: Edge): void {
    const released = new AbortController()
    let isDragging = false
    const move = ({ screenX: x, screenY: y, buttons }: PointerEvent) => {
      // A move with no button down means that the release went unseen, so the drag ends here
      // instead of sticking to the pointer.
      if (buttons === 0) return released.abort()
      if (!isDragging) {
        // Moving 2 right and 2 down gives about 2.83 and still waits; 3 to one side starts the
        // drag. The start signal carries the original press point, so the distance covered while
        // waiting is not lost.
        if (Math.hypot(x - press.screenX, y - press.screenY) < DRAG_THRESHOLD) return
        isDragging = true
        this.#signal({ kind: 'drag-start', pointer: { x: press.screenX, y: press.screenY }, edge })
      }
      this.#signal({ kind: 'drag', pointer: { x, y } })
    }
    // One abort removes both listeners, so no press leaves any behind.
    const options = { capture: true, signal: released.signal }
    addEventListener('pointermove', move, options)
    addEventListener('pointerup', () => released.abort(), options)
  }

  #placeHandles(): void {
    if (!this.#behaviour.canResize) {
      this.#handles?.remove()
      return
    }
    this.#handles ??= this.#createHandles()
    // The same element is put back after resizing was switched off and on, or after the page
    // dropped it.
    if (!this.#handles.isConnected) document.documentElement.append(this.#handles)
  }

  #createHandles(): HTMLElement {
    const host = document.createElement('window-edges')
    const shadow = host.attachShadow({ mode: 'closed' })
    const style = new CSSStyleSheet()
    style.replaceSync(HANDLE_STYLE)
    shadow.adoptedStyleSheets = [style]
    for (const edge of EDGES) {
      const handle = shadow.appendChild(document.createElement('div'))
      handle.id = edge
      handle.onpointerdown = (press) => {
        // Cancelling the pointer event also suppresses the mouse event after it, so a press on an
        // edge does not reach the title bar listener.
        press.preventDefault()
        press.stopPropagation()
        if (press.button === 0) this.#follow(press, edge)
      }
    }
    return host
  }
}
