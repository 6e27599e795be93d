/** The views of the library that the sidebar leads to, by the `in` of the address. */

import type { MessageKey } from '@renderer/lib/i18n'
import { localSourceTypeForSurface, type Transcript } from '@renderer/lib/library/entries'
import { PLACES } from '@renderer/lib/navigation/places'
import { copiesOf } from '@shared/recordings/copies'
import type { libraryPageWords } from './words'

type Key = MessageKey<typeof libraryPageWords>

export interface ListView {
  title: Key
  empty: [title: Key, body: Key]
  includes(recording: Transcript): boolean
}

export interface ComingView {
  title: Key
  coming: [title: Key, body: Key]
}

const ALL: ListView = {
  title: PLACES.all.label,
  empty: ['libraryEmptyAll', 'libraryEmptyAllBody'],
  includes: () => true,
}

const VIEWS = new Map<string, ListView | ComingView>(
  Object.entries({
    meetings: {
      title: PLACES.meetings.label,
      empty: ['libraryEmptyMeetings', 'libraryEmptyMeetingsBody'],
      includes: (recording) => sourceOf(recording) === 'meeting',
    },
    imports: {
      title: PLACES.imports.label,
      empty: ['libraryEmptyImports', 'libraryEmptyImportsBody'],
      includes: (recording) => sourceOf(recording) !== 'meeting',
    },
    local: { title: PLACES.local.label, empty: ['libraryEmptyLocal', 'libraryEmptyLocalBody'], includes: isLocal },
    suggestions: {
      title: PLACES.suggestions.label,
      coming: ['libraryComingSuggestionsTitle', 'libraryComingSuggestionsBody'],
    },
    shared: { title: PLACES.shared.label, coming: ['libraryComingSharedTitle', 'libraryComingSharedBody'] },
    people: { title: PLACES.people.label, coming: ['comingPeopleTitle', 'comingPeopleBody'] },
    collection: { title: 'comingCollection', coming: ['comingCollectionTitle', 'comingCollectionBody'] },
    trash: { title: 'libraryTrash', coming: ['libraryComingTrashTitle', 'libraryComingTrashBody'] },
  } satisfies Record<string, ListView | ComingView>),
)

export function viewNamed(name: string): ListView | ComingView {
  return VIEWS.get(name.replace(/:.*/, '')) ?? ALL
}

/** Nothing of it is in the account. */
export function isLocal(recording: Transcript): boolean {
  return copiesOf(recording).onlyHere !== null
}

export function sourceOf(recording: Transcript): 'meeting' | 'live' | 'screen' | 'link' | 'upload' {
  if (isLocal(recording)) return localSourceTypeForSurface(recording.surface)
  if (/meeting|^extension$/.test(recording.sourceType)) return 'meeting'
  if (/screen/.test(recording.sourceType)) return 'screen'
  if (/live|stream/.test(recording.sourceType)) return 'live'
  return recording.originalUrl ? 'link' : 'upload'
}
