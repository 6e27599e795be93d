/** Windows lets nothing be dropped on a program that runs as administrator, so the record page warns about it. */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { getShell } from '@main/shell'
import { runProgram } from '@node/processes/run'
import { errorMessage } from '@shared/errors'
import type { Platform } from '@shared/launch-values'
import { SECOND } from '@shared/time/durations'

interface ElevationStatus {
  isElevated: boolean
  reason: string
  detectionFailed: boolean
}

const HIGH_INTEGRITY_SID = 'S-1-16-12288'

let probe: Promise<ElevationStatus> | undefined

/** Asked once: the rights of a process never change. */
export async function isProcessElevated(): Promise<boolean> {
  probe ??= detectWindowsElevation(getShell().app.platform)
  return (await probe).isElevated
}

/** Never throws. A failed detection counts as not elevated, so that no warning is shown on a guess. */
export async function detectWindowsElevation(
  platform: Platform,
  systemRoot = process.env.SystemRoot ?? 'C:\\Windows',
): Promise<ElevationStatus> {
  const ordinary = (reason: string) => ({ isElevated: false, reason, detectionFailed: false })
  const unknown = (reason: string) => ({ isElevated: false, reason, detectionFailed: true })
  if (platform !== 'win32') return ordinary('Non-Windows platform — UIPI elevation gate does not apply.')

  const whoami = join(systemRoot, 'System32', 'whoami.exe')
  if (!existsSync(whoami)) return unknown(`whoami.exe not found at ${whoami} — elevation probe skipped.`)
  try {
    const { exitCode, stdout } = await runProgram(whoami, ['/groups', '/fo', 'csv', '/nh'], { timeoutMs: 5 * SECOND })
    if (exitCode !== 0) return unknown(`Elevation probe failed: exit code ${exitCode}`)
    if (!stdout.includes(HIGH_INTEGRITY_SID)) {
      return ordinary('Process token at Medium IL or below — drag-drop should work normally.')
    }
    const reason = `Process token contains High Mandatory Level SID (${HIGH_INTEGRITY_SID}). The launching shell was started with "Run as administrator", or the Quorvel binary itself was launched with elevation.`
    return { isElevated: true, reason, detectionFailed: false }
  } catch (error) {
    return unknown(`Elevation probe failed: ${errorMessage(error)}`)
  }
}
