import bridgeUrl from './aec3-bridge-worklet?worker&url'
import type { Aec3Engine } from './engine'

const contextAec3Engines = new WeakMap<BaseAudioContext, Set<Aec3Engine>>()
const pendingAec3Engines = new WeakMap<BaseAudioContext, Aec3Engine>()

/**
 * The engine starts before the bridge is added: a context keeps the first processor that it was given, so after a
 * failed start it must still be free for another canceller.
 */
export async function startAec3ForContext(context: BaseAudioContext): Promise<void> {
  const { startAec3Engine } = await import('./engine')
  const engine = await startAec3Engine()
  try {
    await context.audioWorklet.addModule(bridgeUrl)
  } catch (error) {
    engine.terminate()
    throw error
  }
  trackAec3Engine(context, engine)
  pendingAec3Engines.set(context, engine)
}

/** The engine ends when its context closes. */
function trackAec3Engine(context: BaseAudioContext, engine: Aec3Engine): void {
  const isKnown = contextAec3Engines.has(context)
  const engines = (contextAec3Engines.get(context) ?? new Set()).add(engine)
  contextAec3Engines.set(context, engines)
  const terminateIfClosed = () => {
    if (context.state !== 'closed') return
    for (const each of engines) each.terminate()
    engines.clear()
  }
  if (!isKnown) context.addEventListener('statechange', terminateIfClosed)
  // The recording may have been stopped while the engine started.
  terminateIfClosed()
}

export function takePendingAec3Engine(context: BaseAudioContext): Aec3Engine | undefined {
  const engine = pendingAec3Engines.get(context)
  pendingAec3Engines.delete(context)
  return engine
}
