/** Action items as the reader shows and changes them. */

import type { ActionItem, TranscriptDetail, TranscriptSpeaker } from '@shared/cloud/transcripts'
import { bareSpeakerLabel, isPlaceholderName } from '@shared/speakers/labels'

const WITH_SPEAKER_WORD = /^speaker[\s_-]*([a-z0-9]{1,3})$/i
const LETTERS_ALONE = /^([A-Z]{1,2})$/

type WithItems = Pick<TranscriptDetail, 'actionItems'>

/** The name of the voice that the item was given to, when only one person can be meant; else the owner as written. */
export function actionItemOwner(
  owner: string | null | undefined,
  speakers: readonly TranscriptSpeaker[] | undefined,
): string {
  const written = owner?.trim() ?? ''
  const letters = (WITH_SPEAKER_WORD.exec(written) ?? LETTERS_ALONE.exec(written))?.[1]?.toLowerCase()
  if (!letters) return written

  const voices = (speakers ?? []).filter(({ label }) => lettersOf(label) === letters)
  const names = new Set(
    voices.map(({ label, displayName }) => {
      const name = displayName?.trim() ?? ''
      return isPlaceholderName(name, label) ? '' : name
    }),
  )
  const [name] = names
  return (names.size === 1 && name) || written
}

/** Without the number of the connection that a live label begins with. */
function lettersOf(label: string): string {
  return bareSpeakerLabel(label.replace(/^\d+:/, '')).toLowerCase()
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
