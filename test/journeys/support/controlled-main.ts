/** The real main process, which also lets a test play the features that are still to come. */
import { runApplication } from '@main/app/run-application'
import { createNotesPanelWindow } from '@main/overlays/notes-panel'
import { getShell } from '@main/shell'
import { BridgeServer } from '@shell/server/bridge-server'
import type { Order, Report } from './control-messages'
import { type Load, startLoadMeter } from './load-meter'

/**
 * `process.send` exists only in a process started with an IPC channel. Without one, reports are
 * dropped.
 */
const report = (message: Report) => process.send?.(message)
const servedChannels = new Set<string>()
const standIns = new Set<string>()
/**
 * Calls that the test has yet to answer, by `callId`.
 */
const openCalls = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
let lastCallId = 0
let stopLoadMeter: (() => Load) | undefined

function askTest(channel: string, args: unknown[]): Promise<unknown> {
  return new Promise((resolve, reject) => {
    openCalls.set(++lastCallId, { resolve, reject })
    report({ type: 'call', callId: lastCallId, channel, args })
  })
}

// A stand-in also takes the place of a handler that the application has itself.
const { handle } = BridgeServer.prototype
BridgeServer.prototype.handle = function (channel, handler) {
  servedChannels.add(channel)
  return handle.call(this, channel, (caller, ...args) =>
    standIns.has(channel) ? askTest(channel, args) : handler(caller, ...args),
  )
}

function obey(order: Order): void {
  const { app, windows, pages } = getShell()
  switch (order.type) {
    case 'push':
      for (const { page } of windows.all()) if (page.hasBridge) page.push(order.channel, order.payload)
      break
    case 'stand-in':
      standIns.add(order.channel)
      if (!servedChannels.has(order.channel)) pages.handle(order.channel, () => {})
      break
    case 'answer':
      // An answer with an unknown `callId` does nothing.
      if (order.error === undefined) openCalls.get(order.callId)?.resolve(order.value)
      else openCalls.get(order.callId)?.reject(new Error(order.error))
      openCalls.delete(order.callId)
      break
    case 'play-windows':
      Object.assign(app, { platform: 'win32' })
      break
    case 'start-load-meter':
      stopLoadMeter = startLoadMeter()
      break
    case 'stop-load-meter':
      if (stopLoadMeter) report({ type: 'load', load: stopLoadMeter() })
      break
    case 'collect-garbage':
      // `gc` is there only if the process was started with `--expose-gc`.
      globalThis.gc?.()
      break
    case 'open-notes-panel':
      createNotesPanelWindow()
      break
    case 'open-window':
      windows.create({
        content: { file: 'pages/index.html', hash: order.hash },
        bridge: true,
        bounds: { width: 1100, height: 760 },
      })
      break
  }
  // Follows every order that did not throw, and comes after the `load` report.
  report({ type: 'done' })
}

// Orders are heard only once the application runs, and `started` tells the test that it may send
// them.
await runApplication()
process.on('message', obey)
report({ type: 'started' })
