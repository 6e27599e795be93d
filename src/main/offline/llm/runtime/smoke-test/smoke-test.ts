/** A digest proves that a download is the published file. This proves that it is a model of the promised kind. */
import { existsSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { MIN_QWEN3_CONTEXT_SIZE, processorBackend } from '../service/load-settings'
import type { ServiceDeps } from '../service/model-loader'
import { LlmWorkerClient } from '../service/worker-client'
import { findGgufProblem, findOnnxProblem, findTokenListProblem, findWhisperProblem, HEAD_BYTES } from './file-heads'

export class ModelSmokeTestError extends Error {
  override name = 'ModelSmokeTestError'
}

/** Rejects when the file does not pass. `signal` ends the load of a language model. */
export type ModelSmokeTest = (path: string, kind: string, signal?: AbortSignal) => Promise<void>

type WorkerChoice = Omit<ServiceDeps, 'modelPath'>

export function createModelSmokeTest(worker: WorkerChoice = {}): ModelSmokeTest {
  return async (path, kind, signal) => {
    if (!existsSync(path)) throw new ModelSmokeTestError(`model file missing at smoke-test time: ${path}`)
    if (kind === 'llm') return loadOnce(path, worker, signal)
    const problem = pickHeadCheck(path, kind)(await readHead(path))
    if (problem) throw new ModelSmokeTestError(problem)
  }
}

function pickHeadCheck(path: string, kind: string): (head: Buffer) => string | null {
  switch (kind) {
    case 'transcription':
      return findWhisperProblem
    case 'diarization':
      return findOnnxProblem
    case 'speech-llm':
      return findGgufProblem
    case 'streaming-asr':
      return /\.txt(\.part)?$/i.test(path) ? findTokenListProblem : findOnnxProblem
    default:
      throw new ModelSmokeTestError(`no smoke test defined for model kind '${kind}'`)
  }
}

async function readHead(path: string): Promise<Buffer> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0)
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}

/** In a worker of its own and on the processor, so that a model in use keeps the graphics card. */
async function loadOnce(modelPath: string, { workerPath, loadTimeoutMs }: WorkerChoice, signal?: AbortSignal) {
  signal?.throwIfAborted()
  const client = new LlmWorkerClient(workerPath)
  const cancel = () => void client.dispose(signal?.reason)
  signal?.addEventListener('abort', cancel)
  try {
    await client.load(
      {
        modelPath,
        backend: processorBackend(),
        gpuLayers: { kind: 'cpu' },
        threadCount: 1,
        useMmap: true,
        contextBudget: { kind: 'fixed', size: MIN_QWEN3_CONTEXT_SIZE },
        fitContextSize: MIN_QWEN3_CONTEXT_SIZE,
        warmupEnabled: false,
      },
      loadTimeoutMs,
    )
  } finally {
    signal?.removeEventListener('abort', cancel)
    await client.dispose()
  }
}
