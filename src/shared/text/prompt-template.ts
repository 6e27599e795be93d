/** The one text of a saved prompt, with a heading over each of its parts. */

import type { Prompt, PromptParts } from '../cloud/prompts'
import { fillTemplate } from './fill'

export const INPUT_PLACEHOLDER = '{{INPUT}}'

const HEADING = /##[^\S\n]*(Role|Context|Task|Input|Output\s*Format|Constraints)[^\S\n]*\n/gi

type Sections = PromptParts & { input?: string }

const FIELD_OF_HEADING: Record<string, keyof Sections> = {
  role: 'role',
  context: 'context',
  task: 'task',
  input: 'input',
  outputformat: 'outputFormat',
  constraints: 'constraints',
}

export function buildRawTemplate(parts: { [Part in keyof PromptParts]?: string | null }, inputPlaceholder?: string) {
  const sections = [
    ['Role', parts.role],
    ['Context', parts.context],
    ['Task', parts.task],
    ['Input', inputPlaceholder || INPUT_PLACEHOLDER],
    ['Output Format', parts.outputFormat],
    ['Constraints', parts.constraints],
  ]
  return sections.flatMap(([heading, text]) => (text ? `## ${heading}\n${text}` : [])).join('\n\n')
}

/** Only the parts that it has. Other sections are left out. */
export function parseRawTemplate(template: string): PromptParts {
  const { input: _input, ...parts } = readSections(template)
  return parts
}

/** What is asked in a message that a prompt may have made: the words typed after its name or, without any, its task. */
export function askedInMessage(message: string): string {
  const { input, task } = readSections(`${message}\n`)
  return (input !== undefined && (input || task)) || message
}

function readSections(template: string): Sections {
  const text = template.replaceAll('\r\n', '\n')
  const sections: Sections = {}
  const heading = new RegExp(HEADING)
  for (let found = heading.exec(text); found; found = heading.exec(text)) {
    // The content may be empty: the next heading then follows at once.
    const start = heading.lastIndex - 1
    const length = text.slice(start).search(/\n##\s/)
    const end = length < 0 ? text.length : start + length
    const field = FIELD_OF_HEADING[(found[1] ?? '').toLowerCase().replace(/\s/g, '')]
    if (field) sections[field] = text.slice(start, end).trim()
    heading.lastIndex = end
  }
  return sections
}

/** The message that a prompt and the words typed after its name make. Without a place for them, they follow it. */
export function constructPromptFromTemplate(
  prompt: Pick<Prompt, 'templateRaw' | 'inputPlaceholder' | keyof PromptParts>,
  input: string,
): string {
  const placeholder = prompt.inputPlaceholder || INPUT_PLACEHOLDER
  const template = prompt.templateRaw.trim() || buildRawTemplate(prompt, placeholder)
  if (template.includes(placeholder)) return fillTemplate(template, { [placeholder]: input }).trim()
  return `${template}\n\n${input}`.trim()
}
