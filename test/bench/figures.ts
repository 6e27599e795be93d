/** One measured figure, with the bound that we promise for it. */
export interface Figure {
  name: string
  value: number
  /** `×` for a ratio to a bare baseline that was measured in the same run. */
  unit: string
  atMost?: number
  atLeast?: number
  detail?: string
}

export function percentile(values: number[], share: number): number {
  const sorted = values.toSorted((a, b) => a - b)
  return sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * share))] ?? Number.NaN
}

export function median(values: number[]): number {
  return percentile(values, 0.5)
}

/** How long one run takes, in milliseconds. */
export async function time(run: () => unknown): Promise<number> {
  const start = performance.now()
  await run()
  return performance.now() - start
}

/** The medians of two measurements that take turns, so that a busy moment of the machine hits both alike. */
export async function compare(
  rounds: number,
  ours: () => Promise<number>,
  baseline: () => Promise<number>,
): Promise<{ ours: number; baseline: number; ratio: number }> {
  const ourValues: number[] = []
  const baselineValues: number[] = []
  for (let round = 0; round < rounds; round++) {
    ourValues.push(await ours())
    baselineValues.push(await baseline())
  }
  const result = { ours: median(ourValues), baseline: median(baselineValues) }
  return { ...result, ratio: result.ours / result.baseline }
}
