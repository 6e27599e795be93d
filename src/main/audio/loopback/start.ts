/*
 * Answers the pages' requests for a loopback device and keeps the open leases in one map, which
 * acquiring, releasing and stopping share. A lease can end because its page gives it back, the
 * page's document is lost, the device cannot be added or the service stops, and each of these goes
 * through `release`. Devices left by an earlier run are cleared once, by start-up or by the first
 * request for the state, whichever comes first.
 */
import { randomUUID } from 'node:crypto'
import { type SystemAudioLoopbackState, systemLoopback } from '@bridge/namespaces/audio'
import { runInBackground } from '@main/background'
import type { Service } from '@main/lifecycle'
import { valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import { watchDocument } from '@main/window/document-loss'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import type { Platform } from '@shared/launch-values'
import type { ShellPage } from '@shell/api'
import * as z from 'zod'
import { LoopbackDevice, removeAbandonedDevices } from './device'
import { SoundServer } from './sound-server'

const log = createLogger('SystemAudio')

const NO_NAMES = { input: null, output: null }

interface Lease {
  page: ShellPage
  device: LoopbackDevice
  stopWatching: Unsubscribe
}

/** Lends pages the computer's sound on Linux. Each capture has a device of its own, which goes when the capture ends. */
export function startLoopback(): Service {
  const server = new SoundServer()
  const { platform } = getShell().app
  const leases = new Map<string, Lease>()
  let state: Promise<SystemAudioLoopbackState> | undefined
  // The promise is kept rather than its result, so a request during start-up waits for the same
  // clean-up. A failure is kept too: it resolves to a state with `ok: false` and is not tried
  // again.
  const getSystemAudioLoopbackState = () => (state ??= initSystemAudioLoopback(platform, server))

  async function acquire(page: ShellPage) {
    const leaseId = randomUUID()
    let isPageGone = false
    const stopWatching = watchDocument(page, () => {
      isPageGone = true
      runInBackground('[SystemAudio] removing the device of a lost page', () => release(leaseId))
    })
    try {
      const { sink } = await server.readDefaults()
      // A page lost during the wait above had no lease yet, so its `release` found nothing to
      // remove. Without this check a device would be added for nobody.
      if (isPageGone) throw new Error('The page is gone')
      const device = new LoopbackDevice(server, sink)
      // Entered before the device is there, so that a page lost during the wait below, or a stop
      // of the service, removes it as well.
      leases.set(leaseId, { page, device, stopWatching })
      await device.added
      return { leaseId, label: device.label }
    } catch (error) {
      // Needed besides `release`, which knows no lease if the failure came before one was entered.
      stopWatching()
      runInBackground('[SystemAudio] removing a failed device', () => release(leaseId))
      throw error
    }
  }

  async function release(leaseId: string): Promise<void> {
    const lease = leases.get(leaseId)
    // Deleted before the wait, so a second release of the same lease finds nothing.
    leases.delete(leaseId)
    lease?.stopWatching()
    await lease?.device.remove()
  }

  serve(systemLoopback, {
    getLoopbackInitState: getSystemAudioLoopbackState,
    getDefaultDeviceNames: () =>
      platform === 'linux' ? server.readDefaultDeviceNames().catch(() => NO_NAMES) : NO_NAMES,
    acquireLoopbackDevice: acquire,
    releaseLoopbackDevice: {
      args: [z.string()],
      // A page can end only its own lease; for another page's id, or an unknown one, nothing
      // happens.
      run: (page, leaseId) => (leases.get(leaseId)?.page === page ? release(leaseId) : undefined),
    },
    reconnectSoundServer: valueOr(false, async () => {
      if (platform !== 'linux' || !(await server.readDefaults()).sink) return false
      log.warn('The browser has lost the sound server, and is connected to it anew')
      return getShell().app.reconnectSound()
    }),
  })
  return {
    afterStartUp: async () => void (await getSystemAudioLoopbackState()),
    stop: async () => void (await Promise.all([...leases.keys()].map(release))),
  }
}

/** Elsewhere than on Linux the browser has a loopback of its own, and there is nothing to set up. */
async function initSystemAudioLoopback(platform: Platform, server: SoundServer): Promise<SystemAudioLoopbackState> {
  const state = { attempted: true, ok: true, error: '', platform, systemAudioAtRisk: false, at: Date.now() }
  try {
    if (platform === 'linux') await removeAbandonedDevices(server)
    return state
  } catch (error) {
    log.warn('The computer’s sound cannot be recorded:', errorMessage(error))
    return { ...state, ok: false, error: errorMessage(error), systemAudioAtRisk: true }
  }
}
