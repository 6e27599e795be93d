/** `offline` is this computer. */
export type RoutingChoice = 'cloud' | 'offline'

type OfflineLockReason = 'no_models_installed'

type OfflineGate = { ok: true } | { ok: false; reason: OfflineLockReason }

export interface RoutingInputs {
  /** Null while it is not known. */
  value: RoutingChoice | null
  gate: OfflineGate
  setupState: 'ready' | 'setup-needed'
  onSetupClick?(): void
  modelsDownloading?: boolean
  downloadProgressPercent?: number | null
}

interface Download {
  percent: number | null
}

export type OfflineVisualState =
  | ({ kind: 'downloading' } & Download)
  | { kind: 'setup-needed' }
  | { kind: 'locked-other'; reason: OfflineLockReason }
  | { kind: 'ready' | 'selectable'; backgroundDownload?: Download }

/** The keys of the texts that say why this computer cannot be chosen. */
export const OFFLINE_LOCK_COPY = { no_models_installed: 'routingLockNoModels' } as const

/** How the option "This computer" shows. Once it is usable, a further download does not take it away. */
export function resolveVisualState(inputs: RoutingInputs): OfflineVisualState {
  const { value, gate, setupState, onSetupClick, modelsDownloading, downloadProgressPercent: percent = null } = inputs
  if (modelsDownloading && setupState !== 'ready') return { kind: 'downloading', percent }
  if (setupState === 'setup-needed' && onSetupClick) return { kind: 'setup-needed' }
  if (!gate.ok) return { kind: 'locked-other', reason: gate.reason }
  const kind = value === 'offline' ? 'ready' : 'selectable'
  return modelsDownloading ? { kind, backgroundDownload: { percent } } : { kind }
}
