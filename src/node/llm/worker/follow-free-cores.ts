import type { Llama } from 'node-llama-cpp'

const CHECK_INTERVAL_MS = 300
/** Of a core. Something small always runs. */
const TOLERANCE = 0.1

/**
 * The threads of llama.cpp spin while they wait for the slowest one, so a single thread more than there are free cores
 * makes a model twenty times slower. Their number may change with every token. Call it when the context exists, which
 * would otherwise never get more threads than there were at that moment.
 */
export function followFreeCores(llama: Llama, maxThreads: number, countFreeCores: () => number): void {
  const adjust = () => {
    llama.maxThreads = Math.min(maxThreads, Math.max(1, Math.floor(countFreeCores() + TOLERANCE)))
  }
  adjust()
  const timer = setInterval(adjust, CHECK_INTERVAL_MS)
  llama.onDispose.createListener(() => clearInterval(timer))
}
