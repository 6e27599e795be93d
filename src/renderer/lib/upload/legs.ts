/** A screen recording reaches the cloud as two legs, its audio and its video, each a media of its own. */
import type { UploadStartRequest } from '@shared/cloud/uploads'
import { ensureUploaded, type UploadApi } from '@shared/upload/durable-upload'
import type { UploadQueueItem } from './queue-item'
import { createTransfer, type LegFile } from './transfer'

export type Leg = 'audio' | 'video'

export type LegStartData = Omit<UploadStartRequest, 'sizeBytes' | 'idempotencyKey'> & { sourceType: string }

interface LegDependencies {
  /** The row as it is now. */
  current(): UploadQueueItem
  /** Resolves when memory and table have the updates. */
  persist(updates: Partial<UploadQueueItem>): Promise<void>
  api: UploadApi
  progress?(percent: number): void
  signal?: AbortSignal
}

function legIdempotencyKey(captureSessionId: string, leg: Leg, attempt: number): string {
  return `desktop-screen:${captureSessionId}:${leg}:${attempt}`
}

/** Resolves once the service has confirmed the leg's bytes. After a rejection the next call goes on where this one ended. */
export async function ensureLegUploaded(
  leg: Leg,
  file: LegFile,
  { projectIds, contentType, ...request }: LegStartData,
  { current, persist, api, ...options }: LegDependencies,
) {
  const row = current()
  const mediaId = await ensureUploaded({
    ...createTransfer(file, contentType, `R2 ${leg} upload`, options),
    api,
    request: { ...request, ...(projectIds?.length ? { projectIds } : {}) },
    keyOf: (attempt) => legIdempotencyKey(row.sessionId, leg, attempt),
    state: {
      mediaId: row[`${leg}MediaId`],
      pendingMediaId: row[`${leg}PendingMediaId`] ?? null,
      attempt: row[`${leg}Attempt`] ?? 0,
    },
    save: ({ mediaId, pendingMediaId, attempt }, started) =>
      persist({
        ...(mediaId !== undefined && { [`${leg}MediaId`]: mediaId }),
        ...(pendingMediaId !== undefined && { [`${leg}PendingMediaId`]: pendingMediaId }),
        ...(attempt !== undefined && { [`${leg}Attempt`]: attempt }),
        // The first leg creates the work session that the other joins.
        ...(started && { serverSessionId: started.sessionId }),
      }),
  })
  return { mediaId, sessionId: current().serverSessionId }
}
