import { type AudioInputDevice, COMMUNICATIONS_DEVICE_ID, DEFAULT_DEVICE_ID, isRealDeviceId } from './inputs'
import { withoutAliasPrefix } from './labels'

type Device = Pick<MediaDeviceInfo, 'kind' | 'deviceId' | 'groupId' | 'label'>

/**
 * Windows has a second default input, for calls. Returns it when a meeting records the plain default and that is
 * another device: the person probably speaks into the one that the call uses.
 */
export function findCommunicationsMicOffer(
  devices: readonly Device[],
  { usingSystemDefault, liveMicLabel }: { usingSystemDefault: boolean; liveMicLabel?: string | null },
): AudioInputDevice | null {
  const inputs = devices.filter(({ kind }) => kind === 'audioinput')
  const forCalls = inputs.find(({ deviceId }) => deviceId === COMMUNICATIONS_DEVICE_ID)
  if (!usingSystemDefault || !forCalls) return null

  const name = withoutAliasPrefix(forCalls.label)
  const isInGroup = ({ groupId }: Device) => groupId !== '' && groupId === forCalls.groupId
  const plainDefault = inputs.find(({ deviceId }) => deviceId === DEFAULT_DEVICE_ID)
  if (!name || withoutAliasPrefix(liveMicLabel ?? '') === name) return null
  if (plainDefault && (isInGroup(plainDefault) || withoutAliasPrefix(plainDefault.label) === name)) return null

  const realInputs = inputs.filter(({ deviceId }) => isRealDeviceId(deviceId))
  const { deviceId } = realInputs.find(({ label }) => label === name) ?? realInputs.find(isInGroup) ?? forCalls
  return { deviceId, label: name }
}
