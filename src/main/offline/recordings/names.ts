/** What a local recording is called. */
import { collapseSpaces } from '@shared/summary/answer-text'

const MAX_NAME_LENGTH = 200

export function cleanLocalTitle(title: unknown): string | null {
  if (typeof title !== 'string') return null
  const line = collapseSpaces(title)
  return (line.length > MAX_NAME_LENGTH ? [...line].slice(0, MAX_NAME_LENGTH).join('').trim() : line) || null
}

/** A model likes to wrap a name in Markdown and quotes, or to write it like a file's. */
export function cleanSuggestedName(name: unknown): string | null {
  if (typeof name !== 'string') return null
  const bare = name
    .replace(/[*#`]/g, '')
    .trim()
    .replace(/^["“”']+|["“”']+$/g, '')
    .trim()
  return cleanLocalTitle(/\s/.test(bare) ? bare : bare.replace(/[_-]+/g, ' '))
}
