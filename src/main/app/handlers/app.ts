/*
 * Answers what pages ask about the application as a whole, such as its languages and the state of
 * its database, and lets them quit or relaunch it. Pages ask for the state themselves, except that
 * damage to the database is also pushed to them.
 */
import { app as appNamespace } from '@bridge/namespaces/app'
import { isDatabaseDamaged, isDatabaseUnavailable } from '@main/database/connection'
import { onDatabaseDamaged } from '@main/database/recovery/damage'
import { clearDbRecoveryNotice, getDbRecoveryNotice } from '@main/database/recovery/notice'
import { relaunch } from '@main/quit'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import { broadcast } from '@main/window/push'
import { isProcessElevated } from '../environment/elevation'
import { getOfflineInitFailure } from '../offline-failure'

export function serveApp(): void {
  const { app } = getShell()
  serve(appNamespace, {
    getSystemLanguages: () => ({ locale: app.getLocale(), preferred: app.getPreferredLanguages() }),
    isWindowsStore: () => app.isWindowsStore,
    isElevated: isProcessElevated,
    isDbUnavailable: isDatabaseUnavailable,
    isDbDamaged: isDatabaseDamaged,
    getDbRecoveryNotice,
    clearDbRecoveryNotice,
    getOfflineInitFailure,
    quit: () => app.quit(),
    relaunch: () => relaunch(),
  })
  // Tells pages that are already open; one that loads later can still ask through isDbDamaged.
  onDatabaseDamaged(() => broadcast(appNamespace.onDbDamaged))
}
