/** What the download host publishes for NVIDIA cards, and when it is offered. */
import { readFileSync } from 'node:fs'
import { DownloadError, downloadText } from '@main/cloud/download'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { DOWNLOADS_PATH } from '@shared/cloud/downloads'
import { errorMessage } from '@shared/errors'
import { parseJson } from '@shared/json'
import type { NvidiaDetection, NvidiaOffer, NvidiaOfferRefusal } from '@shared/models/gpu'
import { parseJsonAs } from '@shared/schemas'
import * as z from 'zod'
import { compareDottedVersions, findInModules } from '../system'

export const CUDA_BUNDLE_BASE_URL = `${DOWNLOADS_PATH}/nvidia-acceleration`
/** Of the published bundles. Counts until a manifest was read. */
export const MIN_CUDA_BUNDLE_DRIVER = '580'

/** A plain relative path: it can't lead out of the folder that it is put into. */
export function isSafeBundlePath(path: string): boolean {
  // Backslashes and colons are refused because Windows reads them as separators and drive letters.
  // `..` counts only as a whole part: "a..b" passes, "a/../b" does not.
  return path !== '' && !/[\\:]|^\//.test(path) && !path.split('/').includes('..')
}

const byteCount = z.int().nonnegative()
const bundlePath = z.string().refine(isSafeBundlePath)

/**
 * Also used for the record of an installed bundle, so paths read from disk pass the same check as
 * published ones.
 */
export const bundleFiles = z.array(z.object({ path: bundlePath, size: byteCount }))

/**
 * The minimum driver must be digits and dots, as it is compared number by number. The digest must
 * be lower-case hex, because the installer compares it as plain text.
 */
const bundleManifest = z.object({
  kind: z.literal('quorvel-llm-cuda-bundle'),
  nodeLlamaCppVersion: z.string(),
  minDriverVersion: z.string().regex(/^\d+(\.\d+)*$/),
  archive: z.object({
    key: bundlePath.refine((key) => !key.endsWith('/')),
    url: z.url(),
    size: byteCount,
    sha256: z.string().regex(/^[0-9a-f]{64}$/),
  }),
  extractedSize: byteCount,
  files: bundleFiles,
})

export type CudaBundleManifest = z.infer<typeof bundleManifest>
export type BundleFile = CudaBundleManifest['files'][number]

/**
 * `not_published` is kept apart from `unreachable`: the host answered and has nothing for this
 * version, so the offer can give a different reason.
 */
export type PublishedCudaBundle =
  { kind: 'ok'; manifest: CudaBundleManifest } | { kind: 'not_published' } | { kind: 'unreachable'; error: string }

/**
 * Marks a manifest that arrived but was rejected. `fetchManifest` leaves a breadcrumb for these
 * and not for network trouble.
 */
class CudaBundleManifestError extends Error {
  override name = 'CudaBundleManifestError'
}

/**
 * Undefined until the first read. Null is not remembered as an answer: `??=` reads again on the
 * next call, while a version that was found is kept.
 */
let bindingVersion: string | null | undefined

/** The version of the inference library that the application ships. Null when it can't be read. */
export function getBindingVersion(): string | null {
  bindingVersion ??= readBindingVersion()
  return bindingVersion
}

/** Never rejects. */
export async function fetchManifest(version: string, baseUrl = CUDA_BUNDLE_BASE_URL): Promise<PublishedCudaBundle> {
  try {
    return { kind: 'ok', manifest: parseManifest(await downloadText(`${baseUrl}/${version}/manifest.json`), version) }
  } catch (error) {
    if (error instanceof DownloadError && error.code === 'http_error') {
      // Only 404 means that nothing is published. A 503, say, becomes "HTTP 503" and counts as
      // unreachable.
      return error.status === 404 ? { kind: 'not_published' } : { kind: 'unreachable', error: `HTTP ${error.status}` }
    }
    if (error instanceof CudaBundleManifestError) {
      addBreadcrumb({
        category: 'offline_gpu',
        level: 'warning',
        message: 'nvidia_accel_manifest_rejected',
        data: { error: error.message },
      })
    }
    return { kind: 'unreachable', error: errorMessage(error) }
  }
}

interface OfferFacts {
  platform: NodeJS.Platform
  arch: string
  isInstalled: boolean
  version: string | null
  nvidia: NvidiaDetection
  driverVersion: string | null
  /** Absent until it was fetched. */
  published?: PublishedCudaBundle
}

/** The first match wins. */
export function decideCudaBundleOffer(facts: OfferFacts): NvidiaOffer {
  const { platform, arch, isInstalled, version, nvidia, driverVersion, published } = facts
  const manifest = published?.kind === 'ok' ? published.manifest : null
  // Without a readable manifest the built-in minimum applies, so a driver can be judged before
  // anything is fetched.
  const minDriverVersion = manifest?.minDriverVersion ?? MIN_CUDA_BUNDLE_DRIVER
  const refuse = (reason: NvidiaOfferRefusal): NvidiaOffer => ({
    kind: 'unavailable',
    reason,
    driverVersion,
    minDriverVersion,
  })
  if (platform !== 'win32' || arch !== 'x64') return refuse('platform')
  // Comes before the checks of card and driver, so a bundle on disk stays "installed" even when
  // the driver can't be read.
  if (isInstalled) return { kind: 'installed' }
  if (!version) return refuse('version_unknown')
  // A missing driver version has two meanings: a card was detected but its driver stayed unknown,
  // or there is no card to speak of.
  if (!driverVersion) return refuse(nvidia === 'detected' ? 'driver_unknown' : 'no_nvidia')
  // Driver 552.22 against minimum 580 compares below zero and is refused. An equal version passes.
  if (compareDottedVersions(driverVersion, minDriverVersion) < 0) return refuse('driver_too_old')
  if (published?.kind === 'not_published') return refuse('not_published')
  // Covers both a failed fetch and one that has not been made yet.
  if (!manifest) return refuse('manifest_unreachable')
  return {
    kind: 'available',
    downloadBytes: manifest.archive.size,
    extractedBytes: manifest.extractedSize,
    driverVersion,
  }
}

function parseManifest(text: string, version: string): CudaBundleManifest {
  const manifest = parseJsonAs(bundleManifest, text)
  if (!manifest) throw new CudaBundleManifestError('The list of files for NVIDIA acceleration is damaged.')
  // The address already names the version; this catches a host that serves another version's
  // manifest there.
  if (manifest.nodeLlamaCppVersion !== version) {
    throw new CudaBundleManifestError(`The files are for version ${manifest.nodeLlamaCppVersion}, not ${version}.`)
  }
  return manifest
}

function readBindingVersion(): string | null {
  const path = findInModules('node-llama-cpp/package.json')
  const description = path && parseJson(readFileSync(path, 'utf8'))
  // When no package was found, `safeParse` gets a value without a version and fails without
  // throwing, which ends in null.
  return z.object({ version: z.string() }).safeParse(description).data?.version ?? null
}
