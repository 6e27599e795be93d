import { localChat } from '@bridge/namespaces/local-chat'
import { id } from '@bridge/schemas/common'
import * as schemas from '@bridge/schemas/local-chat'
import { forUser, requireSame } from '@main/database/for-user'
import {
  appendMessage,
  createSession,
  deleteMessage,
  deleteSession,
  getSession,
  listMessages,
  listSessionsForUser,
} from '@main/database/local/chats'
import { okReply, valueOr } from '@main/replies'
import { serve, withFailureReply } from '@main/serve'
import { errorMessage } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'

export function startLocalChats(): Unsubscribe {
  return serve(localChat, {
    createSession: {
      args: [schemas.newSession],
      run: okReply(
        forUser((db, userId, session) => createSession(db, requireSame(userId, session.userId), session)),
        'WRITE_FAILED',
      ),
    },
    appendMessage: {
      args: [schemas.newMessage],
      run: withFailureReply(
        forUser((db, userId, message) =>
          appendMessage(db, requireSame(userId, message.ensureSession?.userId ?? userId), message),
        ),
        (error) => ({ error: errorMessage(error) }),
      ),
    },
    getSession: { args: [id], run: valueOr(null, forUser(getSession)) },
    listSessionsForUser: {
      args: [id],
      run: valueOr(
        [],
        forUser((db, userId, named) => listSessionsForUser(db, requireSame(userId, named))),
      ),
    },
    listMessages: { args: [id], run: valueOr([], forUser(listMessages)) },
    deleteMessage: { args: [id], run: forUser(deleteMessage) },
    deleteSession: { args: [id], run: forUser(deleteSession) },
  })
}
