/** What a run of pictures says about a capture. */

const WINDOW_PROBE_REQUIRED_COUNT = 4
export const MAC_ENCODER_PROBE_REQUIRED_COUNT = 3

export type WindowProbeSample = 'uniform-black' | 'content' | 'grab-failed' | 'no-imagecapture'
export type MacEncoderProbeSample = 'uniform-black' | 'content'

/** A live capture that gives no frames counts as black, but a browser that can't read them back proves nothing. */
export function evaluateWindowCaptureProbes(
  samples: readonly WindowProbeSample[],
): 'healthy' | 'fallback' | 'inconclusive' | 'pending' {
  if (samples.includes('content')) return 'healthy'
  if (samples.includes('no-imagecapture')) return 'inconclusive'
  return samples.length >= WINDOW_PROBE_REQUIRED_COUNT ? 'fallback' : 'pending'
}

/** One black picture proves nothing: a recording may begin on a dark screen. */
export function evaluateMacEncoderProbes(
  samples: readonly MacEncoderProbeSample[],
): 'healthy' | 'fallback' | 'inconclusive' {
  if (samples.includes('content')) return 'healthy'
  return samples.length >= MAC_ENCODER_PROBE_REQUIRED_COUNT ? 'fallback' : 'inconclusive'
}
