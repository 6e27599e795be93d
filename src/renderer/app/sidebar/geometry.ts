import { isUnder } from '@renderer/lib/navigation/paths'

const ROUTES_WITHOUT_SIDEBAR = ['/sign-in', '/meeting-notes', '/kit']

const FLOW_SIDEBAR_WIDTH = 'var(--qv-sidebar)'
const SIDEBAR_WIDTH_NONE = '0px'

/** On the document's root, for whatever floats over the frame and keeps clear of the sidebar. */
const SIDEBAR_WIDTH_VARIABLE = '--sidebar-width'

export function routeRendersSidebar(path: string): boolean {
  return !isUnder(path, ...ROUTES_WITHOUT_SIDEBAR)
}

function sidebarWidthForRoute(path: string): string {
  return routeRendersSidebar(path) ? FLOW_SIDEBAR_WIDTH : SIDEBAR_WIDTH_NONE
}

export function publishSidebarWidth(path: string): void {
  document.documentElement.style.setProperty(SIDEBAR_WIDTH_VARIABLE, sidebarWidthForRoute(path))
}
