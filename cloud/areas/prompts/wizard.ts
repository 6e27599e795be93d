/*
 * Asks a language model to rewrite a rough request under fixed headings and cuts the answer into
 * fields. The parts of the prompt come from the shared template parser, while the title and the
 * suggestions are read here by their headings. The command name is derived from the title, and is
 * not checked against names in use.
 */
import { type UserLanguageModel, unusableAnswer } from '@cloud/areas/ai/language-model'
import type { PromptWizardReply } from '@shared/cloud/prompts'
import { withoutCodeFence } from '@shared/summary/answer-text'
import { fillTemplate } from '@shared/text/fill'
import { parseRawTemplate } from '@shared/text/prompt-template'
import { commandName } from './synced-prompts'

/**
 * 'Title' and 'Suggestions' are looked up by these words further down, so a heading renamed here
 * must be renamed there too.
 */
const REQUEST = `Somebody wants to reuse this request to an assistant that answers from recordings of meetings:

<request>
{request}
</request>

Write it as a clear prompt. Keep its language and its intention. Use exactly these headings, and leave out a heading that would stay empty:

## Title
A short name for the prompt.
## Role
Who the assistant should be.
## Context
What it should know.
## Task
What it should do.
## Output Format
What the answer should look like.
## Constraints
What it must keep to.
## Suggestions
Up to three short bullets with what could be said more clearly.`

/** A thorough answer is thought over first. */
const THOUGHT_TOKENS = 1024

interface RoughRequest {
  text: string
  isThorough: boolean
}

/** Has the language model turn a rough request into the parts of a prompt. */
export async function structurePrompt(
  model: UserLanguageModel,
  { text: request, isThorough }: RoughRequest,
  signal: AbortSignal,
): Promise<PromptWizardReply> {
  const thoughtTokens = isThorough ? THOUGHT_TOKENS : 0
  const job = { prompt: fillTemplate(REQUEST, { '{request}': request }), transcript: request, thoughtTokens }
  const answer = withoutCodeFence(await model.write(job, signal))
  const parts = parseRawTemplate(answer)
  // The task is the one part a prompt cannot do without; other parts may be absent.
  if (!parts.task) throw unusableAnswer()
  // Without a title, the first 60 characters of the request stand in for it.
  const displayName = sectionOf(answer, 'Title').split('\n')[0]?.slice(0, 100) || request.slice(0, 60)
  // '- Name the team' and '1. Name the team' both become 'Name the team'; lines with nothing left
  // are dropped.
  const suggestions = sectionOf(answer, 'Suggestions')
    .split('\n')
    .flatMap((line) => line.replace(/^[-*\d.\s]+/, '').trim() || [])
  return { structured: { ...parts, displayName, name: commandName(displayName) }, suggestions: suggestions.slice(0, 3) }
}

function sectionOf(answer: string, heading: string): string {
  return new RegExp(`## ${heading}[^\\S\\n]*\\n([\\s\\S]*?)(?=\\n##\\s|$)`, 'i').exec(answer)?.[1]?.trim() ?? ''
}
