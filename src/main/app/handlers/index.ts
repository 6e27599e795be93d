/*
 * Connects pages to the main process for three namespaces: the application, the stored settings,
 * and facts about the system. The handlers fetch their answers from other modules when a call
 * arrives, apart from the launch facts, which are handed in once and kept. A call that takes
 * arguments lists zod schemas in `args` beside its `run`, while a bare function declares none.
 * Keys that belong to the main process are held back in both directions, on reading and on
 * writing.
 */
import { app as appNamespace } from '@bridge/namespaces/app'
import { settings } from '@bridge/namespaces/settings'
import { type InstallChannel, type ProfileInfo, systemFacts } from '@bridge/namespaces/system'
import { LAST_ONLINE_KEY } from '@main/cloud/last-online'
import { isDatabaseDamaged, isDatabaseUnavailable } from '@main/database/connection'
import { onDatabaseDamaged } from '@main/database/recovery/damage'
import { clearDbRecoveryNotice, DB_RECOVERY_NOTICE_KEY, getDbRecoveryNotice } from '@main/database/recovery/notice'
import { getAllSettings } from '@main/database/settings'
import { relaunch } from '@main/quit'
import { readGpuCaptureHealth } from '@main/recording/capture/gpu-health'
import { serve } from '@main/serve'
import { changeSetting } from '@main/settings'
import { getShell } from '@main/shell'
import { CACHED_TOKEN_EXPIRY_KEY, CACHED_TOKEN_KEY } from '@main/sign-in/token-cache'
import { broadcast } from '@main/window/push'
import type { SettingKey } from '@shared/settings'
import type { ShellApp } from '@shell/api'
import * as z from 'zod'
import { isProcessElevated } from '../environment/elevation'
import { getHardwareAccelerationInfo, writeHardwareAccelerationEnabled } from '../environment/hardware-acceleration'
import { getOfflineInitFailure } from '../offline-failure'
import { setOpenAtLogin } from '../registration'

/** Pages neither read nor write these: with them a page could take the token, extend the offline grace or delete files. */
const PRIVATE_KEYS = new Set<string>([
  CACHED_TOKEN_KEY,
  CACHED_TOKEN_EXPIRY_KEY,
  LAST_ONLINE_KEY,
  DB_RECOVERY_NOTICE_KEY,
  'offline_models_dir',
  'offline_models_dir_cleanup',
])

/** The table of keys exists only as types, so a key that is not in it is stored all the same. */
const pageKey = z
  .string()
  .min(1)
  .refine((key) => !PRIVATE_KEYS.has(key), { error: ({ input }) => `The setting ${input} belongs to the main process` })
  .transform((key) => key as SettingKey)

/** What this launch started with; it stays so until the process ends. */
export interface LaunchFacts {
  profile: ProfileInfo
  /**
   * The value in force in this process. The saved choice can differ from it as soon as a page
   * changes the setting.
   */
  hardwareAcceleration: boolean
}

/**
 * The three do not depend on each other, and tests serve them singly. Only the system handlers
 * need the launch facts.
 */
export function startAppHandlers(facts: LaunchFacts): void {
  serveApp()
  serveSystem(facts)
  serveSettings()
}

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
  // Reaches the pages open at that moment; a page loaded afterwards learns of the damage by asking
  // isDbDamaged.
  onDatabaseDamaged(() => broadcast(appNamespace.onDbDamaged))
}

/**
 * The two calls that change something are separate: `set` stores a value, and `applyStartup`
 * changes the login item without storing anything. A page that calls only one of them leaves the
 * two apart until registerWithSystem next applies the stored 'launch_on_startup'.
 */
export function serveSettings(): void {
  serve(settings, {
    getAll: () => Object.fromEntries(Object.entries(getAllSettings()).filter(([key]) => !PRIVATE_KEYS.has(key))),
    set: { args: [pageKey, z.string()], run: (_, key, value) => changeSetting(key, value) },
    applyStartup: { args: [z.boolean()], run: (_, openAtLogin) => setOpenAtLogin(openAtLogin) },
  })
}

export function serveSystem({ profile, hardwareAcceleration }: LaunchFacts): void {
  const { app } = getShell()
  serve(systemFacts, {
    getProfileInfo: () => profile,
    getVersion: () => ({
      app: app.version,
      // The shell is a part of the application, and is released with it.
      shell: app.version,
      chromium: app.getBrowserVersion(),
      node: process.versions.node,
      installChannel: resolveInstallChannel(app),
    }),
    getGpuCaptureHealth: readGpuCaptureHealth,
    getHardwareAcceleration: () => getHardwareAccelerationInfo(hardwareAcceleration),
    setHardwareAcceleration: {
      args: [z.boolean('enabled must be a boolean')],
      run: (_, enabled) => {
        // The write comes first, so that a failure rejects the call and the info read afterwards
        // shows the new choice. Launched with true and given false, it reports enabled false and
        // enabledThisSession true.
        writeHardwareAccelerationEnabled(enabled)
        return getHardwareAccelerationInfo(hardwareAcceleration)
      },
    },
  })
}

/** How this copy came onto the computer, which decides how it is updated. */
function resolveInstallChannel(
  app: Pick<ShellApp, 'platform' | 'isPackaged' | 'isMacAppStore' | 'isWindowsStore'>,
): InstallChannel {
  // Has to come before the platform checks, or a development run on a Mac would be reported as
  // 'dmg'.
  if (!app.isPackaged) return 'dev'
  if (app.platform === 'darwin') return app.isMacAppStore ? 'mas' : 'dmg'
  if (app.platform === 'win32') return app.isWindowsStore ? 'ms_store' : 'nsis'
  // The AppImage runtime sets APPIMAGE for the program it starts. Any other packaged copy that is
  // on neither macOS nor Windows counts as 'deb'.
  return process.env.APPIMAGE ? 'appimage' : 'deb'
}
