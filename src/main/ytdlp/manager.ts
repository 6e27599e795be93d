/*
 * Supplies the path of a yt-dlp program, downloading it when the data folder has none. A copy
 * already there is returned at once while a shared background check compares its recorded version
 * and check time with the release to use. An install checks the download against a hash, swaps it
 * into place and only then writes the record beside it, which the next check reads. If the release
 * can't be reached and nothing is installed, a working system copy is used instead.
 */
import { existsSync } from 'node:fs'
import { chmod, mkdir, readFile, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { runInBackground } from '@main/background'
import { downloadFile, downloadText } from '@main/cloud/download'
import { writeWholeFile } from '@main/files/whole-file'
import { getShell, getUserDataDir } from '@main/shell'
import { createLogger } from '@node/log'
import { runProgram } from '@node/processes/run'
import { replaceFileInUse } from '@node/rename-with-retry'
import { AppError, errorCode, errorMessage } from '@shared/errors'
import { YTDLP_VERSION } from '@shared/models/engine-files'
import { parseJsonAs } from '@shared/schemas'
import { DAY, SECOND } from '@shared/time/durations'
import * as z from 'zod'
import { findExpectedHash, getAssetName, PUBLISHED_RELEASES, pickTarget, resolveServerVersion } from './releases'

const UPDATE_INTERVAL_MS = 7 * DAY
const SYSTEM_PROGRAM = 'yt-dlp'
/**
 * Only these failures allow the system's program. Others, such as `NO_CHECKSUM`, reach the caller,
 * so a failed verification is not hidden by a fallback.
 */
const UNREACHABLE_CODES = ['network', 'stalled', 'http_error', 'web_page']

const metaSchema = z.object({
  installedAt: z.string(),
  lastUpdateCheck: z.string(),
  installedVersion: z.string().optional(),
})

const log = createLogger('yt-dlp')

/** Installs yt-dlp in the data folder and keeps it up to date. */
export class YtdlpManager {
  private update: Promise<void> | null = null
  /**
   * Never reset once true, so later calls don't wait for the network. Their background checks
   * still try to install, and our own file wins as soon as it exists.
   */
  private usesSystemProgram = false

  constructor(private readonly releases = PUBLISHED_RELEASES) {}

  /** Returns the program to run: ours, or the system's while the release can't be reached. */
  async ensureInstalled(): Promise<string> {
    const isInstalled = existsSync(getBinaryPath())
    if (isInstalled || this.usesSystemProgram) {
      runInBackground('[yt-dlp] Background update check', () => this.updateIfNeeded())
      return isInstalled ? getBinaryPath() : SYSTEM_PROGRAM
    }
    try {
      await this.updateIfNeeded()
      return getBinaryPath()
    } catch (error) {
      if (!UNREACHABLE_CODES.includes(errorCode(error) ?? '')) throw error
      // Running the system's program proves that it is there. If that fails too, the caller gets
      // the first error, which tells why the install failed.
      const version = await getVersion(SYSTEM_PROGRAM).catch(() => Promise.reject(error))
      log.info(`The release can't be reached (${errorMessage(error)}); using the system's ${version}`)
      this.usesSystemProgram = true
      return SYSTEM_PROGRAM
    }
  }

  /** Calls at the same time share one check, since installs write the same file. */
  updateIfNeeded(): Promise<void> {
    // Cleared after failure as well as success, so a failed check is not handed to later callers.
    this.update ??= this.checkAndInstall().finally(() => {
      this.update = null
    })
    return this.update
  }

  private async checkAndInstall(): Promise<void> {
    // A record without its program counts for nothing, and neither does a program without a
    // readable record: both lead to a fresh install.
    const meta = existsSync(getBinaryPath()) ? await readMeta() : null
    if (!meta) return this.install(pickTarget(undefined, await resolveServerVersion()))

    const { installedVersion } = meta
    // The absolute difference makes a time in the future go stale too: a record stamped 30 days
    // ahead, after the clock was set back, is 30 days off and checked again. A date that can't be
    // parsed gives NaN, which also compares as not lately.
    const wasCheckedLately = Math.abs(Date.now() - Date.parse(meta.lastUpdateCheck)) <= UPDATE_INTERVAL_MS
    // A version other than `YTDLP_VERSION` is looked at on every call, however recent its last
    // check.
    if (installedVersion === YTDLP_VERSION && wasCheckedLately) return

    const target = pickTarget(installedVersion, await resolveServerVersion())
    if (target === installedVersion) return writeMeta({ ...meta, lastUpdateCheck: new Date().toISOString() })
    log.info(`Updating yt-dlp ${installedVersion ?? 'unknown'} -> ${target}`)
    await this.install(target)
  }

  private async install(version: string): Promise<void> {
    const { platform } = getShell().app
    const asset = getAssetName(platform)
    const listed = findExpectedHash(await downloadText(this.getDownloadUrl(version, 'SHA2-256SUMS')), asset)
    if (!listed) throw new AppError('NO_CHECKSUM', `The release ${version} of yt-dlp has no checksum for ${asset}`)
    // For `YTDLP_VERSION` a pinned hash takes precedence over the one published with the release;
    // the published one serves other versions and assets without a pin.
    const sha256 = (version === YTDLP_VERSION && this.releases.pinnedHashes[asset]) || listed

    const path = getBinaryPath()
    // The download is verified and made executable under this name, so a failure leaves the
    // program at `path` untouched.
    const partial = `${path}.tmp`
    await mkdir(dirname(path), { recursive: true })
    try {
      await downloadFile(this.getDownloadUrl(version, asset), partial, { sha256 })
      if (platform !== 'win32') await chmod(partial, 0o755)
      // It may be downloading for somebody. That copy goes with the next update.
      await replaceFileInUse(partial, path, `${path}.old`)
    } finally {
      await rm(partial, { force: true })
    }
    if (platform === 'darwin') await stripQuarantineMac(path)
    const now = new Date().toISOString()
    // Comes last, so an install that fails earlier keeps the old record and is tried again by a
    // later check.
    await writeMeta({ installedAt: now, lastUpdateCheck: now, installedVersion: version })
  }

  private getDownloadUrl(version: string, fileName: string): string {
    return `${this.releases.address}/${version}/${fileName}`
  }
}

export function getBinaryPath(): string {
  return join(getUserDataDir(), 'bin', getShell().app.platform === 'win32' ? 'yt-dlp.exe' : 'yt-dlp')
}

async function getVersion(program: string): Promise<string> {
  const { exitCode, stdout, stderr } = await runProgram(program, ['--version'], { timeoutMs: 10 * SECOND })
  if (exitCode !== 0) throw new AppError('YTDLP_FAILED', `Failed to get yt-dlp version: ${stderr.trim()}`)
  return stdout.trim()
}

function getMetaPath(): string {
  return join(dirname(getBinaryPath()), 'yt-dlp-meta.json')
}

async function readMeta() {
  // A missing or unreadable file becomes null here instead of an error.
  return parseJsonAs(metaSchema, await readFile(getMetaPath(), 'utf8').catch(() => null))
}

function writeMeta(meta: z.infer<typeof metaSchema>): Promise<void> {
  return writeWholeFile(getMetaPath(), JSON.stringify(meta, null, 2))
}

/** macOS refuses to start a downloaded program that carries this attribute. Never rejects. */
async function stripQuarantineMac(path: string): Promise<void> {
  const { exitCode, stderr } = await runProgram('xattr', ['-d', 'com.apple.quarantine', path], {
    timeoutMs: 10 * SECOND,
  }).catch((error: unknown) => ({ exitCode: null, stderr: errorMessage(error) }))
  // An attribute that was not there to remove is the wanted state, so it is not logged.
  if (exitCode === 0) log.info('Stripped com.apple.quarantine xattr')
  else if (!/No such xattr|ENOATTR/i.test(stderr)) log.warn(`Could not strip quarantine xattr (non-fatal): ${stderr}`)
}
