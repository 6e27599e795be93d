import { randomUUID } from 'node:crypto'
import { getCloudAddresses, onCloudLocated } from '@main/cloud/addresses'
import { isCrashReportingEnabled } from '@main/diagnostics/consent'
import { combineStops, type Stop } from '@main/lifecycle'
import { isBusy, onRecordingActivityChanged } from '@main/recording/is-recording'
import { getShell } from '@main/shell'
import type { LaunchValues } from '@shared/launch-values'

const run = { runId: randomUUID(), startedAt: Math.round(performance.timeOrigin) }

export function startLaunchValues(): Stop {
  publishLaunchValues()
  return followCloudAddresses()
}

/** Call it again whenever one of the values changes: pages that load afterwards get the new ones. */
export function publishLaunchValues(): void {
  const shell = getShell()
  shell.pages.setLaunchValues({
    ...run,
    platform: shell.app.platform,
    appVersion: shell.app.version,
    systemLanguages: shell.app.getPreferredLanguages(),
    cloud: getCloudAddresses(),
    crashReportsEnabled: isCrashReportingEnabled(),
    isFrameless: shell.supports('frameless'),
    canStayOnTop: shell.supports('always-on-top'),
    hasOverlays: shell.supports('overlays'),
    hasGlobalShortcuts: shell.supports('global-shortcuts'),
  } satisfies LaunchValues)
}

/** Open pages only learn new addresses by loading again, which has to wait for the end of a recording and its save. */
function followCloudAddresses(): Stop {
  let arePagesBehind = false
  const catchUp = () => {
    if (!arePagesBehind || isBusy()) return
    arePagesBehind = false
    for (const { page } of getShell().windows.all()) if (page.hasBridge) page.reload()
  }
  const stopWatchingAddresses = onCloudLocated((hasMoved) => {
    if (!hasMoved) return
    publishLaunchValues()
    arePagesBehind = true
    catchUp()
  })
  return combineStops(stopWatchingAddresses, onRecordingActivityChanged(catchUp))
}
