/** The last things that happened, for an error report to carry. Never transcript or note text. */
export interface Breadcrumb {
  category: string
  message: string
  level?: 'info' | 'warning' | 'error'
  data?: Record<string, unknown>
}

const MAX_BREADCRUMBS = 100

const trail: Breadcrumb[] = []

export function addBreadcrumb(breadcrumb: Breadcrumb): void {
  trail.push(breadcrumb)
  if (trail.length > MAX_BREADCRUMBS) trail.shift()
}

/** Oldest first. */
export function getBreadcrumbs(): readonly Breadcrumb[] {
  return trail
}
