/** One list of the chats in the cloud and those on this computer. */

import type { LocalChatSessionRow } from '@bridge/namespaces/local-chat'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { statusOf } from '@renderer/lib/errors/friendly'
import { getT } from '@renderer/lib/i18n'
import { writeThrough } from '@renderer/lib/library/write-through'
import { useSeededQuery } from '@renderer/lib/session/use-seeded-query'
import { MINUTE } from '@shared/time/durations'
import { useMutation, useQueryClient } from '@tanstack/react-query'
import { modelWords } from '../words'
import {
  deleteLocalChatSession,
  isLocalChatSessionId,
  type ListedChatSession,
  listLocalChatSessions,
  mapLocalRowToSession,
} from './local-chats'
import { deleteCloudChatSession, listCloudChatSessions } from './requests'

export const CHAT_SESSIONS_KEY = ['ai-chat-sessions']

interface MergedChatSessions {
  sessions: ListedChatSession[]
  nextCursor?: string
  /** Only the chats on this computer are current. */
  cloudFailed: boolean
}

/** The last used first. A cloud that is slow or away leaves the chats that were seen before. */
export function useChatSessions(userId: string | null) {
  return useSeededQuery<MergedChatSessions>({
    queryKey: [...CHAT_SESSIONS_KEY, userId],
    queryFn: () => listMergedChatSessions(userId),
    cacheRead: () => readKeptSessions(userId),
    // What the cloud has sent is kept by itself.
    cacheWrite: async () => true,
    staleTime: 2 * MINUTE,
  })
}

async function readKeptSessions(userId: string | null): Promise<MergedChatSessions | null> {
  if (!userId) return null
  const sessions = merge(await readRemembered(userId), await listLocalChatSessions(userId))
  return sessions.length > 0 ? { sessions, cloudFailed: false } : null
}

async function listMergedChatSessions(userId: string | null): Promise<MergedChatSessions> {
  const localRows = listLocalChatSessions(userId)
  const cloud = await listCloudChatSessions().catch(
    logFailure('[useChatSessions] cloud fetch failed; falling back to local-only sessions:'),
  )
  if (cloud && userId) void writeThrough('chat sessions', desktop.cache.setChatSessions(userId, cloud.sessions))
  const remembered = !cloud && userId ? await readRemembered(userId) : []
  const sessions = merge(cloud?.sessions ?? remembered, await localRows)
  if (!cloud && sessions.length === 0) throw new Error(getT(modelWords).t('aiChatLoadFailed'))
  return { sessions, nextCursor: cloud?.nextCursor, cloudFailed: !cloud }
}

/** A chat of the cloud has one here too when this computer has answered in it. The cloud never hears its questions. */
function merge(inCloud: readonly ListedChatSession[], localRows: readonly LocalChatSessionRow[]): ListedChatSession[] {
  const local = localRows.filter((row) => row.synced_to_server === 0).map(mapLocalRowToSession)
  const here = new Map(local.map((session) => [session.id, session]))
  const named = inCloud.map((session) => ({
    ...session,
    title: session.title || (here.get(session.id)?.title ?? null),
  }))
  for (const { id } of inCloud) here.delete(id)
  return [...named, ...here.values()].sort((a, b) => b.updatedAt.localeCompare(a.updatedAt))
}

export function useDeleteChatSession() {
  const queries = useQueryClient()
  return useMutation({
    mutationFn: async (id: string) => {
      if (!isLocalChatSessionId(id)) {
        await deleteCloudChatSession(id).catch((error: unknown) => {
          if (statusOf(error) !== 404) throw error
        })
      }
      // A chat of the cloud has one here too when this computer has answered in it.
      if (!(await deleteLocalChatSession(id))) throw new Error(getT(modelWords).t('aiChatDeleteFailed'))
    },
    onSuccess: () => queries.invalidateQueries({ queryKey: CHAT_SESSIONS_KEY }),
    onError: logFailure('[useDeleteChatSession] Failed to delete chat session:'),
  })
}

async function readRemembered(userId: string): Promise<ListedChatSession[]> {
  const rows = await desktop.cache.getChatSessions(userId).catch(logFailure('[useChatSessions] cache not read:'))
  return (rows ?? []) as unknown as ListedChatSession[]
}
