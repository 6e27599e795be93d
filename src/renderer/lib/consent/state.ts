/** Whether words may be sent to the AI providers behind the cloud service. A decision counts only for the user who made it. */

import { localStore } from '@renderer/lib/local-store'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import { readDesktopSettings, setDesktopSetting } from '@renderer/lib/settings'
import { AI_CONSENT_VERSION, type AiConsentDecision } from '@shared/cloud/account'
import { Emitter, type Unsubscribe } from '@shared/events'
import { isRecord } from '@shared/json'
import type { SettingValue } from '@shared/settings'
import type { NumberText } from '@shared/settings/values'

export type AIConsentStatus = AiConsentDecision | 'unknown'

export interface AIConsentState {
  status: AIConsentStatus
  /** When it was decided, in ms since the epoch. */
  at: number | null
  version: number
}

interface StoredDecision {
  userId: string | null
  state: AIConsentState
}

const UNDECIDED: AIConsentState = { status: 'unknown', at: null, version: 0 }
const NO_DECISION: StoredDecision = { userId: null, state: UNDECIDED }

const changes = new Emitter<{ change: [AIConsentState] }>()
let cached: StoredDecision | null = null
/** A block that could not be stored holds all the same, against the grant that is still on disk. */
let unsavedBlock: StoredDecision | null = null

export async function getAIConsentState(forceRefresh = false): Promise<AIConsentState> {
  if (!cached || forceRefresh) cached = await readDecision()
  return stateOfCurrentUser()
}

/**
 * The settings hold one decision for the whole computer. This brings back what the user had decided before somebody else
 * did, so that nobody is asked again. Never rejects.
 */
export async function restoreAIConsent(): Promise<AIConsentState> {
  const state = await getAIConsentState(true)
  const own = localStore.readJson(ownDecisionKey())
  if (state.status !== 'unknown') localStore.writeJson(ownDecisionKey(), state)
  else if (isRecord(own)) {
    const [at, version] = [Number(own.at), Number(own.version)]
    const status = statusThatHolds(own.status, version)
    if (status !== 'unknown') await store({ status, at, version }).catch(() => {})
  }
  return stateOfCurrentUser()
}

export function getCachedAIConsentStatus(): AIConsentStatus {
  return stateOfCurrentUser().status
}

export function subscribeAIConsent(listener: (state: AIConsentState) => void): Unsubscribe {
  return changes.on('change', listener)
}

export function storeDecision(status: AiConsentDecision): Promise<void> {
  return store({ status, at: Date.now(), version: AI_CONSENT_VERSION })
}

/** Rejects when that could not be stored. */
export async function resetAIConsent(): Promise<void> {
  try {
    await writeSettings(null, '', '', '')
  } catch (error) {
    console.error('[AIConsent] Failed to reset consent:', error)
    throw error
  }
  localStore.remove(ownDecisionKey())
  announce(NO_DECISION)
}

const ownDecisionKey = () => namespacedCacheKey('quorvel', 'ai-consent')

async function store(state: AIConsentState & { status: AiConsentDecision }): Promise<void> {
  const userId = getCurrentUserId()
  try {
    await writeSettings(userId, state.status, `${state.at ?? 0}`, `${state.version}`)
  } catch (error) {
    console.error('[AIConsent] Failed to persist consent:', error)
    if (state.status === 'denied') {
      unsavedBlock = { userId, state }
      announce(unsavedBlock)
    }
    throw error
  }
  localStore.writeJson(ownDecisionKey(), state)
  announce({ userId, state })
}

function stateOfCurrentUser(): AIConsentState {
  const userId = getCurrentUserId()
  if (!userId) return UNDECIDED
  return [unsavedBlock, cached].find((decision) => decision?.userId === userId)?.state ?? UNDECIDED
}

async function readDecision(): Promise<StoredDecision> {
  try {
    const settings = await readDesktopSettings()
    const version = Number(settings.ai_data_sharing_consent_version) || 0
    const at = Number(settings.ai_data_sharing_consent_at) || null
    const userId = settings.ai_data_sharing_consent_user || null
    return { userId, state: { status: statusThatHolds(settings.ai_data_sharing_consent, version), at, version } }
  } catch (error) {
    console.warn('[AIConsent] Failed to read consent state:', error)
    return NO_DECISION
  }
}

/** A new text is asked about again, unless the person has said no. */
function statusThatHolds(stored: unknown, version: number): AIConsentStatus {
  if (stored === 'granted') return version >= AI_CONSENT_VERSION ? stored : 'unknown'
  return stored === 'denied' ? stored : 'unknown'
}

async function writeSettings(
  userId: string | null,
  status: SettingValue<'ai_data_sharing_consent'>,
  at: NumberText | '',
  version: NumberText | '',
): Promise<void> {
  // Cleared first and written last, so that a half-written decision is nobody's.
  await setDesktopSetting('ai_data_sharing_consent_user', '')
  await setDesktopSetting('ai_data_sharing_consent', status)
  await setDesktopSetting('ai_data_sharing_consent_at', at)
  await setDesktopSetting('ai_data_sharing_consent_version', version)
  await setDesktopSetting('ai_data_sharing_consent_user', userId ?? '')
  unsavedBlock = null
}

function announce(decision: StoredDecision): void {
  cached = decision
  changes.emit('change', stateOfCurrentUser())
}
