import { desktop, launchValues } from '@renderer/lib/desktop'
import { LOOPBACK_LABEL } from '@shared/audio/loopback'
import { delay } from '@shared/time/delay'
import type { Milliseconds } from '@shared/time/durations'
import { isLoopbackTheOnlyInput, isRealDeviceId, listAudioInputs } from '../devices/inputs'
import { getUserMediaWithDeviceFallback, type OpenedMicrophone, withMicDevice } from '../devices/open-microphone'
import { stopTracks } from '../release'

export interface MeetingMicrophone extends OpenedMicrophone {
  /** Empty when the system does not tell it. */
  label: string
  /** What was asked for, also when that was gone. */
  wantedId?: string
  /** It follows the system's choice. */
  isDefault?: boolean
  /** The name of a default input that was opened without waiting for it. */
  naming?: Promise<string | null>
}

/**
 * How long the rest waits when a recording begins with its microphone. To ask the sound server for more at the same time
 * would hold up the first word.
 */
export const RECORDING_FIRST_MS = 200

interface MeetingMicrophoneOptions {
  besideSystemAudio: boolean
  /** The sound server takes longer to tell the default input's name than to open it. */
  waitsForName?: boolean
  /** With false it rejects when the chosen input can't be opened. */
  mayFallBack?: boolean
}

export const UNPROCESSED = { echoCancellation: false, noiseSuppression: false, autoGainControl: false }

/** The chosen input as one channel, or the default input when that is gone. */
export async function openMicrophone(
  deviceId: string | undefined,
  processing = UNPROCESSED,
  mayFallBack = true,
): Promise<OpenedMicrophone> {
  const getUserMedia = (constraints: MediaStreamConstraints) => navigator.mediaDevices.getUserMedia(constraints)
  const base = { channelCount: 1, ...processing }
  if (!mayFallBack) return { stream: await getUserMedia({ audio: withMicDevice(base, deviceId) }), fellBack: false }
  return getUserMediaWithDeviceFallback(getUserMedia, base, deviceId)
}

/** The microphone as a recording wants it. */
export async function openMeetingMicrophone(
  deviceId: string | undefined,
  { besideSystemAudio, waitsForName = true, mayFallBack = true }: MeetingMicrophoneOptions,
): Promise<MeetingMicrophone> {
  // Our echo canceller models a room. It can't follow a gain or a filter that changes in front of it.
  const processing = besideSystemAudio ? UNPROCESSED : { ...UNPROCESSED, noiseSuppression: true, autoGainControl: true }
  const opened = await openMicrophone(deviceId, processing, mayFallBack).catch(async (error: unknown) => {
    if (await reconnectSoundServer()) return openMicrophone(deviceId, processing)
    throw error
  })
  const isDefault = opened.fellBack || !isRealDeviceId(deviceId)
  const mayBeLoopback = besideSystemAudio && launchValues.platform === 'linux'
  const naming = isDefault ? nameDefaultInput(mayBeLoopback, waitsForName ? 0 : RECORDING_FIRST_MS) : undefined
  const label = (waitsForName && (await naming)) || (opened.stream.getAudioTracks()[0]?.label ?? '')
  if (!label.startsWith(LOOPBACK_LABEL))
    return { ...opened, label, wantedId: deviceId, isDefault, naming: waitsForName ? undefined : naming }

  // Linux makes our loopback device the default input when the last microphone goes, and may leave it at that.
  stopTracks(opened.stream)
  const [other] = await listAudioInputs()
  if (!other) throw new DOMException('No microphone is connected', 'NotFoundError')
  const { stream } = await openMicrophone(other.deviceId, processing)
  return { stream, fellBack: opened.fellBack, label: other.label, wantedId: deviceId }
}

export async function nameDefaultInput(mayBeLoopback: boolean, delayMs: Milliseconds = 0): Promise<string | null> {
  await delay(delayMs)
  const { input } = await desktop.audio.getDefaultDeviceNames().catch(() => ({ input: null }))
  return input || (mayBeLoopback && (await isLoopbackTheOnlyInput()) ? LOOPBACK_LABEL : null)
}

const LISTING_INTERVAL_MS = 100
const LISTING_ATTEMPTS = 50

/** After a restart of the sound server the browser lists no device. Resolves with true once it lists some again. */
async function reconnectSoundServer(): Promise<boolean> {
  if (launchValues.platform !== 'linux' || (await hasSoundDevice())) return false
  if (!(await desktop.audio.reconnectSoundServer().catch(() => false))) return false
  for (let attempt = 0; attempt < LISTING_ATTEMPTS; attempt++) {
    await delay(LISTING_INTERVAL_MS)
    if (await hasSoundDevice()) return true
  }
  return false
}

async function hasSoundDevice(): Promise<boolean> {
  const devices = await navigator.mediaDevices.enumerateDevices()
  return devices.some(({ kind }) => kind !== 'videoinput')
}
