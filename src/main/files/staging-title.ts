/*
 * Reads a recording's title from its staging file and makes one tidy line of it. A refused path,
 * an unreadable file and a blank title all give null.
 */
import { readFileSync } from 'node:fs'
import type { StagingId } from '@shared/ids'
import { parseJsonAs } from '@shared/schemas'
import * as z from 'zod'
import { parseStagingPath } from './staging-file'

const titled = z.object({ title: z.string() })

const MAX_NAME_LENGTH = 200

/** For a caller inside a transaction, which cannot wait. */
export function readStagingTitleSync(jsonPath: string | null, stagingId: StagingId): string | null {
  const path = parseStagingPath(jsonPath, stagingId)
  try {
    const content = path && parseJsonAs(titled, readFileSync(path, 'utf8'))
    return cleanLocalTitle(content?.title)
  } catch {
    return null
  }
}

export function cleanLocalTitle(title: unknown): string | null {
  if (typeof title !== 'string') return null
  // Cut by code points, so no surrogate pair is split. The cut can leave a space at the end, hence
  // the second `trim`.
  return [...title.replace(/\s+/g, ' ').trim()].slice(0, MAX_NAME_LENGTH).join('').trim() || null
}
