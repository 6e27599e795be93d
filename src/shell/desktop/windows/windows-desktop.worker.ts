/**
 * The thread that talks to the desktop of Windows. It sleeps until a message comes, also while a menu is open. Calls of
 * the main thread wait in its port, and a message to its window has it read them.
 */
import { parentPort, receiveMessageOnPort } from 'node:worker_threads'
import * as browserWindows from './browser-windows'
import { messageWindow, onMessage, runMessageLoop } from './message-window'
import { postQuitMessage } from './native'
import { CALLS_WAITING, type Call, type FromThread } from './protocol'
import { protect, unprotect } from './secrets'
import {
  followSystem,
  keepAwake,
  readMemory,
  registerShortcut,
  type SystemEvents,
  unregisterShortcut,
} from './system-events'
import { followTray, openTrayMenu, showNotification, showTrayIcon, type TrayEvents } from './tray-icon'

const operations = {
  ...browserWindows,
  showTrayIcon,
  openTrayMenu,
  showNotification,
  registerShortcut,
  unregisterShortcut,
  keepAwake,
  readMemory,
  protect,
  unprotect,
  quit(hasEnded: Int32Array) {
    showTrayIcon(null)
    postQuitMessage(0)
    Atomics.store(hasEnded, 0, 1)
    Atomics.notify(hasEnded, 0)
  },
}
export type Operations = typeof operations
export type ThreadEvents = TrayEvents & SystemEvents

const send = (message: FromThread) => parentPort?.postMessage(message)
const emit = (event: string, ...args: unknown[]) => send({ event, args })

function answer({ id, name, args }: Call): void {
  try {
    const run = operations[name as keyof Operations] as (...args: unknown[]) => unknown
    send({ id, value: run(...args) })
  } catch (error) {
    send({ id, error })
  }
}

onMessage(CALLS_WAITING, () => {
  if (!parentPort) return
  for (let next = receiveMessageOnPort(parentPort); next; next = receiveMessageOnPort(parentPort)) answer(next.message)
})
followTray(emit)
followSystem(emit)
parentPort?.once('message', runMessageLoop)
send({ window: messageWindow })
