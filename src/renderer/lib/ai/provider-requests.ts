/*
 * Fetches the AI provider list as a bounded JSON read of one fixed path.
 */
import { readJsonWithLimit } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import type { AiProvidersReply } from '@shared/cloud/ai'

export function getAiProviders(): Promise<AiProvidersReply> {
  return readJsonWithLimit(apiPath`/ai/providers`)
}
