import { desktop, launchValues } from '@renderer/lib/desktop'
import { LOOPBACK_LABEL } from '@shared/audio/loopback'
import { isLoopbackTheOnlyInput, isRealDeviceId, listAudioInputs } from '../devices/inputs'
import { getUserMediaWithDeviceFallback, type OpenedMicrophone } from '../devices/open-microphone'
import { stopTracks } from '../release'

export interface MeetingMicrophone extends OpenedMicrophone {
  /** Empty when the system does not tell it. */
  label: string
  /** The name of a default input that was opened without waiting for it. */
  naming?: Promise<string | null>
}

interface MeetingMicrophoneOptions {
  besideSystemAudio: boolean
  /** The sound server takes longer to tell the default input's name than to open it. */
  waitsForName?: boolean
}

export const UNPROCESSED = { echoCancellation: false, noiseSuppression: false, autoGainControl: false }

/** The chosen input as one channel, or the default input when that is gone. */
export function openMicrophone(deviceId: string | undefined, processing = UNPROCESSED): Promise<OpenedMicrophone> {
  const getUserMedia = (constraints: MediaStreamConstraints) => navigator.mediaDevices.getUserMedia(constraints)
  return getUserMediaWithDeviceFallback(getUserMedia, { channelCount: 1, ...processing }, deviceId)
}

/** The microphone as a recording wants it. */
export async function openMeetingMicrophone(
  deviceId: string | undefined,
  { besideSystemAudio, waitsForName = true }: MeetingMicrophoneOptions,
): Promise<MeetingMicrophone> {
  // Our echo canceller models a room. It can't follow a gain or a filter that changes in front of it.
  const processing = besideSystemAudio ? UNPROCESSED : { ...UNPROCESSED, noiseSuppression: true, autoGainControl: true }
  const naming = desktop.audio.getDefaultDeviceNames().then(
    ({ input }) => input,
    () => null,
  )
  const mayBeLoopback = besideSystemAudio && launchValues.platform === 'linux'
  const opening = openMicrophone(deviceId, processing)
  // Beside the opening, which it would else prolong.
  const listing = mayBeLoopback ? listAudioInputs() : null
  const opened = await opening
  const isDefault = opened.fellBack || !isRealDeviceId(deviceId)
  const label = (isDefault && waitsForName && (await naming)) || (opened.stream.getAudioTracks()[0]?.label ?? '')
  const isWithoutMicrophone = async () => (await listing)?.length === 0 && (await isLoopbackTheOnlyInput())
  const isLoopback = label.startsWith(LOOPBACK_LABEL) || (isDefault && (await isWithoutMicrophone()))
  if (!isLoopback) return { ...opened, label, naming: isDefault && !waitsForName ? naming : undefined }

  // Linux makes our loopback device the default input when the last microphone goes, and may leave it at that.
  stopTracks(opened.stream)
  const [other] = await listAudioInputs()
  if (!other) throw new DOMException('No microphone is connected', 'NotFoundError')
  return { ...(await openMicrophone(other.deviceId, processing)), label: other.label }
}
