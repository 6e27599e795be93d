/**
 * The page's side of error reports. No build has a project key yet, so nothing leaves this computer; with the
 * person's consent the trail that a report would carry is kept in memory.
 */

import { launchValues } from '@renderer/lib/desktop'
import { type Breadcrumb, MAX_BREADCRUMBS } from '@shared/breadcrumb'

let trail: (Breadcrumb & { at: number })[] = []
/** The id alone, never an e-mail address or a name. */
let taggedUserId: string | null = null

export function isCrashReportingEnabledInRenderer(): boolean {
  return launchValues.crashReportsEnabled
}

export function addBreadcrumb(breadcrumb: Breadcrumb): void {
  if (!isCrashReportingEnabledInRenderer()) return
  trail = [...trail, { ...breadcrumb, at: Date.now() }].slice(-MAX_BREADCRUMBS)
}

export function getBreadcrumbs(): readonly Breadcrumb[] {
  return trail
}

/** One user's trail is never told under another's id. */
export function setSentryRendererUser(userId: string | null): void {
  if (taggedUserId !== null && taggedUserId !== userId) trail = []
  taggedUserId = userId
}
