/** Whether words may be sent to the AI providers behind the cloud service. One decision per computer. */

import { readDesktopSettings, setDesktopSetting } from '@renderer/lib/settings'
import type { AiConsentDecision } from '@shared/cloud/account'
import { Emitter, type Unsubscribe } from '@shared/events'
import type { SettingValue } from '@shared/settings'
import type { NumberText } from '@shared/settings/values'

/** Raise it when the dialog's text changes: every older grant is then asked for again. */
export const AI_CONSENT_VERSION = 1

export type AIConsentStatus = AiConsentDecision | 'unknown'

export interface AIConsentState {
  status: AIConsentStatus
  /** When it was decided, in ms since the epoch. */
  at: number | null
  version: number
}

const UNDECIDED: AIConsentState = { status: 'unknown', at: null, version: 0 }

const changes = new Emitter<{ change: [AIConsentState] }>()
let cached: AIConsentState | null = null
/** A block that could not be stored holds all the same, against the grant that is still on disk. */
let unsavedBlock: AIConsentState | null = null

export async function getAIConsentState(forceRefresh = false): Promise<AIConsentState> {
  if (!cached || forceRefresh) cached = unsavedBlock ?? (await readState())
  return cached
}

export function getCachedAIConsentStatus(): AIConsentStatus {
  return cached?.status ?? 'unknown'
}

export function subscribeAIConsent(listener: (state: AIConsentState) => void): Unsubscribe {
  return changes.on('change', listener)
}

export async function storeDecision(status: AiConsentDecision): Promise<void> {
  const state = { status, at: Date.now(), version: AI_CONSENT_VERSION }
  try {
    await writeSettings(status, `${state.at ?? 0}`, `${state.version}`)
  } catch (error) {
    console.error('[AIConsent] Failed to persist consent:', error)
    if (status === 'denied') {
      unsavedBlock = state
      announce(state)
    }
    throw error
  }
  announce(state)
}

export async function resetAIConsent(): Promise<void> {
  try {
    await writeSettings('', '', '')
    announce(UNDECIDED)
  } catch (error) {
    console.error('[AIConsent] Failed to reset consent:', error)
  }
}

async function readState(): Promise<AIConsentState> {
  try {
    const settings = await readDesktopSettings()
    const stored = settings.ai_data_sharing_consent
    const version = Number(settings.ai_data_sharing_consent_version) || 0
    const holds = stored === 'denied' || (stored === 'granted' && version >= AI_CONSENT_VERSION)
    return { status: holds ? stored : 'unknown', at: Number(settings.ai_data_sharing_consent_at) || null, version }
  } catch (error) {
    console.warn('[AIConsent] Failed to read consent state:', error)
    return UNDECIDED
  }
}

async function writeSettings(
  status: SettingValue<'ai_data_sharing_consent'>,
  at: NumberText | '',
  version: NumberText | '',
): Promise<void> {
  await setDesktopSetting('ai_data_sharing_consent', status)
  await setDesktopSetting('ai_data_sharing_consent_at', at)
  await setDesktopSetting('ai_data_sharing_consent_version', version)
  unsavedBlock = null
}

function announce(state: AIConsentState): void {
  cached = state
  changes.emit('change', state)
}
