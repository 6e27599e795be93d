/** Pushes the person's changes of chats, prompts and folders, those of one kind together. */
import { requestCloud } from '@main/cloud/client'
import { assertPassGoesOn, assertReachable, CloudPass, endsPass, type Sender } from '@main/cloud/cloud-pass'
import { getTranscriptIdOfChat, isPrivateChat } from '@main/database/offline-first/cached-chats'
import type {
  OutboundCounts,
  OutboundEntityType,
  OutboundOperation,
} from '@main/database/offline-first/outbound-operations'
import * as operations from '@main/database/offline-first/outbound-operations'
import type { Db } from '@main/database/statements'
import type { Service } from '@main/lifecycle'
import { createLogger } from '@node/log'
import type { SyncOperation } from '@shared/cloud/synced-changes'
import { AppError } from '@shared/errors'
import { Emitter } from '@shared/events'
import type { UserId } from '@shared/ids'
import { isRecord, parseJson } from '@shared/json'
import { MINUTE } from '@shared/time/durations'
import { isFinalRefusal } from '@shared/upload/retry'
import { failureText } from '../recordings/failures'
import { isPrivateByNow } from '../recordings/level-in-cloud'
import { applyServerValueLocally } from './apply-cloud-value'
import { planRetry } from './retry'

const log = createLogger('OutboundQueueWorker')

/** For all chats of an account at once, over a slow line. */
export const BATCH_TIMEOUT_MS = 2 * MINUTE

const PUSH_PATHS = {
  ai_chat_session: '/api/v1/protected/sync/ai-chat/push',
  ai_chat_message: '/api/v1/protected/sync/ai-chat/push',
  prompt: '/api/v1/protected/sync/prompts/push',
  folder: '/api/v1/protected/sync/folders/push',
} as const satisfies Record<OutboundEntityType, string>

interface OutboundEvents {
  'drain-started': [drain: { userId: UserId; count: number }]
  'drain-complete': [drain: { userId: UserId; pushed: number; failed: number }]
  'state-counts-changed': [counts: OutboundCounts & { userId: UserId }]
}

interface Outcome {
  pushed: number
  failed: number
  /** What is to be tried again. Later changes of the same things must not overtake it. */
  isDelayed: boolean
}

export class OutboundQueueWorker extends Emitter<OutboundEvents> implements Service {
  readonly #pass = new CloudPass('[OutboundQueueWorker] a pass', (sender) => this.#drain(sender))

  readonly #knowsChats: () => Promise<boolean>

  /** `knowsChats` finds out which chats another computer has made private. Until it can, what is said in any waits. */
  constructor(db: Db, knowsChats: () => Promise<boolean>) {
    super()
    this.#knowsChats = knowsChats
    const recovered = operations.recoverOrphanedSending(db)
    if (recovered > 0) log.info(`Boot recovery: flipped ${recovered} orphaned sending row(s) back to pending`)
  }

  afterStartUp(): void {
    this.#pass.startForQueue()
  }

  stop(): Promise<void> {
    return this.#pass.stop()
  }

  drainOnce(): Promise<void> {
    return this.#pass.runOnce()
  }

