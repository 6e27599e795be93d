/** Adds the sources into one channel. A channel merger would halve each of them when its output is mixed down. */
export function buildMonoSumGraph(
  context: BaseAudioContext,
  sources: readonly AudioNode[],
): { sum: GainNode; gains: GainNode[] } {
  const sum = new GainNode(context, {
    channelCount: 1,
    channelCountMode: 'explicit',
    channelInterpretation: 'speakers',
  })
  const gains = sources.map((source) => {
    const gain = new GainNode(context)
    source.connect(gain).connect(sum)
    return gain
  })
  return { sum, gains }
}
