/** A capture can run without an error and give nothing but black. */

import { delay } from '@shared/time/delay'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { FrameGrabUnsupportedError } from './frame-grab'
import { classifyFrameBlack, classifyFrameUniformBlack, computeFrameLumaStats } from './luma'
import { evaluateWindowCaptureProbes, type WindowProbeSample } from './probes'
import { readFramePixels } from './still'

const WINDOW_REPROBE_INTERVAL_MS: Milliseconds = 10 * SECOND
const FIRST_CHECK_MS: Milliseconds = 1200
const FIRST_PROBE_MS: Milliseconds = 900
const PROBE_INTERVAL_MS: Milliseconds = 700
const MAX_GRABS = 4
const SAMPLE_SIZE = { width: 64, height: 36 }

type ReadSample = () => Promise<WindowProbeSample>

/** Whether the picture is black soon after the start, or can't be read at all. False when the signal aborts. */
export async function isBlackAtStart(track: MediaStreamTrack, signal: AbortSignal): Promise<boolean> {
  await delay(FIRST_CHECK_MS, signal)
  for (let attempt = 1; !signal.aborted; attempt++) {
    try {
      return classifyFrameBlack(await readFramePixels(track, SAMPLE_SIZE))
    } catch (error) {
      if (attempt === MAX_GRABS) {
        console.warn('[ScreenRecorder][black-probe] no frame could be read:', error)
        return !signal.aborted
      }
      // On a busy computer the encoder's start can hold the frames back for seconds.
      await delay(PROBE_INTERVAL_MS, signal)
    }
  }
  return false
}

export async function sampleTrack(track: MediaStreamTrack): Promise<WindowProbeSample> {
  try {
    const stats = computeFrameLumaStats(await readFramePixels(track, SAMPLE_SIZE))
    if (!stats) return 'grab-failed'
    return classifyFrameUniformBlack(stats) ? 'uniform-black' : 'content'
  } catch (error) {
    return error instanceof FrameGrabUnsupportedError ? 'no-imagecapture' : 'grab-failed'
  }
}

/** Takes about three seconds when the answer is `fallback`. */
export async function probeWindowPicture(
  readSample: ReadSample,
  signal: AbortSignal,
): Promise<'healthy' | 'fallback' | 'inconclusive'> {
  const samples: WindowProbeSample[] = []
  await delay(FIRST_PROBE_MS, signal)
  while (!signal.aborted) {
    samples.push(await readSample())
    const verdict = evaluateWindowCaptureProbes(samples)
    if (verdict !== 'pending') return verdict
    await delay(PROBE_INTERVAL_MS, signal)
  }
  return 'inconclusive'
}

/** Until the signal aborts. A window that is minimised, for example, turns black: each time is told once. */
export async function watchForBlackPicture(
  readSample: ReadSample,
  onBlack: (sample: WindowProbeSample) => void,
  signal: AbortSignal,
): Promise<void> {
  let hasTold = false
  for (;;) {
    await delay(WINDOW_REPROBE_INTERVAL_MS, signal)
    if (signal.aborted) return
    const sample = await readSample()
    if (sample === 'no-imagecapture') continue
    const isBlack = sample !== 'content'
    if (isBlack && !hasTold && !signal.aborted) onBlack(sample)
    hasTold = isBlack
  }
}