  async #drain(sender: Sender): Promise<void> {
    const { db, userId } = sender
    if (operations.listPendingForUser(db, userId).length === 0) return
    await assertReachable()
    const due = await this.#findDue(sender)
    if (due.length === 0) return
    this.emit('drain-started', { userId, count: due.length })
    const totals = { pushed: 0, failed: 0 }
    try {
      for (const type of new Set(due.map(({ entity_type }) => entity_type))) {
        const group = due.filter(({ entity_type }) => entity_type === type)
        const { pushed, failed } = await this.#push(sender, group)
        totals.pushed += pushed
        totals.failed += failed
      }
    } finally {
      this.emit('drain-complete', { userId, ...totals })
      this.emit('state-counts-changed', { userId, ...operations.countByStatusForUser(db, userId) })
    }
  }

  /** What was said in a chat waits until it is known that neither the chat nor its recording has become private. */
  async #findDue(sender: Sender): Promise<OutboundOperation[]> {
    const { db, userId } = sender
    const listDue = () => operations.listPendingForUser(db, userId).filter((operation) => !staysHere(db, operation))
    if (!listDue().some(isOfChat)) return listDue()
    if (!(await this.#knowsChats())) return listDue().filter((operation) => !isOfChat(operation))
    const recordingOf = (operation: OutboundOperation) => {
      const chatId = chatOf(operation)
      return chatId && getTranscriptIdOfChat(db, userId, chatId)
    }
    const maySpeakOf = new Set<string | null>([null])
    for (const id of new Set(listDue().map(recordingOf))) {
      if (id && !(await mayBePrivate(sender, id))) maySpeakOf.add(id)
    }
    return listDue().filter((operation) => maySpeakOf.has(recordingOf(operation)))
  }

  async #push(sender: Sender, group: OutboundOperation[]): Promise<Outcome> {
    const { db, userId: owner, signal } = sender
    // Since the pass began, the person may have made a recording private.
    const claimed = group.filter((operation) => !staysHere(db, operation) && operations.markSending(db, operation.id))
    const [first] = claimed
    if (!first) return { pushed: 0, failed: 0, isDelayed: false }
    let reply: unknown
    try {
      const body = { ops: claimed.map((operation) => toSyncOperation(db, operation)) }
      const request = { method: 'POST', body, owner, signal, timeoutMs: BATCH_TIMEOUT_MS } as const
      reply = await requestCloud(PUSH_PATHS[first.entity_type], request)
    } catch (error) {
      if (endsPass(error, signal)) {
        operations.releaseSending(db, idsOf(claimed))
        throw error
      }
      if (isFinalRefusal(error)) return this.#findRefused(sender, claimed, error)
      const failed = this.#retryLater(db, claimed, error)
      await assertPassGoesOn(error, signal)
      return { pushed: 0, failed, isDelayed: true }
    }
    return this.#settle(db, owner, claimed, reply)
  }

  /** One refused change must not keep back the others, so each goes alone. */
  async #findRefused(sender: Sender, refused: OutboundOperation[], error: unknown): Promise<Outcome> {
    const { db } = sender
    const [only, ...others] = refused
    if (only && others.length === 0) {
      this.#giveUp(db, only, failureText(error))
      return { pushed: 0, failed: 1, isDelayed: false }
    }
    operations.releaseSending(db, idsOf(refused))
    const total = { pushed: 0, failed: 0, isDelayed: false }
    for (const operation of refused) {
      const { pushed, failed, isDelayed } = await this.#push(sender, [operation])
      total.pushed += pushed
      total.failed += failed
      if (isDelayed) return { ...total, isDelayed }
    }
    return total
  }

  /** Every operation ends here: one without a result is sent again. */
  #settle(db: Db, userId: UserId, claimed: OutboundOperation[], reply: unknown): Outcome {
    const results = isRecord(reply) && Array.isArray(reply.results) ? reply.results.filter(isRecord) : []
    const missing: OutboundOperation[] = []
    for (const operation of claimed) {
      const result = results.find(({ opId }) => opId === operation.id)
      if (!result) {
        missing.push(operation)
        continue
      }
      operations.markDone(db, userId, operation.id)
      if (result.status !== 'ok') log.info(`the cloud has a newer ${operation.entity_type} than ${operation.id}`)
      applyServerValueLocally(db, userId, operation.entity_type, result.value)
    }
    const failed = this.#retryLater(
      db,
      missing,
      new AppError('NO_RESULT', 'The cloud service did not apply the change'),
    )
    return { pushed: claimed.length - missing.length, failed, isDelayed: missing.length > 0 }
  }

  /** Returns how many are given up. */
  #retryLater(db: Db, claimed: OutboundOperation[], error: unknown): number {
    let failed = 0
    for (const operation of claimed) {
      const { retryAt, text } = planRetry(error, operation.retries + 1)
      if (retryAt !== null) {
        operations.scheduleRetry(db, operation.id, text, retryAt)
        continue
      }
      this.#giveUp(db, operation, text)
      failed++
    }
    return failed
  }

  #giveUp(db: Db, { id, user_id, entity_type }: OutboundOperation, error: string): void {
    operations.markFailed(db, user_id, id, error)
    log.warn(`op-failed ${id} ${entity_type}: ${error}`)
  }
}

async function mayBePrivate({ db, userId, signal }: Sender, transcriptId: string): Promise<boolean> {
  try {
    return await isPrivateByNow(db, userId, transcriptId, signal)
  } catch (error) {
    await assertPassGoesOn(error, signal)
    return true
  }
}

function isOfChat({ entity_type }: OutboundOperation): boolean {
  return entity_type === 'ai_chat_session' || entity_type === 'ai_chat_message'
}

/** The chat that it says something of. A deletion says nothing. */
function chatOf({ entity_type, entity_id, op_type, payload }: OutboundOperation): string | null {
  if (op_type === 'delete') return null
  if (entity_type === 'ai_chat_session') return entity_id
  const message = entity_type === 'ai_chat_message' && parseJson(payload)
  return isRecord(message) ? String(message.session_id) : null
}

function staysHere(db: Db, operation: OutboundOperation): boolean {
  const chatId = chatOf(operation)
  return chatId !== null && isPrivateChat(db, operation.user_id, chatId)
}

function toSyncOperation(db: Db, operation: OutboundOperation): SyncOperation {
  const { id, user_id, entity_type, entity_id, op_type, created_at } = operation
  const payload = parseJson(operation.payload)
  const isChat = entity_type === 'ai_chat_session' && op_type !== 'delete' && isRecord(payload)
  return {
    opId: id,
    entityType: entity_type,
    entityId: entity_id,
    opType: op_type,
    // The recording may have had an id of this computer when the change was made.
    payload: isChat ? { ...payload, transcript_id: getTranscriptIdOfChat(db, user_id, entity_id) } : payload,
    changedAt: created_at,
  }
}

function idsOf(claimed: OutboundOperation[]): string[] {
  return claimed.map(({ id }) => id)
}
