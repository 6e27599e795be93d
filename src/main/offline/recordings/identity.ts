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

/** A random one when too little is known of the file. */
export function stagingIdOfContent(facts: ContentFacts): StagingId {
  const { userId, surface, sttModelId, language, translatedTo, durationSeconds, sourceBytes } = facts
  const isLengthKnown = Number.isFinite(durationSeconds) && durationSeconds > 0
  const isSizeKnown = Number.isInteger(sourceBytes) && sourceBytes !== 0
  if (!userId?.trim() || !isLengthKnown || !isSizeKnown) return asStagingId(randomUUID())
  const texts = ['v1', userId, surface, sttModelId, language || 'en', translatedTo].map((text) => text?.trim() || '-')
  const content = [...texts, Math.round(durationSeconds * 1000), sourceBytes].join('|')
  return asStagingId(CONTENT_STAGING_ID_PREFIX + createHash('sha256').update(content).digest('hex').slice(0, 32))
}
