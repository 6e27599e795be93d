import { existsSync } from 'node:fs'
import { register } from 'node:module'
import { delimiter } from 'node:path'
import { pathToFileURL } from 'node:url'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { LlmBackendChoice } from '@shared/models/language-model'
import { getLlama, type Llama, LlamaLogLevel, NoBinaryFoundError } from 'node-llama-cpp'
import { CudaUnavailableError, type LlmCudaBundleSpec, type LlmCudaFailureStage } from '../protocol'

const log = createLogger('llama.cpp')

/** The binding imports its CUDA build under this name. */
const CUDA_PACKAGE = '@node-llama-cpp/win-x64-cuda'

interface BindingRequest {
  backend: LlmBackendChoice
  cudaBundle?: LlmCudaBundleSpec
  threadCount?: number
}

/** The binding can come up with another back end than the one asked for: compare `llama.gpu`. */
export async function openBinding({ backend, cudaBundle, threadCount }: BindingRequest): Promise<Llama> {
  if (cudaBundle) activateCudaBundle(cudaBundle)
  try {
    return await getLlama({
      gpu: backend === 'cpu' || (backend === 'auto' && !mayHaveGraphicsCard()) ? false : backend,
      build: 'never',
      skipDownload: true,
      progressLogs: false,
      maxThreads: threadCount,
      logLevel: LlamaLogLevel.warn,
      logger: (_level, message) => log.info(message.trim()),
    })
  } catch (error) {
    if (cudaBundle) throw new CudaUnavailableError('binding', errorMessage(error))
    if (!(error instanceof NoBinaryFoundError)) throw error
    throw new Error(
      `The language model's "${backend}" back end is not available on this computer. Choose another one in the Local Mode settings.`,
    )
  }
}

/** To find out that there is no card, the binding takes two seconds of a core. On Linux every driver makes a device. */
function mayHaveGraphicsCard(): boolean {
  return process.platform !== 'linux' || ['/dev/dri', '/dev/nvidia0', '/dev/dxg'].some((path) => existsSync(path))
}

export async function listDevices(llama: Llama): Promise<string[]> {
  return llama.getGpuDeviceNames().catch(() => [])
}

/** Returns null when the binding is what was asked for. */
export function findMismatch(
  asked: LlmBackendChoice,
  gpu: Llama['gpu'],
  deviceNames: string[],
): { stage: LlmCudaFailureStage; reason: string } | null {
  const loaded = gpu || 'cpu'
  if (asked !== 'auto' && asked !== loaded) {
    return { stage: 'wrong_backend', reason: `${asked} was asked for, but ${loaded} was loaded` }
  }
  if (gpu && deviceNames.length === 0) return { stage: 'no_devices', reason: `${gpu} lists no device` }
  return null
}

function activateCudaBundle({ packageEntry, binsDir }: LlmCudaBundleSpec): void {
  const entryUrl = JSON.stringify(pathToFileURL(packageEntry).href)
  const hook = `export const resolve = (name, context, next) => next(name === '${CUDA_PACKAGE}' ? ${entryUrl} : name, context)`
  try {
    register(`data:text/javascript,${encodeURIComponent(hook)}`)
    process.env.PATH = `${binsDir}${delimiter}${process.env.PATH ?? ''}`
  } catch (error) {
    throw new CudaUnavailableError('activate', errorMessage(error))
  }
}
