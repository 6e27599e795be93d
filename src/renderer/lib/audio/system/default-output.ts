/*
 * Finds the default audio output, names it, and tells a listener when it changes. The watcher
 * holds the last known output as a promise and chains each check onto it, so checks run one after
 * another, each against the result of the one before.
 */
import { desktop } from '@renderer/lib/desktop'
import type { Unsubscribe } from '@shared/events'
import { COMMUNICATIONS_DEVICE_ID, DEFAULT_DEVICE_ID } from '../devices/inputs'
import { withoutAliasPrefix } from '../devices/labels'

type Devices = Pick<MediaDevices, 'enumerateDevices' | 'addEventListener' | 'removeEventListener'>

interface DefaultOutput {
  key: string
  label: string
}

async function readDefaultOutput(devices: Devices): Promise<DefaultOutput | null> {
  const output = (await listOutputs(devices)).find(({ deviceId }) => deviceId === DEFAULT_DEVICE_ID)
  // Labels can be empty, for instance before media access is granted; the group then identifies
  // the device.
  const key = output?.label || output?.groupId
  return key ? { key, label: withoutAliasPrefix(output.label) } : null
}

/** On Windows the browser's loopback stays on the output that was the default when it was opened. */
export function watchDefaultOutput(
  onChange: (change: { from: string | null; to: string }) => void,
  devices: Devices = navigator.mediaDevices,
): Unsubscribe {
  if (!devices) return () => {}
  let known = readDefaultOutput(devices)
  let timer: ReturnType<typeof setTimeout> | undefined
  let isStopped = false

  async function check(previous: DefaultOutput | null): Promise<DefaultOutput | null> {
    const current = await readDefaultOutput(devices)
    // Stopping may happen during the read, so it is checked afterwards. With no default to be
    // found, the previous one stays the basis for comparison.
    if (isStopped || !current || current.key === previous?.key) return previous
    try {
      onChange({ from: previous?.label ?? null, to: current.label })
    } catch (error) {
      // Uncaught, the error would reject `known`, and no later check would run.
      console.warn('[DefaultOutput] change handler threw:', error)
    }
    return current
  }

  function onDeviceChange(): void {
    clearTimeout(timer)
    // Devices tend to change in bursts; each event restarts the wait, so one check follows the
    // last.
    timer = setTimeout(() => {
      known = known.then(check)
    }, 750)
  }

  devices.addEventListener('devicechange', onDeviceChange)
  return () => {
    isStopped = true
    clearTimeout(timer)
    devices.removeEventListener('devicechange', onDeviceChange)
  }
}

/** The name of the output whose sound is recorded as the computer's, or null. Never rejects. */
export async function defaultOutputDeviceName(devices: Devices = navigator.mediaDevices): Promise<string | null> {
  const known = await desktop.audio.getDefaultDeviceNames().catch(() => null)
  if (known?.output) return known.output
  const outputs = await listOutputs(devices)
  // Without a default entry, the first output that isn't the communications alias is taken.
  const output =
    outputs.find(({ deviceId }) => deviceId === DEFAULT_DEVICE_ID) ??
    outputs.find(({ deviceId }) => deviceId !== COMMUNICATIONS_DEVICE_ID)
  return withoutAliasPrefix(output?.label ?? '') || null
}

async function listOutputs(devices: Devices): Promise<MediaDeviceInfo[]> {
  try {
    return (await devices.enumerateDevices()).filter(({ kind }) => kind === 'audiooutput')
  } catch {
    // An empty list lets both callers end in null instead of rejecting.
    return []
  }
}
