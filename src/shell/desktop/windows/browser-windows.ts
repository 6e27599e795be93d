/** The browser's windows, which we hide and put on top by their handle. */
import {
  enumWindows,
  getForegroundWindow,
  getWindow,
  getWindowLong,
  getWindowProcess,
  isWindowVisible,
  setForegroundWindow,
  setLayeredAttributes,
  setWindowLong,
  setWindowPos,
  showWindowAsync,
} from './native'

const EXTENDED_STYLE = -20
const STYLE = { tool: 0x80, onTaskbar: 0x40000, layered: 0x80000 }
const [HIDE, SHOW] = [0, 5]
const [ABOVE_ALL, NOT_ABOVE_ALL] = [-1, -2]
/** Without a new place, size or focus, and without waiting for the program. */
const ONLY_ORDER = 0x4013
const OWNER = 4
const BY_OPACITY = 2

/** Of all programs: those that can be seen and belong to no other window. */
export function listWindows(): number[] {
  const windows: number[] = []
  enumWindows((window: number) => {
    if (isWindowVisible(window) && getWindow(window, OWNER) === 0) windows.push(window)
    return 1
  }, 0)
  return windows
}

export function listWindowsOf(processId: number): number[] {
  return listWindows().filter((window) => processIdOf(window) === processId)
}

/** The taskbar notices a new style only when the window is shown again. */
export function showWindow(window: number, isOnTop: boolean, skipsTaskbar: boolean): void {
  const style = Number(getWindowLong(window, EXTENDED_STYLE)) & ~(STYLE.tool | STYLE.onTaskbar)
  setWindowLong(window, EXTENDED_STYLE, style | (skipsTaskbar ? STYLE.tool : STYLE.onTaskbar))
  setOnTop(window, isOnTop)
  showWindowAsync(window, SHOW)
}

export function hideWindow(window: number): void {
  showWindowAsync(window, HIDE)
}

export function setOnTop(window: number, on: boolean): void {
  setWindowPos(window, on ? ABOVE_ALL : NOT_ABOVE_ALL, 0, 0, 0, 0, ONLY_ORDER)
}

/** From 0 to 1. */
export function setOpacity(window: number, opacity: number): void {
  setWindowLong(window, EXTENDED_STYLE, Number(getWindowLong(window, EXTENDED_STYLE)) | STYLE.layered)
  setLayeredAttributes(window, 0, Math.round(opacity * 255), BY_OPACITY)
}

/** Windows allows it right after the person has clicked our tray icon or pressed our shortcut. */
export function activateWindow(window: number): void {
  setForegroundWindow(window)
}

export function isForeground(window: number): boolean {
  return getForegroundWindow() === window
}

function processIdOf(window: number): number {
  const id = Buffer.alloc(4)
  getWindowProcess(window, id)
  return id.readUInt32LE()
}
