/*
 * Answers the page's calls about discarded live sessions from one list, held in memory and in a
 * JSON file. The first call reads the file, and each change replaces the list in memory and then
 * rewrites the file whole. An entry can be cancelled while it is unconfirmed; once confirmed it
 * stays, and it stops counting after 30 days.
 */
import { readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { liveDiscard } from '@bridge/namespaces/live-discard'
import { id } from '@bridge/schemas/common'
import { OWNER_ONLY_FILE, writeWholeFileSync } from '@main/files/whole-file'
import { serve } from '@main/serve'
import { getUserDataDir } from '@main/shell'
import { createLogger } from '@node/log'
import { errorCode } from '@shared/errors'
import { parseJsonAs } from '@shared/schemas'
import { DAY } from '@shared/time/durations'
import * as z from 'zod'

const log = createLogger('LiveDiscard')

/** So long a late save of the session is still refused here, without asking the cloud. */
const KEEP_CONFIRMED_MS = 30 * DAY

const storedDiscards = z.array(z.object({ sessionId: id, requestedAt: z.number(), confirmedAt: z.number().optional() }))

type Discard = z.infer<typeof storedDiscards>[number]

export function serveLiveDiscards(): void {
  const store = new LiveDiscardStore(join(getUserDataDir(), 'live-discards.json'))
  serve(liveDiscard, {
    isDiscarded: { args: [id], run: (_, sessionId) => store.isDiscarded(sessionId) },
    record: { args: [id], run: (_, sessionId) => store.record(sessionId) },
    cancel: { args: [id], run: (_, sessionId) => store.cancel(sessionId) },
    markConfirmed: { args: [id], run: (_, sessionId) => store.markConfirmed(sessionId) },
    unconfirmed: { args: [z.number().optional()], run: (_, beforeMs) => store.unconfirmed(beforeMs) },
  })
}

/** The cloud live sessions that were discarded here. Synchronous, so that an Undo cannot overtake its discard. */
class LiveDiscardStore {
  /**
   * Undefined until a read succeeds, so a call after a failed read tries the file again.
   */
  #discards: Discard[] | undefined

  constructor(private readonly path: string) {}

  isDiscarded(sessionId: string): boolean {
    return this.#find(sessionId) !== undefined
  }

  record(sessionId: string): void {
    // A repeat keeps the first request time, which unconfirmed() sorts and filters by.
    if (!this.#find(sessionId)) this.#store([...this.#all(), { sessionId, requestedAt: Date.now() }])
  }

  cancel(sessionId: string): void {
    const discard = this.#find(sessionId)
    if (discard && discard.confirmedAt === undefined) this.#store(this.#allBut(sessionId))
  }

  markConfirmed(sessionId: string): void {
    const now = Date.now()
    // The found entry is spread last, so its own times win over now: confirming twice does not
    // extend the 30 days. An id that was never recorded gets now for both. Entries must leave out
    // an unset confirmedAt, as an explicit undefined would overwrite now here.
    this.#store([
      ...this.#allBut(sessionId),
      { sessionId, requestedAt: now, confirmedAt: now, ...this.#find(sessionId) },
    ])
  }

  unconfirmed(beforeMs = Infinity): string[] {
    return this.#all()
      .filter(({ requestedAt, confirmedAt }) => confirmedAt === undefined && requestedAt < beforeMs)
      .sort((a, b) => a.requestedAt - b.requestedAt)
      .map(({ sessionId }) => sessionId)
  }

  #find(sessionId: string): Discard | undefined {
    return this.#all().find((discard) => discard.sessionId === sessionId)
  }

  #allBut(sessionId: string): Discard[] {
    return this.#all().filter((discard) => discard.sessionId !== sessionId)
  }

  #all(): Discard[] {
    this.#discards ??= readDiscards(this.path)
    // An unconfirmed entry counts as confirmed at Infinity, which makes its age -Infinity, so it
    // never expires. Expired ones are only hidden here and leave the file with the next change.
    return this.#discards.filter(({ confirmedAt = Infinity }) => Date.now() - confirmedAt <= KEEP_CONFIRMED_MS)
  }

  /** When the disk is full this throws, and the change still holds for this run. */
  #store(discards: Discard[]): void {
    this.#discards = discards
    writeWholeFileSync(this.path, JSON.stringify(discards), { mode: OWNER_ONLY_FILE })
  }
}

/** Throws when the file cannot be read: taking that for an empty list would let a discarded meeting out. */
function readDiscards(path: string): Discard[] {
  try {
    const discards = parseJsonAs(storedDiscards, readFileSync(path, 'utf8'))
    if (discards) return discards
    log.warn('the list is damaged and was put aside')
    // Moved away before the next change writes to this path, which would otherwise replace the
    // damaged text.
    renameSync(path, `${path}.damaged-${Date.now()}`)
  } catch (error) {
    // No file yet means that nothing has been discarded.
    if (errorCode(error) !== 'ENOENT') throw error
  }
  return []
}
