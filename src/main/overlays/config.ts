import { flowOverlays } from '@bridge/namespaces/flow-overlays'
import * as schemas from '@bridge/schemas/flow-overlays'
import { serve } from '@main/serve'
import { getMainWindow } from '@main/window/main-window'
import { Emitter, type Unsubscribe } from '@shared/events'

const events = new Emitter<{ changed: [] }>()
let trayLabels: Record<string, string> | null = null

export function startOverlays(): void {
  serve(flowOverlays, {
    configure: {
      args: [schemas.config.catch({ enabled: false })],
      run: (caller, { enabled, labels }) => {
        if (caller !== getMainWindow()?.page) return
        trayLabels = enabled && labels ? labels.tray : null
        events.emit('changed')
      },
    },
  })
}

export function isFlowOverlaysEnabled(): boolean {
  return trayLabels !== null
}

export function getOverlayTrayLabel(name: string): string | null {
  return trayLabels?.[name] || null
}

export function onOverlayConfigChanged(listener: () => void): Unsubscribe {
  return events.on('changed', listener)
}
