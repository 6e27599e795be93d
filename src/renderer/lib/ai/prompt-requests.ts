/*
 * Carries the account's prompts to and from the cloud, one request for each function. Creating,
 * updating and starring pass the reply through `confirmed`, together with what is already known of
 * the prompt, and return the prompt from its result. Nothing is cached and no failure is caught
 * here; `prompts.ts` wraps these calls, refreshes its copy after a change and logs what fails.
 */
import { fetchWithAuth, readJson, sendJson } from '@renderer/lib/cloud/client'
import { confirmed } from '@renderer/lib/cloud/confirmed'
import { readList } from '@renderer/lib/cloud/lists'
import { apiPath } from '@renderer/lib/cloud/path'
import type { AskModelProfile } from '@shared/cloud/meeting-chat'
import type {
  ImportMode,
  ImportResult,
  Prompt,
  PromptCreateInput,
  PromptExportData,
  PromptExportItem,
  PromptReply,
  PromptsReply,
  PromptsSeeded,
  PromptWizardReply,
} from '@shared/cloud/prompts'

export async function requestPrompts(): Promise<Prompt[]> {
  return (await readList<PromptsReply>(apiPath`/prompts`, 'prompts')).prompts
}

export async function createPrompt(prompt: PromptCreateInput): Promise<Prompt> {
  const reply = await sendJson<PromptReply>('POST', apiPath`/prompts`, prompt)
  return confirmed(reply, { prompt: { name: prompt.name } }).prompt
}

/** Only what is given changes. An empty text or list clears a field. */
export async function updatePrompt(id: string, changes: Partial<PromptCreateInput>): Promise<Prompt> {
  const reply = await sendJson<PromptReply>('PATCH', apiPath`/prompts/${id}`, changes)
  // The id and all the changes go to `confirmed`, where a new prompt has only its name to offer.
  return confirmed(reply, { prompt: { id, ...changes } }).prompt
}

export async function deletePrompt(id: string): Promise<void> {
  await fetchWithAuth(apiPath`/prompts/${id}`, { method: 'DELETE' })
}

export async function recordPromptUsage(id: string): Promise<void> {
  await fetchWithAuth(apiPath`/prompts/${id}/use`, { method: 'POST' })
}

/**
 * The request names no wanted state, so only the id can be given to `confirmed`. Callers must read
 * the new state from the returned prompt.
 */
export async function togglePromptFavorite(id: string): Promise<Prompt> {
  const reply = await sendJson<PromptReply>('POST', apiPath`/prompts/${id}/favorite`)
  return confirmed(reply, { prompt: { id } }).prompt
}

/**
 * `Partial` makes callers allow for counts or other fields that the reply leaves out.
 */
export function seedStarterPrompts(): Promise<Partial<PromptsSeeded>> {
  return sendJson('POST', apiPath`/prompts/seed`)
}

export function importPrompts(prompts: PromptExportItem[], mode: ImportMode): Promise<ImportResult> {
  return sendJson('POST', apiPath`/prompts/import`, { prompts, mode })
}

export async function exportPrompts(): Promise<PromptExportData> {
  return readJson(await fetchWithAuth(apiPath`/prompts/export`))
}

export function structurePromptWithWizard(prompt: string, model: AskModelProfile): Promise<PromptWizardReply> {
  return sendJson('POST', apiPath`/prompts/wizard`, { prompt, model })
}
