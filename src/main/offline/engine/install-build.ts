/** The steps that install one build of the engine. */
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { DownloadError, downloadFile, downloadText } from '@main/cloud/download'
import { getShell } from '@main/shell'
import { createLogger } from '@node/log'
import { DOWNLOADS_PATH } from '@shared/cloud/downloads'
import { errorCode } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { fillMainString } from '@shared/main-strings'
import type { EngineProgress, EngineVariant } from '@shared/models/engine'
import { SILERO_GGML } from '@shared/models/engine-files'
import { clearWhisperBackendActive } from './backend'
import { getDownloadUrl, getPinnedEngineVersion, PINNED_DIGESTS } from './builds'
import { assertProcessorSupported, verifyStagedBinary } from './health'
import { writeMeta } from './meta'
import { getBinDir, listFolder } from './paths'
import { extractZip, promoteStaging, type StagedEngine } from './staging'
import { stageMacEngine } from './whisper-cli-mac-bundled'

interface InstallSteps {
  signal: AbortSignal
  onProgress(progress: EngineProgress): void
  /** Resolves when no transcription uses the installed files. */
  whenUnused(): Promise<void>
}

const PROGRESS_INTERVAL_MS = 200

const log = createLogger('whisper-engine')

/** The engine that is installed stays as it is unless every step succeeds. Rejects with a sentence to show. */
export async function installBuild(variant: EngineVariant, steps: InstallSteps): Promise<void> {
  const { platform } = getShell().app
  // The `metal` build has no address; null is what sends it to `stageMacEngine` below.
  const address = variant === 'metal' ? null : getDownloadUrl(variant)
  // Stands before the `try`, so an unsuitable processor is refused before any folder is touched or
  // any byte downloaded.
  if (platform === 'linux') await assertProcessorSupported()
  try {
    // An install that was cut off may have left files here, and they must not be promoted together
    // with this build.
    await removeInstallLeftovers()
    await mkdir(getWorkDir(), { recursive: true })
    const stagingDir = join(getWorkDir(), 'staging')
    const origin = address ? await stageBuild(address, stagingDir, steps) : await stageMacEngine(stagingDir, steps)
    await stageSileroModel(stagingDir, steps.signal)

    // The wait comes after the downloads and checks, so transcriptions can go on during the slow
    // part. No `await` follows within this block, so no other callback gets a turn between moving
    // the files and recording their version.
    await steps.whenUnused()
    promoteStaging(stagingDir, join(getWorkDir(), 'replaced'))
    writeMeta(origin.version, variant, origin.bundleVersion)
    // The remembered backend was seen with the replaced build and may not hold for the new one.
    clearWhisperBackendActive()
  } catch (error) {
    throw explain(error)
  } finally {
    // Runs after success too, and takes the ZIP, the staging folder and the replaced files with
    // it. As it never rejects, it can't hide the error thrown above.
    await removeInstallLeftovers()
  }
}

/** Never rejects: on Windows a replaced program can't be deleted while it still runs. */
export async function removeInstallLeftovers(): Promise<void> {
  await rm(getWorkDir(), { recursive: true, force: true }).catch((error: unknown) =>
    log.warn('the files of an install could not be removed:', error),
  )
}

async function stageBuild(
  address: string,
  stagingDir: string,
  { signal, onProgress }: InstallSteps,
): Promise<StagedEngine> {
  const zipPath = join(getWorkDir(), 'engine.zip')
  // Without `totalBytes` the phase counts as complete, so `report('extracting', sizeBytes)` shows
  // 100 percent. `report('downloading', 0)` would divide 0 by 0, hence the test for zero. With 50
  // of 200 bytes the result is 25.
  const report = (phase: EngineProgress['phase'], receivedBytes: number, totalBytes = receivedBytes) =>
    onProgress({
      phase,
      percent: totalBytes ? Math.round((100 * receivedBytes) / totalBytes) : 0,
      receivedBytes,
      totalBytes,
    })

  let reportedAt = performance.now()
  function reportDownload(receivedBytes: number, totalBytes: number) {
    // Drops updates that come within 200 ms of the last one sent. The final one may be lost this
    // way, but the `extracting` report that follows carries the full size.
    if (performance.now() - reportedAt < PROGRESS_INTERVAL_MS) return
    reportedAt = performance.now()
    report('downloading', receivedBytes, totalBytes)
  }

  report('downloading', 0)
  // The arguments are evaluated first, so for an address without a pinned digest the checksum is
  // fetched before the ZIP. If it can't be read, the ZIP is never requested.
  const { sizeBytes } = await downloadFile(address, zipPath, {
    signal,
    sha256: PINNED_DIGESTS[address] ?? (await downloadDigest(address, signal)),
    onProgress: reportDownload,
  })
  report('extracting', sizeBytes)
  await extractZip(zipPath, stagingDir)
  report('verifying', sizeBytes)
  // The program has to run from the staging folder before `installBuild` lets it replace the
  // installed one.
  await verifyStagedBinary(stagingDir)
  return { version: getPinnedEngineVersion() }
}

/** The model that finds speech, unless it is here or came with the engine. */
async function stageSileroModel(stagingDir: string, signal: AbortSignal): Promise<void> {
  const { name, sha256 } = SILERO_GGML
  // Looks for the exact file name, so a model with another name doesn't count. A missing one is
  // put into staging and moves into place together with the engine.
  if ([getBinDir(), stagingDir].some((folder) => listFolder(folder).includes(name))) return
  await downloadFile(`${DOWNLOADS_PATH}/silero/${name}`, join(stagingDir, name), { signal, sha256 })
}

async function downloadDigest(address: string, signal: AbortSignal): Promise<string> {
  // The text must begin with exactly 64 lowercase hex digits; a file name after them is ignored.
  const digest = (await downloadText(`${address}.sha256`, { signal })).match(/^[0-9a-f]{64}\b/)?.[0]
  if (!digest) throw new Error(FAILURE_SENTENCES.speechEngineUnchecked)
  return digest
}

function explain(cause: unknown): unknown {
  if (cause instanceof DownloadError && cause.code === 'http_error') {
    const fallback = fillMainString(FAILURE_SENTENCES.speechEngineNotDownloaded, { status: cause.status ?? '' })
    // The server's own explanation is used for a 404 only. A 503, for example, gives the general
    // sentence with the status filled in.
    return new Error(cause.status === 404 ? (cause.explanation ?? fallback) : fallback, { cause })
  }
  if (errorCode(cause) === 'ENOSPC') {
    return new Error(FAILURE_SENTENCES.speechEngineNoRoom, { cause })
  }
  return cause
}

/** Inside the engine folder, so that moving a file into place is a rename. */
function getWorkDir(): string {
  return join(getBinDir(), '.install')
}
