/** What the page sends so that the main process can draw the meeting bar and the tray in its language and colours. */

export const BAR_KEYS = [
  'titleWithEvent',
  'titlePlatformOnly',
  'fromCalendar',
  'fromCalendarFilesInto',
  'notOnCalendar',
  'record',
  'dismiss',
] as const

export const TRAY_KEYS = [
  'show',
  'stopWithTime',
  'stop',
  'record',
  'upNext',
  'noUpcoming',
  'quickNote',
  'settings',
  'checkUpdates',
  'about',
  'quit',
] as const

/** For the menu bar of macOS. */
export const OPTIONAL_TRAY_KEYS = ['back', 'forward', 'resetWindowSize'] as const

/** Named like the look's own colours, here those of Graphite. */
export const DEFAULT_OVERLAY_PALETTE = {
  pop: '#1e1e23',
  line2: '#3a3a42',
  hover: 'rgb(255 255 255 / 0.055)',
  tx: '#ececf1',
  tx2: '#b1b1bb',
  acc: '#fa8c16',
  onacc: '#0b0b0d',
}

export type OverlayPalette = typeof DEFAULT_OVERLAY_PALETTE

export const PALETTE_KEYS = Object.keys(DEFAULT_OVERLAY_PALETTE) as (keyof OverlayPalette)[]
