export const LOCAL_MODE_SETTINGS = '/settings?section=offline'

/** Whether `path` is one of the roots or lies below one: `/ask/1` is under `/ask`, `/asked` is not. */
export function isUnder(path: string, ...roots: string[]): boolean {
  return roots.some((root) => path === root || path.startsWith(`${root}/`))
}

/** The decoded path segment, or unchanged when it is not properly encoded. */
export function decodeSegment(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return segment
  }
}
