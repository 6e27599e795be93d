import { isRealDeviceId } from './inputs'

export interface OpenedMicrophone {
  stream: MediaStream
  /** The chosen device could not be opened, and this is the default input. */
  fellBack: boolean
}

/** The device is gone, or another application holds it. */
const UNAVAILABLE_ERRORS = new Set(['OverconstrainedError', 'NotFoundError', 'NotReadableError', 'AbortError'])

export function withMicDevice(base: MediaTrackConstraints, deviceId?: string | null): MediaTrackConstraints {
  return isRealDeviceId(deviceId) ? { ...base, deviceId: { exact: deviceId } } : base
}

/** Opens the chosen microphone, or the default one when that is unavailable. Rejects when access is refused. */
export async function getUserMediaWithDeviceFallback(
  getUserMedia: (constraints: MediaStreamConstraints) => Promise<MediaStream>,
  base: MediaTrackConstraints,
  deviceId?: string | null,
): Promise<OpenedMicrophone> {
  try {
    return { stream: await getUserMedia({ audio: withMicDevice(base, deviceId) }), fellBack: false }
  } catch (error) {
    const isUnavailable = error instanceof Error && UNAVAILABLE_ERRORS.has(error.name)
    if (!isUnavailable || !isRealDeviceId(deviceId)) throw error
    return { stream: await getUserMedia({ audio: base }), fellBack: true }
  }
}
