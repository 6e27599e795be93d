/*
 * Keeps the newest breadcrumbs of this process in one shared array, dropping the oldest beyond
 * MAX_BREADCRUMBS.
 */
import { type Breadcrumb, MAX_BREADCRUMBS } from '@shared/breadcrumb'

const trail: Breadcrumb[] = []

export function addBreadcrumb(breadcrumb: Breadcrumb): void {
  trail.push(breadcrumb)
  if (trail.length > MAX_BREADCRUMBS) trail.shift()
}

/** Oldest first. */
export function getBreadcrumbs(): readonly Breadcrumb[] {
  // This is the live array, so later breadcrumbs appear in it too.
  return trail
}
