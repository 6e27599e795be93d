/** The models think before they answer. These rules keep the thought from crowding out, or leaking into, the answer. */
import { type ChatWrapper, QwenChatWrapper } from 'node-llama-cpp'
import type { LlmPromptInput } from '../protocol'
import type { LoadedModel } from './load-model'

/** Qwen3 obeys this in a prompt by itself; later models do not. */
const NO_THINK_SWITCH = '/no_think'
const THOUGHT_END = '</think>'
/** With less room than this a thought is cut off before it helps. */
const MIN_THOUGHT_ROOM_TOKENS = 128

/**
 * `roomTokens` is what the prompt leaves of the usable context. A longer thought would make the binding cut the prompt,
 * and one that uses up `maxTokens` would leave no answer.
 */
export function resolveThoughtBudget(input: LlmPromptInput, roomTokens: number): number {
  const { thoughtTokens, maxTokens = roomTokens, prompt, system = '' } = input
  if (roomTokens < MIN_THOUGHT_ROOM_TOKENS) return 0
  if (thoughtTokens !== undefined) return Math.min(thoughtTokens, roomTokens)
  if (prompt.includes(NO_THINK_SWITCH) || system.includes(NO_THINK_SWITCH)) return 0
  return Math.floor(Math.min(maxTokens, roomTokens) / 2)
}

/** A budget of 0 alone ends a thought after its first word. This format begins the answer with an empty, closed one. */
export function chatWrapperWithoutThinking({ model, chatWrapper }: LoadedModel): ChatWrapper {
  // The binding gives a Qwen file whose publisher has edited the template a general wrapper.
  const isQwen =
    chatWrapper instanceof QwenChatWrapper || model.fileInfo.metadata.general.architecture.startsWith('qwen3')
  return isQwen ? new QwenChatWrapper({ thoughts: 'discourage' }) : chatWrapper
}

/** A model whose thought was ended by the budget often thinks on in its answer, and ends the thought once more. */
export function dropLeakedThought(answer: string): string {
  return answer.split(THOUGHT_END).findLast((text) => text.trim()) ?? ''
}
