import { LOOPBACK_LABEL } from '@shared/audio/loopback'

export interface AudioInputDevice {
  deviceId: string
  /** Empty while the system withholds labels. */
  label: string
}

export const DEFAULT_DEVICE_ID = 'default'
export const COMMUNICATIONS_DEVICE_ID = 'communications'

/** False for no id and for the system's two aliases, all of which mean the default input. */
export function isRealDeviceId(deviceId: string | null | undefined): deviceId is string {
  return !!deviceId && deviceId !== DEFAULT_DEVICE_ID && deviceId !== COMMUNICATIONS_DEVICE_ID
}

type DeviceList = Pick<MediaDevices, 'enumerateDevices'>

/** The connected microphones in the system's order. Empty when they cannot be listed. */
export async function listAudioInputs(mediaDevices?: DeviceList): Promise<AudioInputDevice[]> {
  return (await listWithLoopback(mediaDevices)).filter((input) => !isLoopback(input))
}

/** No microphone is connected, and our loopback device has taken its place. */
export async function isLoopbackTheOnlyInput(): Promise<boolean> {
  const inputs = await listWithLoopback()
  return inputs.length > 0 && inputs.every(isLoopback)
}

async function listWithLoopback(mediaDevices: DeviceList = navigator.mediaDevices): Promise<AudioInputDevice[]> {
  try {
    const devices = await mediaDevices.enumerateDevices()
    return devices
      .filter(({ kind, deviceId }) => kind === 'audioinput' && isRealDeviceId(deviceId))
      .map(({ deviceId, label }) => ({ deviceId, label }))
  } catch {
    return []
  }
}

function isLoopback({ label }: AudioInputDevice): boolean {
  return label.startsWith(LOOPBACK_LABEL)
}
