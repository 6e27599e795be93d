import { readFileSync } from 'node:fs'
import type { StagingId } from '@shared/ids'
import { isRecord, parseJson } from '@shared/json'
import { parseStagingPath } from './staging-file'

const MAX_NAME_LENGTH = 200

/** For a caller inside a transaction, which cannot wait. */
export function readStagingTitleSync(jsonPath: string | null, stagingId: StagingId): string | null {
  const path = parseStagingPath(jsonPath, stagingId)
  try {
    const content = path && parseJson(readFileSync(path, 'utf8'))
    return isRecord(content) ? cleanLocalTitle(content.title) : null
  } catch {
    return null
  }
}

export function cleanLocalTitle(title: unknown): string | null {
  if (typeof title !== 'string') return null
  return [...title.replace(/\s+/g, ' ').trim()].slice(0, MAX_NAME_LENGTH).join('').trim() || null
}
