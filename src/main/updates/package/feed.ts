/** The update feed of the cloud service. It is not trusted: the signature and the hash decide. */
import { createHash } from 'node:crypto'
import { open } from 'node:fs/promises'
import { CloudError, downloadFromCloud, requestCloudAnonymously } from '@main/cloud/client'
import { AppError } from '@shared/errors'
import type { UpdateManifest } from './manifest'
import { refuseUpdate } from './refusal'

/** The feed's response, still unchecked; null when nothing is published for this target. */
export async function fetchLatest(target: string): Promise<unknown> {
  try {
    return await requestCloudAnonymously(`/api/v1/updates/${target}/latest.json`)
  } catch (error) {
    if (error instanceof CloudError && error.status === 404) return null
    throw describeFailure(error)
  }
}

/** Resolves once `file` is exactly the package that the manifest names. Never takes more bytes than that has. */
export async function downloadPackage(manifest: UpdateManifest, file: string, onPercent: (percent: number) => void) {
  const { target, version, size, sha256 } = manifest
  const hash = createHash('sha256')
  const output = await open(file, 'wx')
  let received = 0
  let reported = -1
  try {
    for await (const chunk of downloadFromCloud(`/api/v1/updates/${target}/${version}.tar.gz`)) {
      received += chunk.length
      if (received > size) throw refuseUpdate('UPDATE_DAMAGED')
      hash.update(chunk)
      await output.writeFile(chunk)
      const percent = Math.floor((received / size) * 100)
      if (percent > reported) onPercent(percent)
      reported = percent
    }
  } catch (error) {
    throw describeFailure(error)
  } finally {
    await output.close()
  }
  if (received < size) throw refuseUpdate('UPDATE_TRUNCATED')
  if (hash.digest('hex') !== sha256) throw refuseUpdate('UPDATE_DAMAGED')
}

/** The message is shown to the person; the code tells a feed that can't be reached from one that failed. */
function describeFailure(error: unknown): unknown {
  if (!(error instanceof CloudError)) return error
  const isUnavailable = [0, 403, 404].includes(error.status)
  return isUnavailable
    ? new AppError('UPDATE_FEED_UNAVAILABLE', 'The update service cannot be reached. Try again later.', {
        cause: error,
      })
    : new AppError(error.code, 'The update service has a problem. Try again later.', { cause: error })
}
