/*
 * Lets a path through only when a regular file lies there, else null.
 */
import { statSync } from 'node:fs'
import type { OwnPath } from '@main/files/own-folders'

export function existingFile(path: OwnPath | null): OwnPath | null {
  return path && statSync(path, { throwIfNoEntry: false })?.isFile() ? path : null
}
