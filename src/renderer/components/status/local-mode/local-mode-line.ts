export interface LocalModeFacts {
  overall: 'ready' | 'setup-needed'
  /** Null while it is not known. */
  hasAccelerator: boolean | null
  modelsDownloading: boolean
  downloadProgressPercent: number | null
}

export type LocalModeLine =
  | { kind: 'ready'; accelerator: 'gpu' | 'cpu' | null }
  | { kind: 'downloading'; percent: number | null }
  | { kind: 'setup' }

export function localModeLine(facts: LocalModeFacts): LocalModeLine {
  if (facts.overall === 'ready') {
    if (facts.hasAccelerator === null) return { kind: 'ready', accelerator: null }
    return { kind: 'ready', accelerator: facts.hasAccelerator ? 'gpu' : 'cpu' }
  }
  if (!facts.modelsDownloading) return { kind: 'setup' }
  const percent = facts.downloadProgressPercent
  if (percent === null || !Number.isFinite(percent)) return { kind: 'downloading', percent: null }
  return { kind: 'downloading', percent: Math.min(Math.max(Math.round(percent), 0), 100) }
}
