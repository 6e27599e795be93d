/** Some Macs write black pictures without an error. So nothing is written until the encoded picture was looked at. */

import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'
import type { SlicedFile } from '../recorder/slices'
import { classifyFrameUniformBlack, computeFrameLumaStats } from './luma'
import { evaluateMacEncoderProbes, MAC_ENCODER_PROBE_REQUIRED_COUNT, type MacEncoderProbeSample } from './probes'
import { readPixels } from './still'

const MAC_ENCODER_PROBE_MIN_CHUNKS = 2
export const MAC_ENCODER_PROBE_MAX_CHUNKS = 6
const MAC_ENCODER_PROBE_MAX_BYTES = 100 * 2 ** 20

const SAMPLE_SIZE = { width: 64, height: 36 }
const SAMPLE_EVERY: Seconds = 0.25
const DECODE_LIMIT_MS: Milliseconds = 3 * SECOND

interface ProbeOptions {
  /** The slices are still held then, unless the probe has taken too long. */
  onBlack(): void
  /** A developer's switch: nothing is looked at. */
  isKnownBlack?: boolean
  sampleVideo?(slices: Blob[]): Promise<MacEncoderProbeSample[]>
}

/** Holds the file's first slices back until they show a picture. */
export function probeEncoder(
  file: SlicedFile,
  { onBlack, isKnownBlack, sampleVideo = sampleEncodedVideo }: ProbeOptions,
): void {
  // Set once and not reset, so a file is probed a single time however many slices follow.
  let isProbing = false

  // A `fallback` verdict leaves the slices held and hands over to `onBlack`; any other verdict
  // releases them. A video that cannot be decoded is judged on an empty list of samples.
  async function probe(slices: Blob[]): Promise<void> {
    if (isKnownBlack) return onBlack()
    const samples = await sampleVideo(slices).catch((error: unknown) => {
      console.warn('[ScreenRecorder][mac-encoder-probe] the video could not be decoded:', error)
      return []
    })
    if (evaluateMacEncoderProbes(samples) === 'fallback') onBlack()
    else file.releaseHeld()
  }

  file.hold((slices) => {
    const bytes = slices.reduce((sum, { size }) => sum + size, 0)
    // Checked before the probe is considered, so that a slow one cannot hold the slices back
    // without end. Four slices of 30 MiB make 120 MiB and are released before the sixth slice. A
    // probe already running is not cancelled.
    if (slices.length >= MAC_ENCODER_PROBE_MAX_CHUNKS || bytes >= MAC_ENCODER_PROBE_MAX_BYTES) {
      console.warn('[ScreenRecorder][mac-encoder-probe] no verdict in time; the video is kept unseen')
      recordingBreadcrumb('screen_recording_mac_encoder_probe_ceiling', { chunks: slices.length, bytes }, 'warning')
      file.releaseHeld()
    } else if (slices.length >= MAC_ENCODER_PROBE_MIN_CHUNKS && !isProbing) {
      isProbing = true
      // A copy, so that the probe's list stays as it is while more slices come in.
      void probe([...slices])
    }
  })
}

/** Plays the beginning of a video file unseen. */
export async function sampleEncodedVideo(slices: Blob[]): Promise<MacEncoderProbeSample[]> {
  const samples: MacEncoderProbeSample[] = []
  const address = URL.createObjectURL(new Blob(slices))
  const video = Object.assign(document.createElement('video'), { muted: true, src: address })
  const playing = new Promise<void>((resolve, reject) => {
    // Lets the first frame be sampled whatever its time. With frames at 0, 0.1, 0.2 and 0.3
    // seconds, those at 0 and 0.3 are taken.
    let sampledAt = Number.NEGATIVE_INFINITY
    function onFrame(_now: number, { mediaTime }: VideoFrameCallbackMetadata): void {
      if (mediaTime - sampledAt >= SAMPLE_EVERY) {
        sampledAt = mediaTime
        const stats = computeFrameLumaStats(readPixels(video, SAMPLE_SIZE))
        // A frame without stats counts as content, so it is no evidence of a black picture.
        samples.push(stats && classifyFrameUniformBlack(stats) ? 'uniform-black' : 'content')
      }
      // A frame callback fires once per request, so it must be requested again until there are
      // enough samples.
      if (samples.length >= MAC_ENCODER_PROBE_REQUIRED_COUNT) resolve()
      else video.requestVideoFrameCallback(onFrame)
    }
    video.requestVideoFrameCallback(onFrame)
    // A short video can end before that; the samples it gave are then used.
    video.onended = () => resolve()
    video.onerror = () => reject(video.error)
    video.play().catch(reject)
  })
  await settlesWithin(playing, DECODE_LIMIT_MS)
  video.pause()
  video.removeAttribute('src')
  // An object URL keeps its blob in memory until it is revoked.
  URL.revokeObjectURL(address)
  return samples
}
