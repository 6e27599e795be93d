/** A page's changes of its chats, prompts and folders: stored at once, and queued for the cloud in the same transaction. */
import {
  offlineChat,
  offlineFolders,
  offlinePrompts,
  outboundQueue,
  type Queued,
} from '@bridge/namespaces/offline/outbound'
import * as schemas from '@bridge/schemas/outbound'
import { notifyOutboundEnqueued } from '@main/cloud/enqueued'
import { forUser } from '@main/database/for-user'
import * as chats from '@main/database/offline-first/cached-chats'
import * as folders from '@main/database/offline-first/cached-folders'
import * as prompts from '@main/database/offline-first/cached-prompts'
import * as operations from '@main/database/offline-first/outbound-operations'
import type { Db } from '@main/database/statements'
import { okReply } from '@main/replies'
import { type Run, serve } from '@main/serve'
import { AppError } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { type IpcResult, NO_USER } from '@shared/results'

export function serveChanges(): void {
  serve(offlineChat, {
    upsertSession: {
      args: [schemas.chatRow],
      run: upserting('ai_chat_session', 'update', (db, _userId, row) => chats.upsertSession(db, row)),
    },
    upsertMessage: {
      args: [schemas.messageRow],
      run: upserting('ai_chat_message', 'create', (db, userId, row) => chats.upsertMessage(db, userId, row)),
    },
    deleteSession: {
      args: [schemas.deletedChat],
      run: deleting('ai_chat_session', ({ sessionId }) => sessionId, chats.softDeleteSession),
    },
    deleteMessage: {
      args: [schemas.deletedMessage],
      run: deleting('ai_chat_message', ({ messageId }) => messageId, chats.softDeleteMessage),
    },
    syncPulled: {
      args: [schemas.pulledChats],
      run: storing((db, userId, { sessions, messages }) => chats.applyPulledSessions(db, userId, sessions, messages)),
    },
  })
  serve(offlinePrompts, {
    upsert: {
      args: [schemas.promptRow],
      run: upserting('prompt', 'update', (db, _userId, row) => prompts.upsertPrompt(db, row)),
    },
    delete: {
      args: [schemas.deletedPrompt],
      run: deleting('prompt', ({ promptId }) => promptId, prompts.softDeletePrompt),
    },
    syncPulled: {
      args: [schemas.pulledPrompts],
      run: storing((db, userId, pulled) => prompts.applyPulledPrompts(db, userId, pulled.prompts)),
    },
  })
  serve(offlineFolders, {
    upsert: {
      args: [schemas.folderRow],
      run: upserting('folder', 'update', (db, _userId, row) => folders.upsertFolder(db, row)),
    },
    delete: {
      args: [schemas.deletedFolder],
      run: deleting('folder', ({ folderId }) => folderId, folders.softDeleteFolder),
    },
    syncPulled: {
      args: [schemas.pulledFolders],
      run: storing((db, userId, pulled) => folders.applyPulledFolders(db, userId, pulled.folders)),
    },
  })
  serve(outboundQueue, {
    enqueue: {
      args: [schemas.operation],
      run: queueing((db, userId, { entityType, entityId, opType, payload }) =>
        operations.enqueue(db, userId, { entity_type: entityType, entity_id: entityId, op_type: opType, payload }),
      ),
    },
    markDone: {
      args: [schemas.doneOperation],
      run: okReply(forUser((db, userId, { opId }) => operations.markDone(db, userId, opId))),
    },
    markFailed: {
      args: [schemas.failedOperation],
      run: okReply(forUser((db, userId, { opId, error }) => operations.markFailed(db, userId, opId, error))),
    },
  })
}

type Owned = { user_id: UserId } | { userId: UserId }

function upserting<Row extends { id: string; user_id: UserId }>(
  entity_type: operations.OutboundEntityType,
  op_type: 'create' | 'update',
  upsert: (db: Db, userId: UserId, row: Row) => boolean,
): Run<[Row], Queued> {
  return queueing((db, userId, row) => {
    const operation = { entity_type, op_type, entity_id: row.id, payload: row }
    return operations.applyLocalMutationAndEnqueue(db, userId, operation, () => upsert(db, userId, row))
  })
}

/** The copy here may lack what the cloud has, so the cloud is told in any case. */
function deleting<Named extends { userId: UserId }>(
  entity_type: operations.OutboundEntityType,
  idOf: (named: Named) => string,
  softDelete: (db: Db, userId: UserId, id: string) => boolean,
): Run<[Named], Queued> {
  return queueing((db, userId, named) => {
    const { userId: _, ...payload } = named
    const operation = { entity_type, op_type: 'delete', entity_id: idOf(named), payload } as const
    return operations.applyLocalMutationAndEnqueue(db, userId, operation, () => {
      softDelete(db, userId, idOf(named))
      return true
    })
  })
}

/** `queue` returns the id of its operation. */
function queueing<Given extends Owned>(queue: (db: Db, userId: UserId, given: Given) => string): Run<[Given], Queued> {
  return okReply(
    forUser((db, userId, given: Given) => {
      assertOwner(userId, given)
      const opId = queue(db, userId, given)
      notifyOutboundEnqueued()
      return { opId }
    }),
    'WRITE_FAILED',
  )
}

function storing<Given extends Owned>(store: (db: Db, userId: UserId, given: Given) => void): Run<[Given], IpcResult> {
  return okReply(
    forUser((db, userId, given: Given) => {
      assertOwner(userId, given)
      store(db, userId, given)
    }),
    'WRITE_FAILED',
  )
}

/** A page can be late: the user that it names is never taken, only compared. */
function assertOwner(userId: UserId, given: Owned): void {
  const named = 'userId' in given ? given.userId : given.user_id
  if (named !== userId) throw new AppError(NO_USER.code, NO_USER.error)
}
