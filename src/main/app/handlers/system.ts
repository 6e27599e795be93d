/*
 * Tells pages about the profile, the versions and the graphics acceleration of this run, and saves
 * their choice of acceleration. The launch facts are captured once, so a saved choice shows up
 * beside the value in force and does not replace it.
 */
import { type ProfileInfo, systemFacts } from '@bridge/namespaces/system'
import { readGpuCaptureHealth } from '@main/recording/capture/gpu-health'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import * as z from 'zod'
import { getHardwareAccelerationInfo, writeHardwareAccelerationEnabled } from '../environment/hardware-acceleration'
import { resolveInstallChannel } from '../environment/install-channel'

/** What this launch started with; it stays so until the process ends. */
export interface LaunchFacts {
  profile: ProfileInfo
  /**
   * The value in force, not the saved one, which a page may have changed since.
   */
  hardwareAcceleration: boolean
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
        // If this throws, the page's call fails and no state is returned that was never saved.
        writeHardwareAccelerationEnabled(enabled)
        return getHardwareAccelerationInfo(hardwareAcceleration)
      },
    },
  })
}
