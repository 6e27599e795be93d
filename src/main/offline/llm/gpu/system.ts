/** Where a computer keeps what a graphics back end needs, and whether it is there. */
import { existsSync, readdirSync } from 'node:fs'
import { release } from 'node:os'
import { dirname, join, posix, win32 } from 'node:path'
import { fileURLToPath } from 'node:url'
import { nvidiaQuery, type ProbedSystem, THIS_SYSTEM } from '@main/offline/hardware/probe'
import type { CudaBundlePresence } from '@shared/models/gpu'
import { SECOND } from '@shared/time/durations'

export interface GpuSystem extends ProbedSystem {
  env: NodeJS.ProcessEnv
  /** The version of the kernel. */
  release: string
  exists(path: string): boolean
  /** Empty when the folder can't be read. */
  listFolder(path: string): string[]
}

/** The oldest CUDA runtime that the language model can use. */
const MIN_CUDA_MAJOR = 12

const DRIVER_TIMEOUT_MS = 5 * SECOND
const CUDA_FOLDERS = ['/usr/local/cuda/lib64', '/usr/lib/x86_64-linux-gnu', '/usr/lib64', '/opt/cuda/lib64']
const VULKAN_LIBRARIES = ['/usr/lib/x86_64-linux-gnu', '/usr/lib64', '/usr/lib'].map((dir) => `${dir}/libvulkan.so.1`)
const MODULE_FOLDER_LEVELS = 8

/** The CUDA build of the inference library, for each platform that has one. */
const CUDA_BUILDS: Partial<Record<NodeJS.Platform, { build: string; library: string }>> = {
  win32: { build: 'win-x64-cuda', library: 'ggml-cuda.dll' },
  linux: { build: 'linux-x64-cuda', library: 'libggml-cuda.so' },
}

export const THIS_GPU_SYSTEM: GpuSystem = {
  ...THIS_SYSTEM,
  env: process.env,
  release: release(),
  exists: existsSync,
  listFolder(path) {
    try {
      return readdirSync(path)
    } catch {
      return []
    }
  },
}

/** The path of a usable CUDA runtime library. */
export function findCudartLibrary(system: GpuSystem): string | null {
  const { join: joinPath } = system.platform === 'win32' ? win32 : posix
  for (const folder of cudaFoldersOf(system)) {
    const name = system.listFolder(folder).find(isUsableCudartName)
    if (name) return joinPath(folder, name)
  }
  return null
}

/** Windows writes 12.0 as `cudart64_120.dll` or `cudart64_12.dll`. Linux adds the version behind `.so`, or nothing. */
export function isUsableCudartName(name: string): boolean {
  const token = Number(/^cudart64_(\d+)\.dll$/i.exec(name)?.[1])
  if (token) return (token >= 60 ? Math.floor(token / 10) : token) >= MIN_CUDA_MAJOR
  const [match, major] = /^libcudart\.so(?:\.(\d+)(?:\.\d+)*)?$/.exec(name) ?? []
  return match !== undefined && (major === undefined || Number(major) >= MIN_CUDA_MAJOR)
}

/** On Windows, our own copy of the loader lies in a folder of the search path. */
export function findVulkanLoader({ platform, env, exists }: GpuSystem): string | null {
  if (platform === 'linux') return VULKAN_LIBRARIES.find(exists) ?? null
  if (platform !== 'win32') return null
  const windows = env.WINDIR || 'C:\\Windows'
  const folders = [win32.join(windows, 'System32'), win32.join(windows, 'SysWOW64'), ...pathFoldersOf(env)]
  return folders.map((folder) => win32.join(folder, 'vulkan-1.dll')).find(exists) ?? null
}

function cudaFoldersOf({ platform, env }: GpuSystem): string[] {
  if (platform === 'linux') return CUDA_FOLDERS
  if (platform !== 'win32') return []
  return [...(env.CUDA_PATH ? [win32.join(env.CUDA_PATH, 'bin')] : []), ...pathFoldersOf(env)]
}

/** Of Windows. */
function pathFoldersOf(env: NodeJS.ProcessEnv): string[] {
  return (env.PATH ?? env.Path ?? '').split(';').flatMap((folder) => folder.trim() || [])
}

/** The environment of a program that uses Vulkan. The layers of overlays break one that has no window. */
export function vulkanEnv({ platform, env }: Pick<GpuSystem, 'platform' | 'env'>): NodeJS.ProcessEnv {
  return {
    ...env,
    ...(platform === 'win32' && { VK_LOADER_LAYERS_DISABLE: env.VK_LOADER_LAYERS_DISABLE ?? '~implicit~' }),
    VK_LOADER_DEBUG: env.VK_LOADER_DEBUG ?? 'none',
  }
}

/** Whether the CUDA build of the inference library lies beside the application. */
export function probeCudaBundlePresence({ platform, exists }: GpuSystem): CudaBundlePresence {
  const cuda = CUDA_BUILDS[platform]
  if (!cuda) return { bundlePresent: false, bundlePath: null, platformSupported: false }
  const { build, library } = cuda
  const bundlePath = findInModules(join('@node-llama-cpp', build, 'bins', build, library), exists)
  return { bundlePresent: bundlePath !== null, bundlePath, platformSupported: true }
}

/** A file of a package that the application ships. */
export function findInModules(file: string, exists: GpuSystem['exists'] = existsSync): string | null {
  let folder = dirname(fileURLToPath(import.meta.url))
  for (let level = 0; level <= MODULE_FOLDER_LEVELS; level++) {
    const path = join(folder, 'node_modules', file)
    if (exists(path)) return path
    folder = dirname(folder)
  }
  return null
}

export async function probeNvidiaDriverVersion({ platform, run }: ProbedSystem): Promise<string | null> {
  if (platform !== 'win32' && platform !== 'linux') return null
  const output = await run('nvidia-smi', nvidiaQuery('driver_version'), DRIVER_TIMEOUT_MS).catch(() => '')
  const line = output.trim().split('\n')[0]?.trim() ?? ''
  return /^\d+(\.\d+){1,2}$/.test(line) ? line : null
}

/** Returns -1, 0 or 1. A missing part, and one that is no number, counts as 0. */
export function compareDottedVersions(a: string, b: string): number {
  const [first, second] = [a, b].map((version) => version.split('.').map((part) => Number.parseInt(part, 10) || 0))
  for (let index = 0; index < Math.max(first?.length ?? 0, second?.length ?? 0); index++) {
    const difference = (first?.[index] ?? 0) - (second?.[index] ?? 0)
    if (difference !== 0) return Math.sign(difference)
  }
  return 0
}
