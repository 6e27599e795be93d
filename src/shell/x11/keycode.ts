import type { X11Connection } from './connection'

/** The key that writes this symbol. Null when the keyboard has none. */
export async function findKeycode(x11: X11Connection, keysym: number): Promise<number | null> {
  const count = x11.maxKeycode - x11.minKeycode + 1
  const keysymsByKey = await x11.request<number[][]>('GetKeyboardMapping', x11.minKeycode, count)
  const index = keysymsByKey.findIndex((keysyms) => keysyms.includes(keysym))
  return index < 0 ? null : x11.minKeycode + index
}
