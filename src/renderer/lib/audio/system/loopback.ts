import { desktop, launchValues } from '@renderer/lib/desktop'
import { delay } from '@shared/time/delay'
import { UNPROCESSED } from '../microphone/open'
import { afterTrackStop } from '../release'

const RAW_SOUND = { ...UNPROCESSED, sampleRate: 48_000 }
const LISTING_INTERVAL_MS = 50
const LISTING_ATTEMPTS = 100

/** The browser's own capture of the computer's sound, or null. Stopping its track releases everything. */
export async function openLoopback(): Promise<MediaStream | null> {
  try {
    return await (launchValues.platform === 'linux' ? openLoopbackDevice() : openDisplaySound())
  } catch (error) {
    console.warn('[SystemAudio] the computer’s sound could not be opened:', error)
    return null
  }
}

async function openDisplaySound(): Promise<MediaStream | null> {
  // The request is refused without video.
  const options = { video: true, audio: RAW_SOUND, systemAudio: 'include' }
  const stream = await navigator.mediaDevices.getDisplayMedia(options)
  for (const track of stream.getVideoTracks()) {
    track.stop()
    stream.removeTrack(track)
  }
  return stream.getAudioTracks().length > 0 ? stream : null
}

/** On Linux a display capture has no sound. The main process adds an input device for as long as we hold it. */
async function openLoopbackDevice(): Promise<MediaStream> {
  const { label, leaseId } = await desktop.audio.acquireLoopbackDevice()
  const release = () => void desktop.audio.releaseLoopbackDevice(leaseId).catch(() => {})
  try {
    const deviceId = { exact: await findInput(label) }
    const stream = await navigator.mediaDevices.getUserMedia({ audio: { ...RAW_SOUND, deviceId } })
    for (const track of stream.getTracks()) afterTrackStop(track, release)
    return stream
  } catch (error) {
    release()
    throw error
  }
}

/** The browser learns of a new device a moment after it exists. */
async function findInput(label: string): Promise<string> {
  for (let attempt = 0; attempt < LISTING_ATTEMPTS; attempt++) {
    const devices = await navigator.mediaDevices.enumerateDevices()
    const input = devices.find((device) => device.kind === 'audioinput' && device.label === label)
    if (input) return input.deviceId
    await delay(LISTING_INTERVAL_MS)
  }
  throw new Error(`The browser does not list "${label}"`)
}
