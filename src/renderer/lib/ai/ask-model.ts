/** What a question of the Ask page is about, who answers it, and how its chat is listed. */

import { type LocalMembership, localCountByCollection } from '@renderer/lib/collections/memberships'
import { formatDate, parseDate } from '@renderer/lib/dates'
import { isLocalAiModel } from '@renderer/lib/local-mode/default-ai-model'
import type { ChatSession, NewChatSession } from '@shared/cloud/ai-chat'
import type { CollectionColor } from '@shared/cloud/collections'
import type { AskModelProfile } from '@shared/cloud/meeting-chat'
import type { TranscriptListItem } from '@shared/cloud/transcripts'
import { isRecord } from '@shared/json'
import { isLocalOnlyTranscriptId } from '@shared/recordings/ids'
import { DAY } from '@shared/time/durations'
import { isLocalChatSessionId } from './chats/local-chats'

export type AskScope =
  | { kind: 'everything' }
  /** While the collections are not known, it has neither colour nor count. */
  | { kind: 'collection'; collectionId: string; name: string; color?: CollectionColor; count?: number }
  | { kind: 'pick'; ids: string[] }
  /** One recording that is only on this computer. */
  | { kind: 'local'; transcriptId: string; title: string }

/** A scope that another page hands over in the navigation's state. */
export function isScope(value: unknown): value is AskScope {
  if (!isRecord(value)) return false
  if (value.kind === 'collection') return typeof value.collectionId === 'string'
  if (value.kind === 'pick') return Array.isArray(value.ids)
  if (value.kind === 'local') return typeof value.transcriptId === 'string'
  return value.kind === 'everything'
}

/** How many recordings the cloud can't read for it, because they are only on this computer. */
export function localItemsLeftOut(
  scope: AskScope,
  recordings: readonly Pick<TranscriptListItem, 'id'>[],
  memberships: readonly LocalMembership[],
): number {
  if (scope.kind === 'collection') return localCountByCollection(memberships).get(scope.collectionId) ?? 0
  return scope.kind === 'everything' ? recordings.filter(({ id }) => isLocalOnlyTranscriptId(id)).length : 0
}

/** Null for a pick of which nothing may leave: the service would take it for a chat about everything. */
export function cloudChatRequest(
  scope: Exclude<AskScope, { kind: 'local' }>,
  modelProfile: AskModelProfile,
  collectionTitle?: string,
): NewChatSession | null {
  if (scope.kind === 'collection')
    return { projectId: scope.collectionId, modelProfile, contextMode: 'auto', title: collectionTitle }
  if (scope.kind === 'everything') return { scopeType: 'cross_meeting', modelProfile }
  const transcriptIds = scope.ids.filter((id) => id && !isLocalOnlyTranscriptId(id))
  return transcriptIds.length > 0 ? { transcriptIds, modelProfile, contextMode: 'auto' } : null
}

export interface AskEngine {
  engine: 'local' | 'cloud'
  /** What this computer can't answer, the cloud may. */
  cloudFallback: boolean
}

interface EngineInputs {
  isLocalChat: boolean
  isPick: boolean
  defaultAiModel: string | undefined
  mayFallBack: boolean
}

/** Only the cloud has everything, and only this computer has what is kept here. */
export function askEngine({ isLocalChat, isPick, defaultAiModel, mayFallBack }: EngineInputs): AskEngine {
  if (isLocalChat) return { engine: 'local', cloudFallback: false }
  return isPick && isLocalAiModel(defaultAiModel)
    ? { engine: 'local', cloudFallback: mayFallBack }
    : { engine: 'cloud', cloudFallback: false }
}

export const ASK_HREF = { chats: '/ask', prompts: '/ask/prompts' }

export function askChatHref(chatId: string): string {
  return `${ASK_HREF.chats}/${encodeURIComponent(chatId)}`
}

type ChatPlace =
  | { kind: 'local' }
  | { kind: 'everything' }
  | { kind: 'collection'; collectionId: string }
  | { kind: 'recordings'; count: number }

type ListedChat = Pick<ChatSession, 'id' | 'scopeType' | 'sourceCount' | 'projectId'> & { isLocalOnly?: boolean }

export function chatPlace({ id, isLocalOnly, projectId, scopeType, sourceCount }: ListedChat): ChatPlace {
  if (isLocalOnly || isLocalChatSessionId(id)) return { kind: 'local' }
  if (projectId) return { kind: 'collection', collectionId: projectId }
  const count = Number(sourceCount) || 0
  return scopeType === 'cross_meeting' && count === 0 ? { kind: 'everything' } : { kind: 'recordings', count }
}

/** The time of a chat of today, the weekday of one of this week, and else the day. */
export function listWhen(time: string, locale: string, now = Date.now()): string {
  const date = parseDate(time)
  if (!date) return ''
  if (date.toDateString() === new Date(now).toDateString()) return formatDate(date, 'time', locale)
  const age = now - date.getTime()
  return formatDate(date, age > 0 && age < 6 * DAY ? 'weekdayShort' : 'day', locale)
}
