import type { X11Connection, X11Event } from '../../x11/connection'
import { findKeycode } from '../../x11/keycode'
import { modifierFlags, parseAccelerator } from './accelerator'

const MODIFIER_MASKS = { shift: 1, control: 4, alt: 8, meta: 64 }
const ALL_MODIFIERS = 1 | 4 | 8 | 64
/** X counts Caps Lock (2) and Num Lock (16) as modifiers, so each of their states needs a grab of its own. */
const LOCK_STATES = [0, 2, 16, 18]
const GRAB_ASYNCHRONOUSLY = 1
const F1_KEYSYM = 0xffbe

interface Grab {
  keycode: number
  modifiers: number
  onPress(): void
  releasedAt?: number
}

/** Keys that reach us whichever program is in front. Only X11 offers that. */
export class GlobalShortcuts {
  #x11: X11Connection | null = null
  #grabs: Grab[] = []
  readonly ready: Promise<void>

  constructor(x11: Promise<X11Connection | null>) {
    this.ready = x11.then((connection) => {
      this.#x11 = connection
      connection?.on('event', (event) => this.#handle(event))
    })
  }

  get isSupported(): boolean {
    return this.#x11 !== null
  }

  async register(accelerator: string, onPress: () => void): Promise<boolean> {
    await this.ready
    const x11 = this.#x11
    if (!x11) return false
    const chord = parseAccelerator(accelerator, 'linux')
    const keycode = await findKeycode(x11, keysymOf(chord.key))
    if (keycode === null) return false

    const grab: Grab = { keycode, modifiers: modifierFlags(chord, MODIFIER_MASKS), onPress }
    const grabWith = (locks: number) =>
      x11.request('GrabKey', x11.root, 0, grab.modifiers | locks, keycode, GRAB_ASYNCHRONOUSLY, GRAB_ASYNCHRONOUSLY)
    try {
      await Promise.all(LOCK_STATES.map(grabWith))
    } catch {
      this.#release(grab)
      return false
    }
    this.#grabs.push(grab)
    return true
  }

  unregisterAll(): void {
    for (const grab of this.#grabs.splice(0)) this.#release(grab)
  }

  #release({ keycode, modifiers }: Grab): void {
    for (const locks of LOCK_STATES) this.#x11?.send('UngrabKey', this.#x11.root, keycode, modifiers | locks)
  }

  /** A held key repeats as a release and a press with the same time. That is still one press. */
  #handle({ name, keycode, buttons = 0, time }: X11Event): void {
    for (const grab of this.#grabs.filter((each) => each.keycode === keycode)) {
      if (name === 'KeyRelease') grab.releasedAt = time
      const isPressed = name === 'KeyPress' && (buttons & ALL_MODIFIERS) === grab.modifiers
      if (isPressed && time !== grab.releasedAt) grab.onPress()
    }
  }
}

/** Knows letters, digits and the function keys. */
function keysymOf(key: string): number {
  return /^F\d+$/.test(key) ? F1_KEYSYM + Number(key.slice(1)) - 1 : key.toLowerCase().charCodeAt(0)
}
