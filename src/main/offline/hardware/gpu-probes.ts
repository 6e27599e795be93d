/** The programs that name the graphics adapter, for each platform in the order in which they are asked. */
import type { GpuInfo } from '@shared/models/hardware'
import { pickPreferredAdapter } from './adapters'
import { parseMacDisplays, SYSTEM_PROFILER_ARGS } from './mac-displays'
import { linesOf, nvidiaQuery, powerShellCommand } from './probe'

interface GpuProbe {
  command: string
  args: string[]
  /** Returns null when the program lists no adapter. */
  parse(output: string): GpuInfo | null
}

const NVIDIA_SMI: GpuProbe = {
  command: 'nvidia-smi',
  args: nvidiaQuery('name,memory.total'),
  parse(output) {
    const [name, vramMb] = linesOf(output)[0]?.split(',') ?? []
    return name ? { vendor: 'nvidia', name: name.trim(), vramGB: Number(vramMb) / 1024 || undefined } : null
  },
}

const POWERSHELL: GpuProbe = {
  command: 'powershell.exe',
  args: powerShellCommand('(Get-CimInstance Win32_VideoController).Name'),
  parse: (output) => pickPreferredAdapter(linesOf(output)),
}

/** For older Windows, and where a policy locks PowerShell. */
const WMIC: GpuProbe = {
  command: 'wmic',
  args: ['path', 'win32_VideoController', 'get', 'Name', '/format:list'],
  parse: (output) => pickPreferredAdapter(capturesOf(output, /^Name=(.*)/)),
}

const SYSTEM_PROFILER: GpuProbe = {
  command: 'system_profiler',
  args: SYSTEM_PROFILER_ARGS,
  parse: (output) => parseMacDisplays(output)[0] ?? null,
}

const LSPCI: GpuProbe = {
  command: 'lspci',
  args: [],
  parse: (output) => pickPreferredAdapter(parseLspciAdapters(output)),
}

export function gpuProbesFor(platform: NodeJS.Platform): GpuProbe[] {
  if (platform === 'win32') return [NVIDIA_SMI, POWERSHELL, WMIC]
  return platform === 'darwin' ? [SYSTEM_PROFILER] : [NVIDIA_SMI, LSPCI]
}

/** A line reads "00:02.0 VGA compatible controller: Intel Corporation …". */
export function parseLspciAdapters(output: string): string[] {
  return capturesOf(output, /^\S+ (?:VGA|3D|Display)[^:]*: (.+)/)
}

function capturesOf(output: string, pattern: RegExp): string[] {
  return linesOf(output).flatMap((line) => pattern.exec(line)?.[1] ?? [])
}
