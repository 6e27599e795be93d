/** Whether the person allows crash and error reports. A file, because it must be known without the database. */

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { writeWholeFileSync } from '@main/files/whole-file'
import { getUserDataDir } from '@main/shell'
import { createLogger } from '@node/log'
import { errorCode, errorMessage } from '@shared/errors'
import { parseJsonAs } from '@shared/schemas'
import * as z from 'zod'

const log = createLogger('diagnostics-consent')

const storedChoice = z.object({ crashReports: z.boolean() })

let choice: { path: string; enabled: boolean } | null = null

export function isCrashReportingEnabled(): boolean {
  const path = consentPath()
  if (choice?.path !== path) choice = { path, enabled: readChoice(path) }
  return choice.enabled
}

/** The choice holds for this run even when it cannot be saved. */
export function setCrashReportingEnabled(enabled: boolean): { ok: true } | { ok: false; error: string } {
  choice = { path: consentPath(), enabled }
  try {
    writeWholeFileSync(choice.path, JSON.stringify({ crashReports: enabled }))
    log.info(`crash and error reports ${enabled ? 'ON' : 'OFF'}`)
    return { ok: true }
  } catch (error) {
    log.warn('could not save the choice:', errorMessage(error))
    return { ok: false, error: errorMessage(error) }
  }
}

function consentPath(): string {
  return join(getUserDataDir(), 'diagnostics-consent.json')
}

/** On until somebody chooses. A file that is there but cannot be read may have held a no. */
function readChoice(path: string): boolean {
  try {
    return parseJsonAs(storedChoice, readFileSync(path, 'utf8'))?.crashReports ?? false
  } catch (error) {
    return errorCode(error) === 'ENOENT'
  }
}
