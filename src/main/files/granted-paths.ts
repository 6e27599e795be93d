/** The files that the person has chosen for a page in this run. A page can name no others. */
import type { ShellPage } from '@shell/api'

/** A picked or dropped file may be read; one chosen in a save dialog may be written too. */
type Access = 'read' | 'write'

/** Only this module makes one. */
type GrantedPath = string & { readonly brand: 'GrantedPath' }

const grants = new WeakMap<ShellPage, Map<string, Access>>()

export function grantPath(page: ShellPage, path: string, access: Access): void {
  const granted = grants.get(page) ?? new Map<string, Access>()
  grants.set(page, granted)
  if (granted.get(path) !== 'write') granted.set(path, access)
}

export function parseGrantedPath(page: ShellPage, path: unknown, access: Access): GrantedPath | null {
  const granted = typeof path === 'string' ? grants.get(page)?.get(path) : undefined
  return granted === 'write' || granted === access ? (path as GrantedPath) : null
}
