export const LOCAL_MODE_SETTINGS = '/settings?section=offline'
/** The same page, with the focus on one of its rows. */
export const localModeSetting = (row: 'keep' | 'default-ai') => `${LOCAL_MODE_SETTINGS}&setting=${row}`

/** People with this person picked. The service finds them by their name. */
export const personHref = (name: string) => `/people?${new URLSearchParams({ person: name })}`
export const collectionHref = (id: string) => `/collections/${encodeURIComponent(id)}`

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
