/*
 * Keeps the browser's latest account of the displays and converts points to pixels with it. A
 * refresh replaces the list and the scales together and then tells listeners if the list differs.
 * Areas are converted with the scale of the display they lie on, single points and sizes with that
 * of the primary display.
 */
import type { DevToolsSession } from '@node/browser/devtools'
import { Emitter } from '@shared/events'
import type { Point, Rectangle, Size } from '@shared/geometry'
import type { Display } from '../api'
import { type DisplayList, MADE_UP_DISPLAY } from './choose'
import { areaInPixels, type ScaledDisplay } from './pixels'

interface ScreenInfo extends Size {
  id: string
  left: number
  top: number
  availLeft: number
  availTop: number
  availWidth: number
  availHeight: number
  devicePixelRatio: number
  isPrimary: boolean
}

/** The displays as the browser last saw them, and so in the units in which it places windows. */
export class Screens extends Emitter<{ changed: [] }> {
  list: DisplayList = [MADE_UP_DISPLAY]
  #pixelsPerPoint = 1
  /**
   * Empty until a refresh succeeds, and until then areas are returned unconverted.
   */
  #scaled: ScaledDisplay[] = []

  /** A browser that is too old to tell leaves the made-up display. */
  async refresh(browser: DevToolsSession): Promise<void> {
    // A failed call leaves everything as it was, including a list from an earlier refresh.
    const reply = await browser.send<{ screenInfos: ScreenInfo[] }>('Emulation.getScreenInfos').catch(() => null)
    // The primary display must come first, both for the list and for placing the others around it.
    // The sort is stable, so the rest keep their order.
    const [primary, ...others] = reply?.screenInfos.toSorted((a, b) => Number(b.isPrimary) - Number(a.isPrimary)) ?? []
    if (!primary) return
    const before = JSON.stringify(this.list)
    this.list = [toDisplay(primary), ...others.map(toDisplay)]
    this.#pixelsPerPoint = primary.devicePixelRatio
    this.#scaled = [primary, ...others].map((screen) => ({
      bounds: toDisplay(screen).bounds,
      pixelsPerPoint: screen.devicePixelRatio,
    }))
    // Sent last, so that listeners already find the new list and scales. The texts are compared
    // because each refresh makes new objects.
    if (JSON.stringify(this.list) !== before) this.emit('changed')
  }

  areaInPixels(area: Rectangle): Rectangle {
    return areaInPixels(area, this.#scaled)
  }

  /** X11 has one scale for all displays. */
  toPixels<Measures extends Point | Size>(points: Measures): Measures {
    // Works on whatever keys there are, x and y or width and height. At a scale of 1.5, { x: 101,
    // y: 10 } becomes { x: 152, y: 15 }.
    const pixels = Object.entries(points).map(([name, value]) => [name, Math.round(value * this.#pixelsPerPoint)])
    return Object.fromEntries(pixels)
  }
}

function toDisplay(screen: ScreenInfo): Display {
  return {
    id: screen.id,
    bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
    workArea: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
  }
}
