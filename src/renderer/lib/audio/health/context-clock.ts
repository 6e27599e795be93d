import { errorMessage } from '@shared/errors'

/** About −120 dB: not silence to the browser, and less than one step of a 16-bit output. */
const KEEP_CLOCK_GAIN = 1e-6

/**
 * A context that plays only silence can run slower than real time while its window is minimised. This plays an
 * inaudible signal that no recording or meter hears, until the returned function is called.
 */
export function keepContextClock(context: AudioContext | null): () => void {
  if (!context || context.state === 'closed') return () => {}
  try {
    const source = new ConstantSourceNode(context)
    const gain = new GainNode(context, { gain: KEEP_CLOCK_GAIN })
    source.connect(gain).connect(context.destination)
    source.start()
    // None of the three throws for a started source, also a second time or on a closed context.
    return () => {
      source.stop()
      source.disconnect()
      gain.disconnect()
    }
  } catch (error) {
    console.warn('[Recording] capture: could not start the context clock keep-alive:', errorMessage(error))
    return () => {}
  }
}
