/** A whole number from `base` to `base + spread`, so that polls of many computers do not arrive together. */
export function jitter(base: number, spread: number): number {
  const [random = 0] = crypto.getRandomValues(new Uint32Array(1))
  return wholeOrZero(base) + Math.floor((random / 2 ** 32) * (wholeOrZero(spread) + 1))
}

function wholeOrZero(value: number): number {
  return Number.isFinite(value) && value > 0 ? Math.floor(value) : 0
}
