const FULL_SCALE = 32_768

/** The mean absolute value of the samples from `start` to before `end`, from 0 to 1. */
export function meanLevel(pcm: Int16Array, start = 0, end = pcm.length): number {
  let sum = 0
  for (let index = start; index < end; index++) sum += Math.abs(pcm[index] ?? 0)
  return end > start ? sum / (end - start) / FULL_SCALE : 0
}
