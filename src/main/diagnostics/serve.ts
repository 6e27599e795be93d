/*
 * Serves the diagnostics calls of the bridge: a page can read and change the consent to crash
 * reports, or ask for its own heap usage.
 */
import { diagnostics } from '@bridge/namespaces/diagnostics'
import { serve } from '@main/serve'
import * as z from 'zod'
import { isCrashReportingEnabled, setCrashReportingEnabled } from './consent'

export function serveDiagnostics(onConsentChanged: () => void): void {
  serve(diagnostics, {
    getCrashReports: () => ({ enabled: isCrashReportingEnabled() }),
    rendererMemory: async (caller) => (await caller.getHeapUsage()) ?? {},
    setCrashReports: {
      args: [z.object({ enabled: z.boolean() }).catch({ enabled: true })],
      run: (_, { enabled }) => {
        const result = setCrashReportingEnabled(enabled)
        // Runs after the setter, so the callback can act on the new choice.
        onConsentChanged()
        return result
      },
    },
  })
}
