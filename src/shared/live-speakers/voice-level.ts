/** A quiet voice at arm's length from a laptop is above it, and the noise of its fan below. */
const VOICE_RMS = 0.006

/** Whether a short piece of 16-bit sound is loud enough to be somebody speaking. */
export function frameIsVoice(samples: Int16Array): boolean {
  let sum = 0
  for (const sample of samples) sum += (sample / 32_768) ** 2
  return Math.sqrt(sum / Math.max(1, samples.length)) >= VOICE_RMS
}
