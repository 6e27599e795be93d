import { readFile } from 'node:fs/promises'
import { createLogger } from '@node/log'
import { CORE_PROBE_TIMEOUT_MS, classifyProbeFailure, linesOf, type ProbedSystem, powerShellCommand } from './probe'

const log = createLogger('physical-core-detection')

/** Returns null when the count cannot be read. */
export async function probePhysicalCores({ platform, run }: ProbedSystem): Promise<number | null> {
  const count = (command: string, args: string[]) => run(command, args, CORE_PROBE_TIMEOUT_MS).then(parseCoreCount)
  try {
    if (platform === 'darwin') return await count('sysctl', ['-n', 'hw.physicalcpu'])
    if (platform !== 'win32') return countLinuxCores(await readFile('/proc/cpuinfo', 'utf8'))
    return await count('powershell.exe', powerShellCommand('(Get-CimInstance Win32_Processor).NumberOfCores')).catch(
      () => count('wmic', ['cpu', 'get', 'NumberOfCores', '/format:list']),
    )
  } catch (error) {
    log.warn(`The probe failed: ${classifyProbeFailure(error)}`)
    return null
  }
}

/** Adds up one figure for each processor package. */
function parseCoreCount(output: string): number | null {
  const counts = linesOf(output).map((line) => Number(/^(?:NumberOfCores=)?(\d+)$/.exec(line)?.[1] ?? 0))
  return counts.reduce((sum, count) => sum + count, 0) || null
}

/** The threads of one core share their package and core ids. ARM lists neither, and has one thread for each core. */
export function countLinuxCores(cpuInfo: string): number | null {
  const cores = cpuInfo.split('\n\n').flatMap((block) => {
    const field = (name: string) => new RegExp(`^${name}\\s*: (\\d+)`, 'm').exec(block)?.[1]
    const processor = field('processor')
    return processor === undefined ? [] : `${field('physical id')}:${field('core id') ?? processor}`
  })
  return new Set(cores).size || null
}
