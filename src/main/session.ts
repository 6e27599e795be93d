/**
 * Who is signed in, as the page last said. Kept in memory only: an id left over from an earlier run could
 * attribute pending saves to the wrong account.
 */

import { AppError, errorCode } from '@shared/errors'
import { Emitter, type Unsubscribe } from '@shared/events'
import { asUserId, type UserId } from '@shared/ids'
import { isRecord, parseJson } from '@shared/json'
import { NO_USER } from '@shared/results'

interface Session {
  userId: UserId
  accessToken: string
}

type UserListener = (userId: UserId | null, previousUserId: UserId | null) => void

const events = new Emitter<{ 'user-changed': Parameters<UserListener>; 'token-changed': [] }>()
let currentUserId: UserId | null = null
let token: { text: string; userId: string | null } | null = null

export function getCurrentUserId(): UserId | null {
  return currentUserId
}

/** Throws `NO_USER` when nobody is signed in. */
export function requireUserId(): UserId {
  if (!currentUserId) throw new AppError(NO_USER.code, NO_USER.error)
  return currentUserId
}

export function setCurrentUserId(userId: string | null): void {
  const previous = currentUserId
  currentUserId = userId ? asUserId(userId) : null
  if (currentUserId !== previous) events.emit('user-changed', currentUserId, previous)
}

/** Id and token arrive in two messages. In between, one user's token is never returned with another's id. */
export function getCurrentAccessToken(): string | null {
  if (!token) return null
  return token.userId === null || token.userId === currentUserId ? token.text : null
}

export function setCurrentAccessToken(text: string | null): void {
  if ((text || null) === (token?.text ?? null)) return
  token = text ? { text, userId: subjectOf(text) } : null
  events.emit('token-changed')
}

export function onUserChanged(listener: UserListener): Unsubscribe {
  return events.on('user-changed', listener)
}

export function onAccessTokenChanged(listener: () => void): Unsubscribe {
  return events.on('token-changed', listener)
}

/** The page says who is signed in only after the start, with which earlier work may have to go on. */
export function untilSignedIn(userId: UserId): Promise<void> {
  return new Promise((resolve) => {
    if (currentUserId === userId) return resolve()
    const stop = onUserChanged((current) => {
      if (current !== userId) return
      stop()
      resolve()
    })
  })
}

/**
 * Does work for the signed-in user, who must be the `owner` of what it is about if there is one. Its result is refused
 * when somebody else is signed in by the time it comes.
 */
export async function withSession<Result>(
  work: (session: Session) => Promise<Result>,
  owner?: UserId,
): Promise<Result> {
  const userId = currentUserId
  const accessToken = getCurrentAccessToken()
  if (!userId || !accessToken) throw new AppError('NO_USER', 'No user signed in')
  if (owner && owner !== userId) throw new AppError('USER_CHANGED', 'Somebody else is signed in')
  const result = await work({ userId, accessToken })
  if (userId !== currentUserId) throw new AppError('USER_CHANGED', 'The user changed while the request was under way')
  return result
}

/** Whether work was refused because its user is not signed in, or no longer. */
export function isSignedOut(error: unknown): boolean {
  return ['NO_USER', 'USER_CHANGED'].includes(errorCode(error) ?? '')
}

function subjectOf(accessToken: string): string | null {
  const claims = parseJson(Buffer.from(accessToken.split('.')[1] ?? '', 'base64url').toString())
  return isRecord(claims) && typeof claims.sub === 'string' ? claims.sub : null
}
