/** The microphone that each user chose for meetings. No choice means the system's default input. */

import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import { isRecord } from '@shared/json'
import { type AudioInputDevice, isRealDeviceId, listAudioInputs } from './inputs'

type MeetingMicPref = AudioInputDevice

interface ResolvedMic {
  /** Absent for the system's default input. */
  deviceId?: string
  /** The chosen microphone is not connected. */
  missing: boolean
}

export const MEETING_MIC_CHANGED_EVENT = 'meeting-mic-changed'

const storageKey = () => namespacedCacheKey('meeting-mic', 'device')

export function loadMeetingMicPref(): MeetingMicPref | null {
  const stored = localStore.readJson(storageKey())
  if (!isRecord(stored) || typeof stored.deviceId !== 'string' || !isRealDeviceId(stored.deviceId)) return null
  return { deviceId: stored.deviceId, label: typeof stored.label === 'string' ? stored.label : '' }
}

export function saveMeetingMicPref(choice: MeetingMicPref | null): void {
  if (choice && isRealDeviceId(choice.deviceId)) localStore.writeJson(storageKey(), choice)
  else localStore.remove(storageKey())
  window.dispatchEvent(new Event(MEETING_MIC_CHANGED_EVENT))
}

export function resolveMeetingMic(choice: MeetingMicPref | null, connected: readonly AudioInputDevice[]): ResolvedMic {
  if (!choice || !isRealDeviceId(choice.deviceId)) return { missing: false }
  // The list may have failed. Opening the device will tell whether it is there.
  if (connected.length === 0) return { deviceId: choice.deviceId, missing: false }

  // Ids change when the browser's site data is cleared; labels stay.
  const device =
    connected.find(({ deviceId }) => deviceId === choice.deviceId) ??
    connected.find(({ label }) => label !== '' && label === choice.label)
  return device ? { deviceId: device.deviceId, missing: false } : { missing: true }
}

/**
 * The device to open for a recording; undefined for the system's default input. One that is not connected is named too: the
 * default one is then recorded until it comes.
 */
export async function findChosenMicrophone(): Promise<string | undefined> {
  const choice = loadMeetingMicPref()
  return choice ? (resolveMeetingMic(choice, await listAudioInputs()).deviceId ?? choice.deviceId) : undefined
}
