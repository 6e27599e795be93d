/** Reads what changed in the cloud of chats, prompts and folders, on another computer for example. */
import { requestCloud } from '@main/cloud/client'
import { assertPassGoesOn, assertReachable, CloudPass, endsPass, type Sender } from '@main/cloud/cloud-pass'
import type { Db } from '@main/database/statements'
import { hasSentScopeFlipSince } from '@main/database/sync/cloud-sync-queue'
import { type PullCursorKey, readSyncState, writeSyncState } from '@main/database/sync/sync-state'
import type { Service } from '@main/lifecycle'
import { getCurrentUserId } from '@main/session'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import type { UserId } from '@shared/ids'
import { isRecord } from '@shared/json'
import { HOUR, MINUTE, SECOND } from '@shared/time/durations'
import { applyPull, type PulledEntity } from './apply-cloud-value'
import { BATCH_TIMEOUT_MS } from './outbound-queue-worker'

const log = createLogger('SyncScheduler')

const PULL_INTERVAL_MS = 2 * MINUTE
/** What was written just before the service looked at its clock is read again, rather than lost. */
const SERVER_NOW_OVERLAP_MS = 5 * SECOND

const ENTITIES: Record<PulledEntity, { cursorKey: PullCursorKey; segment: string }> = {
  aiChat: { cursorKey: 'ai_chat_last_sync_at', segment: 'ai-chat' },
  prompts: { cursorKey: 'prompts_last_sync_at', segment: 'prompts' },
  folders: { cursorKey: 'folders_last_sync_at', segment: 'folders' },
}

export interface PullEvents {
  'pull-complete': [entity: PulledEntity, count: number]
}

export class SyncScheduler extends Emitter<PullEvents> implements Service {
  readonly #pass = new CloudPass('[SyncScheduler] a pull', (sender) => this.#pullAll(sender))
  #lastPull: { userId: UserId; at: number } | null = null

  afterStartUp(): void {
    this.#pass.startRounds(PULL_INTERVAL_MS)
  }

  stop(): Promise<void> {
    return this.#pass.stop()
  }

  pullSoon(): void {
    this.#pass.wake()
  }

  pullOnce(): Promise<void> {
    return this.#pass.runOnce()
  }

  /**
   * After a sign-in, a sleep or an outage, it is not known yet which chats other computers have made private. Returns
   * whether it is known now.
   */
  async knowsChats(): Promise<boolean> {
    const isRecent = () => {
      const { userId, at = 0 } = this.#lastPull ?? {}
      return userId === getCurrentUserId() && Math.abs(Date.now() - at) < 2 * PULL_INTERVAL_MS
    }
    if (!isRecent()) await this.pullOnce()
    return isRecent()
  }

  async #pullAll(sender: Sender): Promise<void> {
    // The cursors are shared: until the sign-in has reset them, they are the last user's.
    if (readSyncState(sender.db, 'cache_owner') !== sender.userId) return
    await assertReachable()
    for (const entity of Object.keys(ENTITIES) as PulledEntity[]) {
      try {
        await this.#pullEntity(sender, entity)
      } catch (error) {
        if (!endsPass(error, sender.signal)) log.warn(`pull-failed entity=${entity}: ${errorMessage(error)}`)
        await assertPassGoesOn(error, sender.signal)
      }
    }
  }

  async #pullEntity({ db, userId, signal }: Sender, entity: PulledEntity): Promise<void> {
    const { cursorKey, segment } = ENTITIES[entity]
    const prior = readCursor(db, cursorKey)
    const path = `/api/v1/protected/sync/${segment}/since/${prior}` as const
    const askedAt = Date.now()
    const reply = await requestCloud(path, { owner: userId, signal, timeoutMs: BATCH_TIMEOUT_MS })
    // A chat that was made private meanwhile would seem not to be. The next pull tells its present level.
    if (entity === 'aiChat' && hasSentScopeFlipSince(db, userId, askedAt)) return
    const count = applyPull(db, userId, entity, reply)
    if (entity === 'aiChat') this.#lastPull = { userId, at: askedAt }
    const next = Math.max(prior, (parseServerNow(reply) ?? Date.now()) - SERVER_NOW_OVERLAP_MS)
    // Without news the old cursor is as good, and the disk may sleep.
    if (count > 0 || next - prior > HOUR) writeSyncState(db, cursorKey, `${next}`)
    this.emit('pull-complete', entity, count)
  }
}

function readCursor(db: Db, key: PullCursorKey): number {
  const cursor = Number(readSyncState(db, key))
  return Number.isSafeInteger(cursor) && cursor > 0 ? cursor : 0
}

/** Null from a service that does not tell its time. */
function parseServerNow(reply: unknown): number | null {
  const now = isRecord(reply) ? reply.serverNow : null
  return typeof now === 'number' && Number.isFinite(now) && now > 0 ? now : null
}
