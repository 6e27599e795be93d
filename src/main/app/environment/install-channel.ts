import type { InstallChannel } from '@bridge/namespaces/system'
import type { ShellApp } from '@shell/api'

/** How this copy came onto the computer, which decides how it is updated. */
export function resolveInstallChannel(
  app: Pick<ShellApp, 'platform' | 'isPackaged' | 'isMacAppStore' | 'isWindowsStore'>,
  appImage = process.env.APPIMAGE,
): InstallChannel {
  if (!app.isPackaged) return 'dev'
  if (app.platform === 'darwin') return app.isMacAppStore ? 'mas' : 'dmg'
  if (app.platform === 'win32') return app.isWindowsStore ? 'ms_store' : 'nsis'
  return appImage ? 'appimage' : 'deb'
}
