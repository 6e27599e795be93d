/*
 * Passes the answer of localModeHero through unchanged, except for 'ready', which is widened with
 * the processor the work would run on.
 */
import { type LocalModeHero, localModeHero, type ReadinessSummary } from '@renderer/lib/local-mode/readiness'

export interface LocalModeFacts extends ReadinessSummary {
  /** Null while it is not known. */
  hasAccelerator: boolean | null
}

type LocalModeLine = { kind: 'ready'; accelerator: 'gpu' | 'cpu' | null } | Exclude<LocalModeHero, { kind: 'ready' }>

export function localModeLine(facts: LocalModeFacts): LocalModeLine {
  const hero = localModeHero(facts)
  if (hero.kind !== 'ready') return hero
  // Not knowing has to stay apart from having none: null is falsy and would read as 'cpu' below.
  if (facts.hasAccelerator === null) return { kind: 'ready', accelerator: null }
  return { kind: 'ready', accelerator: facts.hasAccelerator ? 'gpu' : 'cpu' }
}
