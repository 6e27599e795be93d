/** On macOS only the copy from our website may update itself, never one from the store or one signed by others. */
import { existsSync } from 'node:fs'
import { runProgram } from '@node/processes/run'
import { errorMessage } from '@shared/errors'
import type { Platform } from '@shared/launch-values'
import { SECOND } from '@shared/time/durations'

export const WEBSITE_BUNDLE_ID = 'com.quorvel.desktop'
const CODESIGN_TIMEOUT_MS = 5 * SECOND

export type BundleVerdict = { bundlePath: string | null } & (
  | { kind: 'ours' }
  | { kind: 'other-copy'; identifier: string | null; teamId: string | null; masReceipt: boolean }
  | { kind: 'unknown'; reason: string }
)

interface BundleCheck {
  platform: Platform
  appPath: string
  /** Null for a copy that was packaged without a signing team. */
  ourTeamId: string | null
  exists?(path: string): boolean
  readSignature?(bundlePath: string): Promise<string>
}

export async function checkInstalledBundle(check: BundleCheck): Promise<BundleVerdict> {
  const { platform, appPath, ourTeamId, exists = existsSync, readSignature = readCodesignInfo } = check
  if (platform !== 'darwin') return { kind: 'ours', bundlePath: null }
  const bundlePath = /^.*?\.app(?=\/|$)/.exec(appPath)?.[0]
  if (!bundlePath) return { kind: 'unknown', bundlePath: null, reason: 'no .app in the app path' }

  const masReceipt = exists(`${bundlePath}/Contents/_MASReceipt`)
  let signature = ''
  try {
    signature = await readSignature(bundlePath)
  } catch (error) {
    if (!masReceipt) return { kind: 'unknown', bundlePath, reason: `codesign failed: ${errorMessage(error)}` }
  }
  const identifier = /^Identifier=(\S+)/m.exec(signature)?.[1] ?? null
  const teamId = /^TeamIdentifier=(?!not set)(\S+)/m.exec(signature)?.[1] ?? null
  const isForeign = (identifier && identifier !== WEBSITE_BUNDLE_ID) || (teamId && ourTeamId && teamId !== ourTeamId)
  if (masReceipt || isForeign) return { kind: 'other-copy', bundlePath, identifier, teamId, masReceipt }
  return identifier ? { kind: 'ours', bundlePath } : { kind: 'unknown', bundlePath, reason: 'no signing identifier' }
}

async function readCodesignInfo(bundlePath: string): Promise<string> {
  const args = ['-dv', '--verbose=2', bundlePath]
  const { stdout, stderr, exitCode } = await runProgram('/usr/bin/codesign', args, { timeoutMs: CODESIGN_TIMEOUT_MS })
  const text = stdout + stderr
  if (!text.includes('Identifier=')) throw new Error(text.trim() || `codesign exited ${exitCode}`)
  return text
}
