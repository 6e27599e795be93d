/** When the questions about the user's own voice are asked. Whatever fails means that one is not asked. */

import type { LocalVoiceSettings } from '@bridge/namespaces/offline/voice'
import { fetchWithAuthRaw } from '@renderer/lib/cloud/client'
import { voicePath, withQuery } from '@renderer/lib/cloud/path'
import { desktop } from '@renderer/lib/desktop'
import { localStore } from '@renderer/lib/local-store'
import { isRecord } from '@shared/json'
import { VOICE_DEVICE_CLASS } from './profiles'

const DEVICE_PROMPT_PATH = voicePath`/device-sample-prompt`

export type DevicePromptOutcome = 'shown' | 'added' | 'dismissed'

/** For each user, on this computer. Where storage fails, the mark lasts until the application quits. */
class AnsweredOnce {
  readonly #inThisRun = new Set<string>()

  constructor(private readonly keyStart: string) {}

  has(userId: string): boolean {
    return this.#inThisRun.has(userId) || localStore.read(this.#keyOf(userId)) === '1'
  }

  add(userId: string): void {
    if (!userId) return
    this.#inThisRun.add(userId)
    localStore.write(this.#keyOf(userId), '1')
  }

  #keyOf(userId: string): string {
    return `${this.keyStart}:${userId}`
  }
}

const shownDevicePrompts = new AnsweredOnce('device-voice-sample-card')
const answeredOptIns = new AnsweredOnce('local-voice-opt-in-card')

const devicePromptSeenHere = (userId: string) => shownDevicePrompts.has(userId)
const localVoiceOptInAnswered = (userId: string) => answeredOptIns.has(userId)
export const markLocalVoiceOptInAnswered = (userId: string) => answeredOptIns.add(userId)

/** Whether the service wants a sample from this kind of device. */
export async function shouldShowDeviceSamplePrompt(userId: string): Promise<boolean> {
  if (devicePromptSeenHere(userId)) return false
  try {
    const reply = await fetchWithAuthRaw(withQuery(DEVICE_PROMPT_PATH, { deviceClass: VOICE_DEVICE_CLASS }), { userId })
    const answer: unknown = reply.status === 200 ? await reply.json() : null
    return isRecord(answer) && answer.show === true && (answer.deviceClass ?? VOICE_DEVICE_CLASS) === VOICE_DEVICE_CLASS
  } catch {
    return false
  }
}

/** True for the first caller, who then has to show the card. */
export function claimDeviceSamplePrompt(userId: string): boolean {
  if (devicePromptSeenHere(userId)) return false
  shownDevicePrompts.add(userId)
  reportDeviceSamplePrompt('shown')
  return true
}

/** Nobody waits for it. */
export function reportDeviceSamplePrompt(outcome: DevicePromptOutcome): void {
  const body = JSON.stringify({ deviceClass: VOICE_DEVICE_CLASS, outcome })
  fetchWithAuthRaw(DEVICE_PROMPT_PATH, { method: 'POST', body }).catch(() => {})
}

/** Whether to ask if recordings on this computer may be searched for the user's voice. */
export async function shouldShowLocalVoiceOptIn(userId: string): Promise<boolean> {
  if (localVoiceOptInAnswered(userId)) return false
  const status = await desktop.offline.voice.status().catch(() => null)
  return status !== null && localVoiceOptInApplies(status) && !localVoiceOptInAnswered(userId)
}

function localVoiceOptInApplies({ available, enrolled, optedIn, chosen }: LocalVoiceSettings): boolean {
  return available && enrolled && !optedIn && !chosen
}
