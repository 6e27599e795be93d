/*
 * Thin wrappers over the cloud client: each builds its address with `apiPath` and returns the
 * reply as the declared type. Nothing is caught here, so a failed request rejects to the caller.
 * Reading a recording's chat and adding to it share one address and differ in the method.
 */
import { readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import type { AiProvidersReply } from '@shared/cloud/ai'
import type { TranscriptChatMessage } from '@shared/cloud/meeting-chat'

export function getAiProviders(): Promise<AiProvidersReply> {
  return readJsonWithLimit(apiPath`/ai/providers`)
}

export async function getTranscriptChatHistory(mediaId: string): Promise<{ messages: TranscriptChatMessage[] }> {
  return readJsonWithLimit(apiPath`/transcribe/${mediaId}/chat`)
}

export async function sendTranscriptChatMessage(
  mediaId: string,
  message: string,
  provider: string,
  model: string,
): Promise<{ response: string; usage: unknown }> {
  return sendJson('POST', apiPath`/transcribe/${mediaId}/chat`, { message, provider, model })
}
