/** A recording's id is derived from its content, so that transcribing the same file again gives no second recording. */

import { createHash, randomUUID } from 'node:crypto'
import { asStagingId, type StagingId } from '@shared/ids'
import type { Seconds } from '@shared/time/durations'

const CONTENT_STAGING_ID_PREFIX = 'oc1-'

export interface ContentFacts {
  userId: string | null
  surface?: string | null
  sttModelId?: string | null
  language?: string | null
  /** The language that was asked for, also when the translation fails later. */
  translatedTo?: string | null
  durationSeconds: Seconds
  sourceBytes: number | null
}

interface StagingIdentity {
  clientStagingId: StagingId
  contentKey: string | null
  contentDerived: boolean
  degradedReason: 'no-user' | 'no-duration' | 'no-source-bytes' | null
}

/** Without enough facts for a key, the id is a random one. */
export function resolveStagingIdentity(facts: ContentFacts): StagingIdentity {
  const identity = deriveContentIdentity({ ...facts, language: facts.language || 'en' })
  if (identity) return { ...identity, contentDerived: true, degradedReason: null }
  return {
    clientStagingId: asStagingId(randomUUID()),
    contentKey: null,
    contentDerived: false,
    degradedReason: classifyDegradation(facts),
  }
}

function deriveContentIdentity(facts: ContentFacts): { contentKey: string; clientStagingId: StagingId } | null {
  const contentKey = computeOfflineContentKey(facts)
  return contentKey ? { contentKey, clientStagingId: deriveClientStagingId(contentKey) } : null
}

function computeOfflineContentKey(facts: ContentFacts): string | null {
  if (classifyDegradation(facts)) return null
  const { userId, surface, sttModelId, language, translatedTo, durationSeconds, sourceBytes } = facts
  return `${joinKey(['v1', userId, surface, sttModelId, language, translatedTo], durationSeconds)}|${sourceBytes}`
}

function deriveClientStagingId(contentKey: string): StagingId {
  return asStagingId(CONTENT_STAGING_ID_PREFIX + createHash('sha256').update(contentKey).digest('hex').slice(0, 32))
}

/** Why no content key can be made; null when one can. */
function classifyDegradation(facts: ContentFacts): StagingIdentity['degradedReason'] {
  const { userId, durationSeconds, sourceBytes } = facts
  if (!userId?.trim()) return 'no-user'
  if (!isDuration(durationSeconds)) return 'no-duration'
  return sourceBytes !== null && Number.isInteger(sourceBytes) && sourceBytes > 0 ? null : 'no-source-bytes'
}

function isDuration(seconds: Seconds): boolean {
  return Number.isFinite(seconds) && seconds > 0
}

function joinKey(texts: (string | null | undefined)[], seconds: Seconds): string {
  return [...texts.map((text) => text?.trim() || '-'), Math.round(seconds * 1000)].join('|')
}
