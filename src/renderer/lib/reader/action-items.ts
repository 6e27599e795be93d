/** Action items as the reader shows and changes them. */

import type { ActionItem, TranscriptDetail, TranscriptSpeaker } from '@shared/cloud/transcripts'
import { namesInWriting, speakerNameFor } from '@shared/speakers/names'

const WITH_SPEAKER_WORD = /^speaker[\s_-]*([a-z0-9]{1,3})$/i
const LETTERS_ALONE = /^([A-Z]{1,2})$/

type WithItems = Pick<TranscriptDetail, 'actionItems'>

/** The name of the voice that the item was given to, when only one person can be meant; else the owner as written. */
export function actionItemOwner(
  owner: string | null | undefined,
  speakers: readonly TranscriptSpeaker[] | undefined,
): string {
  const written = owner?.trim() ?? ''
  const letters = (WITH_SPEAKER_WORD.exec(written) ?? LETTERS_ALONE.exec(written))?.[1]
  return (letters && speakerNameFor(namesInWriting(speakers ?? []), letters)) || written
}

/** The same detail when nothing changes. */
export function withItemDone<Detail extends WithItems>(detail: Detail, key: string, done: boolean): Detail {
  return withItem(detail, key, (item) => (item.done === done ? item : { ...item, done }))
}

export function withItemEdited<Detail extends WithItems>(
  detail: Detail,
  key: string,
  edit: Pick<ActionItem, 'owner' | 'due'>,
): Detail {
  return withItem(detail, key, (item) => ({ ...item, ...edit }))
}

function withItem<Detail extends WithItems>(
  detail: Detail,
  key: string,
  change: (item: ActionItem) => ActionItem,
): Detail {
  const actionItems = detail.actionItems.map((item) => (item.key === key ? change(item) : item))
  return actionItems.every((item, index) => item === detail.actionItems[index]) ? detail : { ...detail, actionItems }
}
