import { recording } from '@bridge/namespaces/recording'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { safeSend } from '@main/window/push'
import { createLogger } from '@node/log'
import { Emitter } from '@shared/events'
import { SECOND } from '@shared/time/durations'
import type { ShellPage } from '@shell/api'

const log = createLogger('Main')

/** A busy computer takes seconds to end a recording and to write its backup. */
const ACK_TIMEOUT_MS = 10 * SECOND

const acknowledgements = new Emitter<{ from: [page: ShellPage] }>()

export function acknowledgeTerminate(page: ShellPage): void {
  acknowledgements.emit('from', page)
}

/** Asks a page to end its recording and write its backup. True when that very page said it has; never rejects. */
export function requestRendererTerminateForQuit(page: ShellPage, reason: string): Promise<boolean> {
  const leaveBreadcrumb = (detail: 'ack_timeout' | 'window_destroyed') =>
    addBreadcrumb({
      category: 'recording',
      message: 'quit_terminate_ack_timeout',
      level: 'warning',
      data: { reason, timeoutMs: ACK_TIMEOUT_MS, detail },
    })

  if (page.isDestroyed()) {
    leaveBreadcrumb('window_destroyed')
    return Promise.resolve(false)
  }
  return new Promise((resolve) => {
    const settle = (isAcknowledged: boolean) => {
      clearTimeout(timer)
      stopListening()
      resolve(isAcknowledged)
    }
    const stopListening = acknowledgements.on('from', (sender) => {
      if (sender === page) settle(true)
    })
    const timer = setTimeout(() => {
      leaveBreadcrumb('ack_timeout')
      log.warn(`Quit-Anyway Terminate ack timed out after ${ACK_TIMEOUT_MS} ms; quitting anyway`)
      settle(false)
    }, ACK_TIMEOUT_MS)

    if (!safeSend(page, recording.onTerminateForQuit, reason)) {
      log.warn('send(recording:terminate-for-quit) failed: target gone')
      settle(false)
    }
  })
}
