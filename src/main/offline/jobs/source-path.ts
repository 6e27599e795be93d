import { parseGrantedPath } from '@main/files/granted-paths'
import { parseOwnPath } from '@main/files/own-folders'
import { AppError } from '@shared/errors'
import type { ShellPage } from '@shell/api'

/** A page may have a file transcribed that the person picked or dropped there, or one that we recorded. */
export function requireSourcePath(page: ShellPage, path: string): string {
  const allowed = parseGrantedPath(page, path, 'read') ?? parseOwnPath(path, ['recordings', 'meeting'])
  if (!allowed) throw new AppError('BAD_INPUT', 'Quorvel has no access to this file. Choose it again.')
  return allowed
}
