import { parseGrantedPath } from '@main/files/granted-paths'
import { parseOwnPath } from '@main/files/own-folders'
import { AppError } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import type { ShellPage } from '@shell/api'

/** A page may have a file transcribed that the person picked or dropped there, or one that we recorded. */
export function requireSourcePath(page: ShellPage, path: string): string {
  const allowed = parseGrantedPath(page, path, 'read') ?? parseOwnPath(path, ['recordings', 'meeting'])
  if (!allowed) throw new AppError('BAD_INPUT', FAILURE_SENTENCES.fileNotGranted)
  return allowed
}
