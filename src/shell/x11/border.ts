import { Emitter } from '@shared/events'
import type { Rectangle } from '@shared/geometry'
import { SECOND } from '@shared/time/durations'
import type { CaptureBorder, CaptureWindowState } from '../api'
import type { BorderTarget } from '../capture/sources'
import { type Atoms, EVENT_MASK } from './atoms'
import { SHAPE, type ShapeExtension, type X11Connection } from './connection'

/** In pixels. Around a screen it is in the picture, so it is thin. */
const THICKNESS = 3
/** Other windows may have been put above it, and a screen may have changed its size. */
const CHECK_INTERVAL_MS = 2 * SECOND
const ABOVE = 0
const ICONIC_STATE = 3

/** Four windows without a frame, one for each side, that let the mouse through. They go when this process does. */
export class X11Border extends Emitter<{ 'window-state': [state: CaptureWindowState] }> implements CaptureBorder {
  readonly #sides: number[]
  readonly #stops: (() => void)[]
  #windowState: CaptureWindowState = 'visible'
  #isPlacing = false
  #isStale = false
  #isRemoved = false

  constructor(
    private readonly x11: X11Connection,
    private readonly atoms: Atoms,
    private readonly target: BorderTarget,
    rgb: number,
  ) {
    super()
    this.#sides = [0, 1, 2, 3].map(() => {
      const id = x11.newId()
      const look = { backgroundPixel: rgb, overrideRedirect: 1 }
      x11.send('CreateWindow', id, x11.root, 0, 0, 1, 1, 0, 0, 0, 0, look)
      return id
    })
    const timer = setInterval(() => void this.#place(), CHECK_INTERVAL_MS).unref()
    this.#stops = [() => clearInterval(timer)]
    if ('window' in target) this.#follow(target.window)
    void this.#letMouseThrough().then(() => this.#place())
  }

  remove(): void {
    if (this.#isRemoved) return
    this.#isRemoved = true
    for (const stop of this.#stops) stop()
    for (const id of this.#sides) this.x11.send('DestroyWindow', id)
  }

  #follow(window: number): void {
    const eventMask = EVENT_MASK.structureNotify | EVENT_MASK.propertyChange
    this.x11.send('ChangeWindowAttributes', window, { eventMask })
    this.#stops.push(
      this.x11.on('event', ({ name, wid, atom }) => {
        if (wid === window && (name !== 'PropertyNotify' || atom === this.atoms.WM_STATE)) void this.#place()
      }),
    )
  }

  async #letMouseThrough(): Promise<void> {
    const shape = await this.x11.extension<ShapeExtension>('shape')
    for (const id of this.#sides) shape.Rectangles(SHAPE.set, SHAPE.input, id, 0, 0, [])
  }

  /** Of several changes in a row, as a drag gives them, the last is never missed. */
  async #place(): Promise<void> {
    this.#isStale = true
    if (this.#isPlacing) return
    this.#isPlacing = true
    while (this.#isStale && !this.#isRemoved) {
      this.#isStale = false
      const area = 'window' in this.target ? await this.#readWindow(this.target.window) : this.target.getArea()
      if (!this.#isRemoved) this.#draw(area)
    }
    this.#isPlacing = false
  }

  #draw(area: Rectangle | null): void {
    const { x11 } = this
    if (!area) {
      for (const id of this.#sides) x11.send('UnmapWindow', id)
      return
    }
    const { x, y, width, height } = area
    const places = [
      { x, y, width, height: THICKNESS },
      { x, y: y + height - THICKNESS, width, height: THICKNESS },
      { x, y, width: THICKNESS, height },
      { x: x + width - THICKNESS, y, width: THICKNESS, height },
    ]
    for (const [index, id] of this.#sides.entries()) {
      x11.send('ConfigureWindow', id, { ...places[index], stackMode: ABOVE })
      x11.send('MapWindow', id)
    }
  }

  /** Just outside the window and its frame. Null while it is not on the screen. */
  async #readWindow(id: number): Promise<Rectangle | null> {
    const { x11, atoms } = this
    try {
      const [size, corner, [state], [left = 0, right = 0, top = 0, bottom = 0]] = await Promise.all([
        x11.request<Rectangle>('GetGeometry', id),
        x11.request<{ destX: number; destY: number }>('TranslateCoordinates', id, x11.root, 0, 0),
        x11.readNumbers(id, atoms.WM_STATE),
        x11.readNumbers(id, atoms._NET_FRAME_EXTENTS),
      ])
      this.#tell(state === ICONIC_STATE ? 'minimised' : 'visible')
      if (state === ICONIC_STATE) return null
      return {
        x: corner.destX - left - THICKNESS,
        y: corner.destY - top - THICKNESS,
        width: size.width + left + right + 2 * THICKNESS,
        height: size.height + top + bottom + 2 * THICKNESS,
      }
    } catch {
      this.#tell('gone')
      return null
    }
  }

  #tell(state: CaptureWindowState): void {
    if (state === this.#windowState) return
    this.#windowState = state
    this.emit('window-state', state)
  }
}
