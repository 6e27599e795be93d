import type { X11Connection } from './connection'

const NAMES = [
  'ATOM',
  'CARDINAL',
  'STRING',
  'WINDOW',
  'WM_CLASS',
  'WM_NAME',
  'WM_NORMAL_HINTS',
  'WM_SIZE_HINTS',
  'WM_STATE',
  'WM_TRANSIENT_FOR',
  '_MOTIF_WM_HINTS',
  '_NET_ACTIVE_WINDOW',
  '_NET_CLIENT_LIST_STACKING',
  '_NET_FRAME_EXTENTS',
  '_NET_SUPPORTING_WM_CHECK',
  '_NET_WM_NAME',
  '_NET_WM_STATE',
  '_NET_WM_STATE_ABOVE',
  '_NET_WM_STATE_FULLSCREEN',
  '_NET_WM_STATE_HIDDEN',
  '_NET_WM_STATE_MAXIMIZED_HORZ',
  '_NET_WM_STATE_MAXIMIZED_VERT',
  '_NET_WM_STATE_SKIP_TASKBAR',
  '_NET_WM_WINDOW_OPACITY',
  '_NET_WM_WINDOW_TYPE',
  '_NET_WM_WINDOW_TYPE_DESKTOP',
  '_NET_WM_WINDOW_TYPE_DOCK',
] as const

export type Atoms = Record<(typeof NAMES)[number], number>

export const EVENT_MASK = {
  /** Presses and releases. */
  key: 0x3,
  structureNotify: 0x2_0000,
  substructureNotify: 0x8_0000,
  substructureRedirect: 0x10_0000,
  propertyChange: 0x40_0000,
}

export async function readAtoms(x11: X11Connection): Promise<Atoms> {
  return Object.fromEntries(await Promise.all(NAMES.map(async (name) => [name, await x11.atom(name)])))
}
