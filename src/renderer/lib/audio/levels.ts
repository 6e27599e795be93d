/** The RMS of the analyser's latest samples. Not a number as soon as one of them is not finite. */
function floatRms(analyser: Pick<AnalyserNode, 'getFloatTimeDomainData'>, samples: Float32Array<ArrayBuffer>): number {
  analyser.getFloatTimeDomainData(samples)
  // A recording reads some 100,000 samples a second here, so nothing is checked inside the loop.
  let squares = 0
  for (let at = 0; at < samples.length; at++) squares += (samples[at] ?? 0) ** 2
  return Number.isFinite(squares) ? Math.sqrt(squares / samples.length) : Number.NaN
}

/** The RMS of the analyser's latest samples as bytes, from 0 to 1. Exactly 0 for digital silence. */
export function readAnalyserRms(
  analyser: Pick<AnalyserNode, 'getByteTimeDomainData'>,
  samples: Uint8Array<ArrayBuffer>,
): number {
  analyser.getByteTimeDomainData(samples)
  let squares = 0
  for (const sample of samples) squares += (sample - 128) ** 2
  return Math.sqrt(squares / samples.length) / 128
}

/** Listens to a node without changing what it feeds. */
export class LevelMeter {
  readonly analyser: AnalyserNode
  readonly #samples: Float32Array<ArrayBuffer>

  constructor(input: AudioNode, windowSamples = 4096) {
    this.analyser = new AnalyserNode(input.context, { fftSize: windowSamples })
    this.#samples = new Float32Array(windowSamples)
    input.connect(this.analyser)
  }

  readRms(): number {
    return floatRms(this.analyser, this.#samples)
  }
}
