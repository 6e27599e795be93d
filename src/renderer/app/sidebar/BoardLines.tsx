import { useT } from '@renderer/lib/i18n'
import { useLibraryCounts } from '@renderer/lib/library/counts'
import { useOnlyHereLine } from '@renderer/lib/library/queries'
import { PLACES } from '@renderer/lib/navigation/places'
import { useSuggestionsInbox } from '@renderer/lib/suggestions/queries'
import { frameWords } from '../words'
import type { SidebarItemId } from './active-item'
import { NavLine } from './NavLine'

export function BoardLines({ active }: { active: SidebarItemId | null }) {
  const { t } = useT(frameWords)
  const counts = useLibraryCounts()
  const onlyHereLine = useOnlyHereLine()
  const suggestions = (counts?.suggestionsWaiting ?? 0) + (useSuggestionsInbox().data?.badge ?? 0)

  function lineOf(id: SidebarItemId & keyof typeof PLACES) {
    const { href, icon, label } = PLACES[id]
    return { id, href, icon, label: t(label), isCurrent: id === active }
  }

  return (
    <>
      <NavLine {...lineOf('home')} />
      <NavLine {...lineOf('calendar')} />
      <NavLine {...lineOf('ask')} hint={t('v2ShellAskHint')} />
      <div className="h-3.5 shrink-0 in-data-short:h-2" />
      {/* The number is that of the cloud, and the list may be longer. */}
      <NavLine {...lineOf('all')} count={counts?.all} countLabel={onlyHereLine} />
      <NavLine {...lineOf('meetings')} count={counts?.meetings} />
      <NavLine {...lineOf('imports')} count={counts?.uploadsAndLinks} />
      <NavLine {...lineOf('local')} />
      <NavLine {...lineOf('people')} />
      <NavLine
        {...lineOf('suggestions')}
        count={suggestions}
        tone="ai"
        countLabel={t('v2ShellSuggestionsWaiting', { count: suggestions })}
      />
      {Boolean(counts?.sharedWithMe) && <NavLine {...lineOf('shared')} count={counts?.sharedWithMe} />}
    </>
  )
}
