import type { ListedWindow } from '../capture/sources'
import type { Atoms } from './atoms'
import type { X11Connection } from './connection'

/** The titled windows of all programs, the topmost first, without panels, the desktop and what is minimised. */
export async function listWindows(x11: X11Connection, atoms: Atoms): Promise<ListedWindow[]> {
  const unwanted = [atoms._NET_WM_WINDOW_TYPE_DESKTOP, atoms._NET_WM_WINDOW_TYPE_DOCK, atoms._NET_WM_STATE_HIDDEN]

  async function describe(id: number): Promise<ListedWindow[]> {
    const [types, states, name, oldName] = await Promise.all([
      x11.readNumbers(id, atoms._NET_WM_WINDOW_TYPE),
      x11.readNumbers(id, atoms._NET_WM_STATE),
      x11.readProperty(id, atoms._NET_WM_NAME),
      x11.readProperty(id, atoms.WM_NAME),
    ])
    const title = name.toString('utf8') || oldName.toString('latin1')
    return title && ![...types, ...states].some((atom) => unwanted.includes(atom)) ? [{ id, title }] : []
  }

  const bottomFirst = await x11.readNumbers(x11.root, atoms._NET_CLIENT_LIST_STACKING)
  return (await Promise.all(bottomFirst.toReversed().map(describe))).flat()
}
