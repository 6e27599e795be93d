import { adapted, local, request } from '../operations'
import { readRendererMemory } from '../renderer-memory'

export const diagnostics = {
  crashReportsEnabledAtLaunch: local((page) => page.launchValues.crashReportsEnabled !== false),
  getCrashReports: request<() => { enabled: boolean }>('diagnostics:get-crash-reports'),
  setCrashReports: adapted(
    request<(choice: { enabled: boolean }) => { ok: true } | { ok: false; error: string }>(
      'diagnostics:set-crash-reports',
    ),
    (call) => (enabled: boolean) => call({ enabled }),
  ),
  rendererMemory: local(() => readRendererMemory),
}
