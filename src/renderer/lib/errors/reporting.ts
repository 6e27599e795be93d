/**
 * The page's error-report client. No build has a project key, so nothing leaves this computer: with the person's
 * consent, reports and their breadcrumbs are kept in memory.
 */

import { launchValues } from '@renderer/lib/desktop'
import { type Breadcrumb, MAX_BREADCRUMBS } from '@shared/breadcrumb'

const MAX_REPORTS = 20

interface ReportDetails {
  level: 'info' | 'warning' | 'error'
  tags?: Record<string, string>
  /** Reports with the same fingerprint are grouped. */
  fingerprint?: string[]
  extra?: Record<string, unknown>
}

interface ErrorReport extends ReportDetails {
  message: string
  /** The id alone, never an e-mail address or a name. */
  userId: string | null
  breadcrumbs: readonly Breadcrumb[]
}

let isRunning = false
let userId: string | null = null
let breadcrumbs: (Breadcrumb & { at: number })[] = []
let reports: ErrorReport[] = []

/** What the person has chosen in this window since it opened. */
let choiceHere: boolean | null = null

export function isCrashReportingEnabledInRenderer(): boolean {
  return choiceHere ?? launchValues.crashReportsEnabled
}

/** A no holds at once, also for what is kept already. A yes counts for reports from the next window on. */
export function noteCrashReportingChoice(isEnabled: boolean): void {
  choiceHere = isEnabled
  if (isEnabled) return
  isRunning = false
  breadcrumbs = []
  reports = []
}

/** Starts the client if the person allows reports, and returns whether it runs. Until then nothing is recorded. */
export function initSentryRenderer(): boolean {
  isRunning ||= isCrashReportingEnabledInRenderer()
  return isRunning
}

/** One user's breadcrumbs are never reported under another's id. */
export function setSentryRendererUser(nextUserId: string | null): void {
  if (!isRunning) return
  if (userId !== null && userId !== nextUserId) breadcrumbs = []
  userId = nextUserId
}

export function addBreadcrumb(breadcrumb: Breadcrumb): void {
  if (isRunning) breadcrumbs = [...breadcrumbs, { ...breadcrumb, at: Date.now() }].slice(-MAX_BREADCRUMBS)
}

/** Every error report of the pages goes through here. Never pass transcript or note text. */
export function captureMessage(message: string, details: ReportDetails): void {
  if (isRunning) reports = [...reports, { ...details, message, userId, breadcrumbs }].slice(-MAX_REPORTS)
}

export function getBreadcrumbs(): readonly Breadcrumb[] {
  return breadcrumbs
}

export function getErrorReports(): readonly ErrorReport[] {
  return reports
}
