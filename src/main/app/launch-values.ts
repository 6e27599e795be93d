import { randomUUID } from 'node:crypto'
import type { LaunchValues } from '@shared/launch-values'
import { getCloudAddresses } from '../cloud/addresses'
import { isCrashReportingEnabled } from '../diagnostics/consent'
import { getShell } from '../shell'

const run = { runId: randomUUID(), startedAt: Math.round(performance.timeOrigin) }

/** Call it again whenever one of the values changes: pages that load afterwards get the new ones. */
export function publishLaunchValues(): void {
  const shell = getShell()
  shell.pages.setLaunchValues({
    ...run,
    platform: shell.app.platform,
    appVersion: shell.app.version,
    cloud: getCloudAddresses(),
    crashReportsEnabled: isCrashReportingEnabled(),
    isFrameless: shell.supports('frameless'),
    canStayOnTop: shell.supports('always-on-top'),
  } satisfies LaunchValues)
}
