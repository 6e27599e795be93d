import { isUnder } from '@renderer/lib/navigation/paths'

const ROUTES_WITHOUT_SIDEBAR = ['/sign-in', '/meeting-notes', '/kit']

export function routeRendersSidebar(path: string): boolean {
  return !isUnder(path, ...ROUTES_WITHOUT_SIDEBAR)
}

/** On the document's root, for whatever floats over the frame and keeps clear of the sidebar. */
export function publishSidebarWidth(path: string): void {
  const width = routeRendersSidebar(path) ? 'var(--qv-sidebar)' : '0px'
  document.documentElement.style.setProperty('--sidebar-width', width)
}
