import { withLock } from '@renderer/lib/locks'
import { failAbandonedFiles } from '../file-uploads'
import { useUploadStore } from '../store'
import type { UploadCoordinator } from './coordinator'

let coordinator: UploadCoordinator | undefined
let hasAsked = false

/** For each user who signs in: shows their uploads, and has one window of this computer go on sending them. */
export async function resumeUploads(): Promise<void> {
  if (!hasAsked) void withLock('upload-coordinator', sendUntilClosed)
  hasAsked = true
  await (coordinator ? coordinator.resume() : useUploadStore.getState().loadFromDb())
  await failAbandonedFiles()
}

/** Never resolves: when this window dies, another one that waits for the lock takes over. */
async function sendUntilClosed(): Promise<never> {
  const { UploadCoordinator } = await import('./coordinator')
  coordinator = UploadCoordinator.getInstance()
  await coordinator.resume()
  return new Promise(() => {})
}
