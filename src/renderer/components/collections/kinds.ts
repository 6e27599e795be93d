import type { MessageKey } from '@renderer/lib/i18n'
import type { collectionFormWords } from './words'

type Key = MessageKey<typeof collectionFormWords>

interface Template {
  kind: string
  titleKey: Key
  hintKey: Key
}

/** What a collection can be made for. `custom` comes last and has a row of its own. */
export const TEMPLATES: readonly Template[] = [
  { kind: 'project', titleKey: 'v2CollectionsKindProject', hintKey: 'v2CollectionsKindProjectHint' },
  { kind: 'deal', titleKey: 'v2CollectionsKindDeal', hintKey: 'v2CollectionsKindDealHint' },
  { kind: 'interviews', titleKey: 'v2CollectionsKindInterviews', hintKey: 'v2CollectionsKindInterviewsHint' },
  { kind: 'meetings', titleKey: 'v2CollectionsKindMeetings', hintKey: 'v2CollectionsKindMeetingsHint' },
  { kind: 'hiring', titleKey: 'v2CollectionsKindHiring', hintKey: 'v2CollectionsKindHiringHint' },
  { kind: 'personal', titleKey: 'v2CollectionsKindPersonal', hintKey: 'v2CollectionsKindPersonalHint' },
  { kind: 'custom', titleKey: 'v2CollectionsKindCustom', hintKey: 'v2CollectionsKindCustomHint' },
]

/** The word for the template that a collection was made from; null where that says nothing. */
export function kindKey(kind: string): Key | null {
  const template = TEMPLATES.find((each) => each.kind === kind && kind !== 'custom')
  return template?.titleKey ?? null
}
