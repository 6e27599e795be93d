import { expect, test } from 'vitest'
import type { Atoms } from './atoms'
import type { X11Connection } from './connection'
import { X11Window } from './window'

const [ROOT, HIDDEN_PARENT, WINDOW, WM_STATE, _NET_WM_STATE, _NET_WM_STATE_HIDDEN] = [1, 2, 3, 4, 5, 6]

test.each([false, true])(
  'a shown window is mapped on the screen (already managed when caught: %s)',
  async (isManaged) => {
    const window = { parent: ROOT, isMapped: isManaged }
    const x11 = {
      root: ROOT,
      on: () => () => {},
      writeNumbers() {},
      readNumbers: async (_id: number, atom: number) => (atom === WM_STATE && window.isMapped ? [1] : []),
      send(request: string, _id: number, parent: number) {
        if (request === 'ReparentWindow') window.parent = parent
        if (request === 'MapWindow' || request === 'UnmapWindow') window.isMapped = request === 'MapWindow'
      },
    }
    await new X11Window(x11 as unknown as X11Connection, { WM_STATE } as Atoms, WINDOW, HIDDEN_PARENT).show({
      position: { x: 0, y: 0 },
      isFrameless: false,
      isOnTop: false,
      skipsTaskbar: false,
      isMaximized: false,
      isFullScreen: false,
      parent: null,
    })
    expect(window).toEqual({ parent: ROOT, isMapped: true })
  },
)

test('a window that is brought back just as a screen is being picked does not stay marked as minimised', async () => {
  const properties = new Map<number, number[]>()
  const x11 = {
    on: () => () => {},
    send() {},
    readNumbers: async (_id: number, atom: number) => properties.get(atom) ?? [],
    writeNumbers: (_id: number, atom: number, _type: number, numbers: number[]) => properties.set(atom, numbers),
  }
  const atoms = { WM_STATE, _NET_WM_STATE, _NET_WM_STATE_HIDDEN } as Atoms
  const window = new X11Window(x11 as unknown as X11Connection, atoms, WINDOW, HIDDEN_PARENT)
  const [normal, minimized] = [1, 3]
  properties.set(WM_STATE, [minimized]).set(_NET_WM_STATE, [_NET_WM_STATE_HIDDEN])
  const picking = window.tellMinimized(false)
  properties.set(WM_STATE, [normal]).set(_NET_WM_STATE, [])
  await picking
  await window.tellMinimized(true)
  expect(properties.get(_NET_WM_STATE)).not.toContain(_NET_WM_STATE_HIDDEN)
})
