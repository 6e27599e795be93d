import type { Run } from '@main/serve'
import { getCurrentUserId, requireUserId } from '@main/session'
import { AppError } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { NO_USER } from '@shared/results'
import { getDatabase } from './connection'
import type { Db } from './statements'

/**
 * A bridge handler that works on the signed-in user's rows; a table function fits as it is. Throws `NO_USER` when
 * nobody is signed in, and when the user changes before asynchronous work ends.
 */
export function forUser<Args extends unknown[], Reply>(
  work: (db: Db, userId: UserId, ...args: Args) => NoInfer<Reply> | Promise<NoInfer<Reply>>,
): Run<Args, Reply> {
  return (_caller, ...args) => {
    const userId = requireUserId()
    const reply = work(getDatabase(), userId, ...args)
    if (!(reply instanceof Promise)) return reply
    return reply.then((value: Reply) => {
      if (getCurrentUserId() !== userId) throw new AppError(NO_USER.code, NO_USER.error)
      return value
    })
  }
}

/** For a request that names its user. A page that names another one has not yet heard that its own signed out. */
export function requireSame(userId: UserId, named: string): UserId {
  if (named !== userId) throw new AppError(NO_USER.code, NO_USER.error)
  return userId
}
