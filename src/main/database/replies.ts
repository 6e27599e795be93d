/** How a bridge handler works on the tables: for the signed-in user, with a failure turned into its kind of reply. */
import type { Call } from '@bridge/operations'
import { createLogger } from '@main/log'
import { getCurrentUserId } from '@main/session'
import { AppError, errorMessage } from '@shared/errors'
import { type IpcFailure, type IpcSuccessResult, NO_USER, refusal } from '@shared/results'
import { getDatabase } from './connection'
import type { Db } from './statements'

const log = createLogger('IPC')

type Attempted<Data> = IpcSuccessResult<Data extends object ? Data : unknown>

/** Answers `neutral` when the work fails. */
export function answerOr<Value>(neutral: NoInfer<Value>, call: Call, work: (db: Db) => Value): Value {
  try {
    return work(getDatabase())
  } catch (error) {
    logFailure(call, error)
    return neutral
  }
}

/** The same for a user's rows: signed out, nothing is done. */
export function ownAnswerOr<Value>(
  neutral: NoInfer<Value>,
  call: Call,
  work: (db: Db, userId: string) => Value,
): Value {
  const userId = getCurrentUserId()
  return userId ? answerOr(neutral, call, (db) => work(db, userId)) : neutral
}

/** Work that answers with `success`: beside it stands what it returns, or what `describe` makes of its failure. */
export function attempt<Data>(
  call: Call,
  work: (db: Db) => Data,
  describe?: (error: unknown) => object,
): Attempted<Data> {
  try {
    return { success: true, ...work(getDatabase()) } as Attempted<Data>
  } catch (error) {
    logFailure(call, error)
    return { success: false, error: errorMessage(error), ...describe?.(error) }
  }
}

/** Work for the signed-in user that answers with `ok`. An answer that comes after a change of user is withheld. */
export async function ownResult<Reply>(
  call: Call,
  failureCode: 'QUERY_FAILED' | 'WRITE_FAILED',
  work: (db: Db, userId: string) => Reply | Promise<Reply>,
): Promise<Reply | IpcFailure> {
  const userId = getCurrentUserId()
  if (!userId) return NO_USER
  try {
    const reply = await work(getDatabase(), userId)
    return getCurrentUserId() === userId ? reply : NO_USER
  } catch (error) {
    logFailure(call, error)
    return refusal(failureCode, errorMessage(error))
  }
}

/** For handlers whose failures reject. */
export function requireUserId(): string {
  const userId = getCurrentUserId()
  if (!userId) throw new AppError(NO_USER.code, NO_USER.error)
  return userId
}

function logFailure({ channel }: Call, error: unknown): void {
  log.error(`${channel} failed:`, error)
}
