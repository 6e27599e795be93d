/** Asked before every request that sends a meeting's words to cloud AI. In doubt it refuses. */
import type { CloudAiDecision, RecordingReference } from '@bridge/namespaces/meeting'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { addBreadcrumb } from '@renderer/lib/errors/reporting'
import { isRecord } from '@shared/json'

export type CloudAiRecordingRef = RecordingReference

/**
 * Stands in for an answer that failed to arrive or has the wrong shape.
 */
const CLOUD_AI_DENIED: CloudAiDecision = {
  allowed: false,
  scope: 'unknown',
  keptOnThisComputer: true,
  settingOn: false,
}

/**
 * A scope that is not listed here makes the whole answer invalid, and so a refusal.
 */
const SCOPES: readonly unknown[] = ['kept-on-this-computer', 'cloud', 'unknown']

/** Never rejects. `feature` names the caller in logs. */
export async function cloudAiDecision(recording: CloudAiRecordingRef, feature: string): Promise<CloudAiDecision> {
  const answer = await desktop.meeting
    .cloudAiDecision({
      meetingSessionId: recording.meetingSessionId ?? null,
      transcriptId: recording.transcriptId ?? null,
    })
    .catch(logFailure(`[cloud-ai-gate] decision for ${feature} could not be read; refusing:`))
  const decision = isDecision(answer) ? answer : CLOUD_AI_DENIED
  const { scope, keptOnThisComputer, settingOn, optedIn = false } = decision
  // This can turn a yes into a no, never the reverse. With `allowed` true, `keptOnThisComputer`
  // true and both `settingOn` and `optedIn` false, the result is a refusal.
  const allowed = decision.allowed && (!keptOnThisComputer || settingOn || optedIn)
  addBreadcrumb({
    category: 'privacy.cloud-ai-gate',
    level: allowed ? 'info' : 'warning',
    message: `cloud AI ${allowed ? 'allowed' : 'refused'} for ${feature}`,
    data: { feature, scope, keptOnThisComputer, settingOn, optedIn },
  })
  // Callers must use this `allowed`, not the one in the raw answer; the other fields pass through
  // as they came.
  return { ...decision, allowed }
}

/**
 * `optedIn` may be absent and then counts as false. The other three flags must be real booleans,
 * so a 1 or a text is no consent.
 */
function isDecision(value: unknown): value is CloudAiDecision {
  if (!isRecord(value)) return false
  const { allowed, keptOnThisComputer, settingOn, optedIn = false, scope } = value
  return (
    [allowed, keptOnThisComputer, settingOn, optedIn].every((flag) => typeof flag === 'boolean') &&
    SCOPES.includes(scope)
  )
}
