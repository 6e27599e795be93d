/*
 * Works out from an address which sidebar line is lit. The path decides; only the exact address
 * `/transcripts` also looks at the query, where `in` names the view.
 */
import { decodeSegment, isUnder } from '@renderer/lib/navigation/paths'

const LIBRARY_LINES = ['meetings', 'imports', 'local', 'suggestions', 'shared', 'people'] as const

export type SidebarItemId =
  | 'home'
  | 'calendar'
  | 'ask'
  | 'all'
  | (typeof LIBRARY_LINES)[number]
  | 'collections'
  | `collection:${string}`
  | 'settings'
  | 'help'

/** The sidebar line that is lit at this address, if any. */
export function activeFlowItem(path: string, search: string): SidebarItemId | null {
  if (path === '/' || path === '') return 'home'
  if (isUnder(path, '/calendar')) return 'calendar'
  if (isUnder(path, '/ask')) return 'ask'
  if (isUnder(path, '/people')) return 'people'
  if (isUnder(path, '/collections')) {
    // `/collections/a%20b/about` splits into an empty text, `collections`, `a%20b` and `about`, so
    // the id is at index 2.
    const id = path.split('/')[2]
    return id ? `collection:${decodeSegment(id)}` : 'collections'
  }
  // This has to come before the wider test below, which would answer 'all' for every view.
  if (path === '/transcripts') return libraryItem(new URLSearchParams(search).get('in') ?? '')
  if (isUnder(path, '/transcripts', '/transcript')) return 'all'
  if (isUnder(path, '/settings')) return 'settings'
  if (isUnder(path, '/help', '/support')) return 'help'
  return null
}

function libraryItem(view: string): SidebarItemId {
  const collectionId = view.startsWith('collection:') && view.slice('collection:'.length).trim()
  if (collectionId) return `collection:${collectionId}`
  // An unknown or missing view lights 'all'.
  return LIBRARY_LINES.find((line) => line === view) ?? 'all'
}
