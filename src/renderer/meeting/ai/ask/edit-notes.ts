/** Rewrites the notes on request. Only a whole answer replaces them, and never what was typed while it was written. */
import { getT } from '@renderer/lib/i18n'
import { reinjectImages, stripBase64ImagesForLLM } from '@shared/notes/pictures'
import { withoutCodeFence } from '@shared/summary/answer-text'
import { buildEditPrompt } from './edit-prompt'
import type { AskAnswer, AskOptions, AskQuestionHandler } from './types'
import { askWords } from './words'

/** A shorter answer may be a remark, or nonsense, and no version of the notes. */
const MIN_SIZE_SHARE = 0.3
const LIST_ITEM_OR_HEADING = /^(?:[-*+]|\d+[.)]|#{1,6})\s/

export interface EditableNotes {
  read(): string
  replace(markdown: string): void
}

/** Returns what the conversation shows of it. */
export async function editNotes(
  ask: AskQuestionHandler,
  instruction: string,
  notes: EditableNotes,
  { signal, onCpuRoute }: Pick<AskOptions, 'signal' | 'onCpuRoute'>,
): Promise<AskAnswer> {
  const { t } = getT(askWords)
  const before = notes.read()
  if (!before.trim()) return { outcome: 'notice', text: t('meetingAskNoNotes') }

  const sent = stripBase64ImagesForLLM(before)
  const prompt = buildEditPrompt(instruction, sent)
  const answer = await ask(prompt, [], { mode: 'edit', signal, onCpuRoute })
  if (signal?.aborted) return { outcome: 'stopped', text: '' }
  if (answer.outcome === 'notice') return answer
  if (answer.outcome !== 'answered') return { ...answer, text: '' }

  const rewritten = withoutCodeFence(answer.text)
  if (!rewritten.trim()) return { outcome: 'failed', text: '', error: t('meetingAskEmpty') }
  if (!isVersionOf(sent, rewritten)) return { outcome: 'notice', text: t('meetingAskNoRewrite') }
  if (notes.read() !== before) return { outcome: 'notice', text: t('meetingAskNotesChangedMeanwhile') }
  notes.replace(reinjectImages(before, rewritten))
  return { outcome: 'answered', text: t('meetingAskNotesUpdated'), source: answer.source }
}

/** "Shorten my notes to three points" leaves little too, as a list, and "Keep only the decision" a line of the notes. */
function isVersionOf(notes: string, rewritten: string): boolean {
  const lines = new Set(linesOf(notes))
  return (
    sizeOf(rewritten) >= sizeOf(notes) * MIN_SIZE_SHARE ||
    linesOf(rewritten).every((line) => lines.has(line) || LIST_ITEM_OR_HEADING.test(line))
  )
}

/** In bytes, since a Chinese translation has a quarter of the characters. */
function sizeOf(text: string): number {
  return new Blob([text]).size
}

function linesOf(markdown: string): string[] {
  return markdown
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
}
