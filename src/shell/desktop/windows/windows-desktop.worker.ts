/**
 * The thread that talks to the desktop of Windows. It sleeps until a message comes, also while a menu is open. Calls of
 * the main thread wait in its port, and a message to its window has it read them.
 */
import { parentPort, receiveMessageOnPort } from 'node:worker_threads'
import { SECOND } from '@shared/time/durations'
import * as browserWindows from './browser-windows'
import { messageWindow, onMessage, runMessageLoop } from './message-window'
import { endMenu, messageBox, postQuitMessage } from './native'
import { listMicrophoneUsers, listTitles } from './other-programs'
import { CALLS_WAITING, type Call, type FromThread } from './protocol'
import { protect, unprotect } from './secrets'
import { writeStartMenuEntry } from './start-menu'
import {
  followSystem,
  keepAwake,
  readMemory,
  registerShortcut,
  type SystemEvents,
  unregisterShortcut,
} from './system-events'
import { followTray, openTrayMenu, showNotification, showTrayIcon, type TrayEvents } from './tray-icon'

/** Handling the end of the session must not take longer, or Windows asks the person what to do about us. */
const TIME_TO_END_MS = 4 * SECOND
const CALL_INTERVAL_MS = 20
/** With the sign of an error, in front of all other windows. */
const ERROR_BOX = 0x50010

let isQuitting = false

const operations = {
  ...browserWindows,
  showTrayIcon,
  openTrayMenu,
  showNotification,
  /** Returns once the person has closed it. Messages are handled while it is open. */
  showErrorBox: (title: string, body: string) => messageBox(0, body, title, ERROR_BOX),
  registerShortcut,
  unregisterShortcut,
  keepAwake,
  readMemory,
  listTitles,
  listMicrophoneUsers,
  writeStartMenuEntry,
  protect,
  unprotect,
  quit(hasEnded: Int32Array) {
    isQuitting = true
    showTrayIcon(null)
    // An open menu would keep the thread.
    endMenu()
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

function answerCalls(): void {
  if (!parentPort) return
  for (let next = receiveMessageOnPort(parentPort); next; next = receiveMessageOnPort(parentPort)) answer(next.message)
}

/** Windows may end this process as soon as this returns. The main thread saves meanwhile, and may need us for it. */
function answerUntilQuit(): void {
  const sleep = new Int32Array(new SharedArrayBuffer(4))
  const endsAt = performance.now() + TIME_TO_END_MS
  while (!isQuitting && performance.now() < endsAt) {
    answerCalls()
    Atomics.wait(sleep, 0, 0, CALL_INTERVAL_MS)
  }
}

onMessage(CALLS_WAITING, answerCalls)
followTray(emit)
followSystem(emit, answerUntilQuit)
parentPort?.once('message', runMessageLoop)
send({ window: messageWindow })
