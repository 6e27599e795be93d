/** The labels and colours for what the main process draws itself. Until the main window's page has sent them, there are none. */

import { flowOverlays, type MeetingBarResolution, type OverlayConfig } from '@bridge/namespaces/flow-overlays'
import { getMainWindow } from '@main/window/main-window'
import { safeSend } from '@main/window/push'
import { Emitter, type Unsubscribe } from '@shared/events'
import { SECOND } from '@shared/time/durations'

/** The bar must not keep the person waiting for the cloud's calendar. */
const MEETING_BAR_RESOLVE_TIMEOUT_MS = 4 * SECOND

type EnabledConfig = Extract<OverlayConfig, { enabled: true }>

const events = new Emitter<{ changed: [] }>()
const questions = new Map<number, (answer: MeetingBarResolution | null) => void>()
let config: EnabledConfig | null = null
let lastQuestion = 0

export function setOverlayConfig(next: OverlayConfig): void {
  config = next.enabled ? next : null
  events.emit('changed')
}

export function isFlowOverlaysEnabled(): boolean {
  return config !== null
}

export function getOverlayConfig(): EnabledConfig | null {
  return config
}

export function getOverlayTrayLabel(name: keyof EnabledConfig['labels']['tray']): string | null {
  return config?.labels.tray[name] ?? null
}

export function onOverlayConfigChanged(listener: () => void): Unsubscribe {
  return events.on('changed', listener)
}

/** Asks the main window's page what is known about a call on that platform. Null when it does not say so in time. */
export async function resolveMeetingBar(platform: string): Promise<MeetingBarResolution | null> {
  const requestId = ++lastQuestion
  if (!config || !safeSend(getMainWindow(), flowOverlays.onResolveMeetingBar, { requestId, platform })) return null
  return new Promise((resolve) => {
    const answer = (resolution: MeetingBarResolution | null) => {
      clearTimeout(timer)
      questions.delete(requestId)
      resolve(resolution)
    }
    const timer = setTimeout(answer, MEETING_BAR_RESOLVE_TIMEOUT_MS, null)
    questions.set(requestId, answer)
  })
}

export function answerMeetingBar(requestId: number, resolution: MeetingBarResolution | null): void {
  questions.get(requestId)?.(resolution)
}
