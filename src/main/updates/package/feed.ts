/** The update feed of the cloud service. It is not trusted: the signature and the hash decide. */
import { CloudError, requestCloudAnonymously } from '@main/cloud/client'
import { DownloadError, downloadFile } from '@main/cloud/download'
import { AppError } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import type { UpdateManifest } from './manifest'
import { refuseUpdate } from './refusal'

/** The feed's response, still unchecked; null when nothing is published for this target. */
export async function fetchLatest(target: string): Promise<unknown> {
  try {
    return await requestCloudAnonymously(`/api/v1/updates/${target}/latest.json`)
  } catch (error) {
    if (!(error instanceof CloudError)) throw error
    if (error.status === 404) return null
    throw describeFeedFailure(error)
  }
}

/** Resolves once `file` is exactly the package that the manifest names. Never takes more bytes than that has. */
export async function downloadPackage(manifest: UpdateManifest, file: string, onPercent: (percent: number) => void) {
  const { target, version, size, sha256 } = manifest
  let reported = -1
  function onProgress(received: number) {
    const percent = Math.floor((received / size) * 100)
    if (percent > reported) onPercent(percent)
    reported = percent
  }
  try {
    await downloadFile(`/api/v1/updates/${target}/${version}.tar.gz`, file, { sizeBytes: size, sha256, onProgress })
  } catch (error) {
    throw error instanceof DownloadError ? describeDownloadFailure(error) : error
  }
}

function describeDownloadFailure(error: DownloadError): AppError {
  switch (error.code) {
    case 'size_mismatch':
    case 'sha256_mismatch':
      return refuseUpdate(error.isCutShort ? 'UPDATE_TRUNCATED' : 'UPDATE_DAMAGED', error)
    case 'network':
    case 'stalled':
    case 'web_page':
    case 'http_error':
      return describeFeedFailure(error)
    default:
      return error
  }
}

/** The message is shown to the person; the code tells a feed that can't be reached from one that failed. */
function describeFeedFailure(cause: CloudError | DownloadError): AppError {
  return [0, 403, 404].includes(cause.status ?? 0)
    ? new AppError('UPDATE_FEED_UNAVAILABLE', FAILURE_SENTENCES.updateServiceUnreachable, { cause })
    : new AppError(cause.code, FAILURE_SENTENCES.updateServiceFailed, { cause })
}
