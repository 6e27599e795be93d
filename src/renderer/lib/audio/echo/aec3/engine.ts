/*
 * Starts a worker that runs the AEC3 canceller and connects it with the audio thread. The wasm is
 * compiled on the page and posted to a new worker, and the engine is handed out once that worker
 * has told its latency. Attaching then gives the worker and the audio node one end each of a
 * message channel, after which the page hears of statistics and failures alone. The start and the
 * attached engine take turns with the worker's two handler properties, so the later one replaces
 * the earlier.
 */
import aec3Url from 'wasm-url:aec3'
import { errorMessage } from '@shared/errors'
import { SECOND } from '@shared/time/durations'
import type { ToProcessor } from '../protocol'
import Aec3Worker from './aec3-worker?worker&inline'
import type { Aec3Stats, FromWorker, ToWorker } from './protocol'

const AEC3_START_TIMEOUT_MS = 3 * SECOND

type EngineWorker = Pick<Worker, 'postMessage' | 'terminate' | 'onmessage' | 'onerror'>

interface Callbacks {
  onFailure(message: string): void
  onStats(stats: Aec3Stats): void
}

export interface Aec3Engine {
  /** From then on frames travel between the audio thread and the worker directly. */
  attach(node: Pick<AudioWorkletNode, 'port'>, callbacks: Callbacks): void
  terminate(): void
}

/**
 * Holds the promise and not its result, so calls made while the compilation runs share it.
 */
let compiled: Promise<WebAssembly.Module> | undefined

/** Compiles once per page. After a failure the next call tries again. */
export function compileAec3Wasm(): Promise<WebAssembly.Module> {
  compiled ??= fetchAndCompile().catch((error) => {
    compiled = undefined
    throw error
  })
  return compiled
}

async function fetchAndCompile(): Promise<WebAssembly.Module> {
  const reply = await fetch(aec3Url).catch(failWith('aec3-wasm-fetch-failed'))
  if (!reply.ok) throw new Error(`aec3-wasm-fetch-failed: ${reply.status}`)
  // Compiling from bytes does not depend on the content type that the reply carries.
  return WebAssembly.compile(await reply.arrayBuffer()).catch(failWith('aec3-wasm-compile-failed'))
}

/**
 * The handler returns never, so a promise keeps its type behind `.catch(failWith(...))`.
 */
function failWith(code: string): (cause: unknown) => never {
  return (cause) => {
    throw new Error(`${code}: ${errorMessage(cause)}`, { cause })
  }
}

/** Resolves once the worker runs the canceller. When it rejects, no worker is left. */
export async function startAec3Engine({
  createWorker = (): EngineWorker => new Aec3Worker(),
  compile = compileAec3Wasm,
  timeoutMs = AEC3_START_TIMEOUT_MS,
} = {}): Promise<Aec3Engine> {
  const worker = createWorker()
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    const latencySamples = await new Promise<number>((resolve, reject) => {
      // A reply that comes after this has no effect, because the promise is already settled.
      timer = setTimeout(() => reject(new Error(`aec3-start-timeout: ${timeoutMs} ms`)), timeoutMs)
      listen(worker, (message) => {
        if (message.type === 'ready') resolve(message.latencySamples)
        if (message.type === 'failed') reject(new Error(`aec3-start-failed: ${message.message}`))
      })
      // The worker loads its script while the wasm compiles. An error in posting is also caught
      // here and ends the start.
      compile()
        .then((module) => worker.postMessage({ type: 'init', module } satisfies ToWorker))
        .catch(reject)
    })
    return runningEngine(worker, latencySamples)
  } catch (error) {
    worker.terminate()
    throw error
  } finally {
    clearTimeout(timer)
  }
}

function runningEngine(worker: EngineWorker, latencySamples: number): Aec3Engine {
  return {
    attach(node, { onFailure, onStats }) {
      let hasFailed = false
      // Takes the place of the listener from the start, whose promise is settled by now.
      listen(worker, (message) => {
        if (message.type === 'stats') onStats(message.stats)
        if (message.type !== 'failed' || hasFailed) return
        // Both sides hear of the first failure only; statistics are still passed on after it.
        hasFailed = true
        node.port.postMessage({ type: 'aec3-failed', message: message.message } satisfies ToProcessor)
        onFailure(message.message)
      })
      const { port1, port2 } = new MessageChannel()
      worker.postMessage({ type: 'connect', port: port1 } satisfies ToWorker, [port1])
      node.port.postMessage({ type: 'aec3-connect', port: port2, latencySamples } satisfies ToProcessor, [port2])
    },
    terminate: () => worker.terminate(),
  }
}

function listen(worker: EngineWorker, onMessage: (message: FromWorker) => void): void {
  worker.onmessage = ({ data }) => onMessage(data)
  // An uncaught error in the worker takes the same path as a failure that it reports itself.
  worker.onerror = ({ message }) => onMessage({ type: 'failed', message: `aec3-worker-error: ${message}` })
}
