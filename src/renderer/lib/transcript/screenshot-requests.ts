import {
  APIError,
  fetchWithAuthRaw,
  READ_TIMEOUT_MS,
  readJson,
  sendJson,
  withReadLimit,
} from '@renderer/lib/cloud/client'
import { confirmed } from '@renderer/lib/cloud/confirmed'
import { apiPath } from '@renderer/lib/cloud/path'
import type { CloudScreenshot } from '@shared/cloud/transcripts'

interface ScreenshotsReply {
  success: boolean
  screenshots: CloudScreenshot[]
}

/** By the id of a recording's media, transcript or session. */
export function getScreenshots(id: string): Promise<ScreenshotsReply> {
  async function read(signal: AbortSignal): Promise<ScreenshotsReply> {
    const reply = await fetchWithAuthRaw(apiPath`/screenshot/${id}`, { signal })
    if (reply.status === 404) return { success: true, screenshots: [] }
    if (reply.ok) return readJson(reply)
    console.warn('[API] getScreenshots failed:', reply.status)
    throw new APIError(`Failed to get screenshots: ${reply.statusText}`, reply.status)
  }
  return withReadLimit(read, READ_TIMEOUT_MS, 'The screenshots took too long to load.')
}

export async function deleteScreenshot(id: string): Promise<void> {
  confirmed(await sendJson('DELETE', apiPath`/screenshot/${id}`), { success: true })
}
