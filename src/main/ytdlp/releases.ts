/** The published versions of yt-dlp, and which of them to install. */
import { downloadText } from '@main/cloud/download'
import { createLogger } from '@node/log'
import { YTDLP_LATEST_PATH as LATEST_VERSION_ENDPOINT } from '@shared/cloud/downloads'
import { AppError, errorMessage } from '@shared/errors'
import { YTDLP_VERSION } from '@shared/models/engine-files'

export interface Releases {
  address: string
  /** The SHA-256 of each asset of `YTDLP_VERSION`. Later versions have only their release's own list. */
  pinnedHashes: Record<string, string>
}

export const PUBLISHED_RELEASES: Releases = {
  address: 'https://github.com/yt-dlp/yt-dlp/releases/download',
  pinnedHashes: {
    'yt-dlp.exe': '622ed48023cac1daa52a3bf3a6ac38f03514de214b5f0fa069389fd0f6d17e5c',
    'yt-dlp_macos': '57654854886d0398a798895aadf5173e2749fbb5e249b9f3728022ab376e11fb',
    'yt-dlp_linux': '249ddb058234276bc449b9cd9492aad9f133bda5923c61a9e39983ae114ef17d',
  },
}

const ASSETS: Record<string, string> = { win32: 'yt-dlp.exe', darwin: 'yt-dlp_macos', linux: 'yt-dlp_linux' }
/**
 * Lets `2099.01.01` and `2099.01.01.2` through, but neither `v2099.01.01` nor `2099.1.1`, as the
 * pattern is anchored at both ends.
 */
const VERSION_PATTERN = /^\d{4}\.\d{2}\.\d{2}(\.\d+)?$/

const log = createLogger('yt-dlp')

/**
 * Throws instead of returning a blank name, so a caller never goes on with an asset that does not
 * exist.
 */
export function getAssetName(platform: string): string {
  const name = ASSETS[platform]
  if (!name) throw new AppError('UNSUPPORTED_PLATFORM', `Unsupported platform: ${platform}`)
  return name
}

/** The version that the cloud service approves, or null. Never rejects. */
export async function resolveServerVersion(): Promise<string | null> {
  // The request and the parsing share one `try`, so a failed download and a reply that is not JSON
  // both end as null.
  try {
    const { version } = JSON.parse(await downloadText(LATEST_VERSION_ENDPOINT)) as { version?: unknown }
    if (typeof version === 'string' && VERSION_PATTERN.test(version.trim())) return version.trim()
    log.warn(`Ignoring malformed version from ${LATEST_VERSION_ENDPOINT}: ${JSON.stringify(version)}`)
  } catch (error) {
    log.warn(`Could not fetch server-approved version (using bundled floor): ${errorMessage(error)}`)
  }
  return null
}

/** The newest of the build's own version and these two. */
export function pickTarget(installed: string | undefined, approved: string | null): string {
  // Numeric collation compares runs of digits as numbers: `2099.01.01.10` beats `2099.01.01.9`,
  // which plain text order would reverse.
  const isNewer = (one: string, other: string) => one.localeCompare(other, 'en', { numeric: true }) > 0
  // Starting from `YTDLP_VERSION` makes it the lower limit. A missing tag is skipped, and a tie
  // keeps the value found first.
  return [installed, approved].reduce<string>((best, tag) => (tag && isNewer(tag, best) ? tag : best), YTDLP_VERSION)
}

/**
 * Each line reads as a digest, white space and a name. The whole last field must equal the name,
 * so asking for `yt-dlp_linux` does not return the digest of `yt-dlp_linux_aarch64`. Null means
 * that the list lacks the file.
 */
export function findExpectedHash(checksums: string, fileName: string): string | null {
  const lines = checksums.split('\n').map((line) => line.trim().split(/\s+/))
  return lines.find((fields) => fields.length > 1 && fields.at(-1) === fileName)?.[0]?.toLowerCase() ?? null
}
