/** Whether the main window has switched the overlays on, and the words it gave the tray with them. */
import { flowOverlays } from '@bridge/namespaces/flow-overlays'
import { serve } from '@main/serve'
import { getMainWindow } from '@main/window/main-window'
import { Emitter, type Unsubscribe } from '@shared/events'
import { isNonEmptyText, isRecord } from '@shared/json'

const events = new Emitter<{ changed: [] }>()
let trayLabels: Record<string, unknown> | null = null

export function serveFlowOverlays(): void {
  serve(flowOverlays, {
    configure(caller, config) {
      if (caller !== getMainWindow()?.page) return
      trayLabels = readTrayLabels(config)
      events.emit('changed')
    },
  })
}

export function isFlowOverlaysEnabled(): boolean {
  return trayLabels !== null
}

export function getOverlayTrayLabel(name: string): string | null {
  const label = trayLabels?.[name]
  return isNonEmptyText(label) ? label : null
}

export function onOverlayConfigChanged(listener: () => void): Unsubscribe {
  return events.on('changed', listener)
}

function readTrayLabels(config: unknown): Record<string, unknown> | null {
  if (!isRecord(config) || config.enabled !== true || !isRecord(config.labels)) return null
  return isRecord(config.labels.tray) ? config.labels.tray : null
}
