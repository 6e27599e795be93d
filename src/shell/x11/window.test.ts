import { expect, test } from 'vitest'
import type { Atoms } from './atoms'
import type { X11Connection } from './connection'
import { X11Window } from './window'

const [ROOT, HIDDEN_PARENT, WINDOW, WM_STATE] = [1, 2, 3, 4]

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
