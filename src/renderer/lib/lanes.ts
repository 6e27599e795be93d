/** Blocks of a day that overlap stand side by side, each in a lane. */
export interface InLane {
  lane: number
  /** How many there are where the block stands. */
  lanes: number
}

/** Gives each block its lane. They come in order of their start. Returns those that overlap, also by way of others. */
export function assignLanes<Block extends InLane>(
  blocks: readonly Block[],
  startOf: (block: Block) => number,
  endOf: (block: Block) => number,
): Block[][] {
  const clusters: Block[][] = []
  let laneEnds: number[] = []
  for (const block of blocks) {
    const start = startOf(block)
    if (laneEnds.every((end) => end <= start)) {
      clusters.push([])
      laneEnds = []
    }
    const free = laneEnds.findIndex((end) => end <= start)
    block.lane = free < 0 ? laneEnds.length : free
    laneEnds[block.lane] = endOf(block)
    clusters.at(-1)?.push(block)
  }
  for (const cluster of clusters) {
    const lanes = 1 + Math.max(...cluster.map(({ lane }) => lane))
    for (const block of cluster) block.lanes = lanes
  }
  return clusters
}
