import { diagnostics } from '@bridge/namespaces/diagnostics'
import { serve } from '@main/serve'
import { isRecord } from '@shared/json'
import { isCrashReportingEnabled, setCrashReportingEnabled } from './consent'

export function serveDiagnostics(onConsentChanged: () => void): void {
  serve(diagnostics, {
    getCrashReports: () => ({ enabled: isCrashReportingEnabled() }),
    setCrashReports: (_caller, choice) => {
      const result = setCrashReportingEnabled(!(isRecord(choice) && choice.enabled === false))
      onConsentChanged()
      return result
    },
  })
}
