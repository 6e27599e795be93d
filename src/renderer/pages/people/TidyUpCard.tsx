import { Button } from '@renderer/components/ui/Button'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useT } from '@renderer/lib/i18n'
import { tidyFix, tidyKey } from '@renderer/lib/people/model'
import { tidyFixLabel, tidyLine } from '@renderer/lib/people/tidy'
import type { TidySuggestion } from '@shared/cloud/people'
import { PanelSection } from './PersonActivity'
import { PersonAvatar } from './PersonAvatar'
import type { PeopleActions } from './use-people-actions'
import { peopleWords } from './words'

/** An answered one makes room for the next. */
const SHOWN = 5

interface TidyUpCardProps {
  suggestions: readonly TidySuggestion[]
  actions: PeopleActions
}

/** What the service would like to ask about the list of people. */
export function TidyUpCard({ suggestions, actions }: TidyUpCardProps) {
  const { t } = useT(peopleWords)
  const shown = suggestions.slice(0, SHOWN)
  const isPair = ({ kind }: TidySuggestion) => kind === 'variant' || kind === 'turn_round'
  const groups = [
    { title: t('tidySame'), items: shown.filter(isPair) },
    { title: t('tidyOthers'), items: shown.filter((suggestion) => !isPair(suggestion)) },
  ]
  return (
    <>
      <header>
        <h2 className="font-strong text-lead">
          {suggestions.length > 0 ? t('tidyTitle', { count: suggestions.length }) : t('tidyDone')}
        </h2>
        {suggestions.length > 0 && <p className="text-tx2">{t('tidyBody')}</p>}
      </header>
      {groups.map(
        ({ title, items }) =>
          items.length > 0 && (
            <PanelSection key={title} title={title}>
              <ul>
                {items.map((suggestion) => (
                  <TidyItem key={tidyKey(suggestion)} suggestion={suggestion} actions={actions} />
                ))}
              </ul>
            </PanelSection>
          ),
      )}
      {suggestions.length > SHOWN && (
        <p className="text-small text-tx3">{t('tidyMore', { count: suggestions.length - SHOWN })}</p>
      )}
    </>
  )
}

function TidyItem({ suggestion, actions }: { suggestion: TidySuggestion; actions: PeopleActions }) {
  const { t } = useT(peopleWords)
  const { person, other } = suggestion
  const fix = tidyFix(suggestion)
  const [apply, isApplying] = useBusyAction(() => {
    if (fix.kind === 'merge') return actions.doMerge(person, fix.into)
    if (fix.kind === 'rename') return actions.doTidyRename(person.key, fix.name)
    const shown = { key: person.key, hidden: false, notPerson: false }
    return actions.doVisibility([shown], { hidden: true, notPerson: fix.notPerson })
  })
  const [dismiss, isDismissing] = useBusyAction(() => actions.doDismiss(suggestion))
  return (
    <li className="flex gap-3 py-2">
      <PersonAvatar person={person} className="size-7 text-note" />
      <div className="min-w-0 flex-1">
        <p className="wrap-anywhere text-pretty">{tidyLine(suggestion, t)}</p>
        <div className="mt-2 flex flex-wrap gap-1">
          <Button variant="ai" size="sm" loading={isApplying} disabled={isDismissing} onClick={apply}>
            {tidyFixLabel(suggestion, t)}
          </Button>
          <Button variant="ghost" size="sm" loading={isDismissing} disabled={isApplying} onClick={dismiss}>
            {t(other ? 'tidyKeepTwo' : 'tidyKeep')}
          </Button>
        </div>
      </div>
    </li>
  )
}
