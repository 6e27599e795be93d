/*
 * Turns open questions about the list of people into rows with a fix and a refusal. Pairs of
 * similar voices and suggestions about duplicates share one section, and the remaining suggestions
 * get a second one. The rows keep only their own busy and dialog state; every change goes through
 * the actions passed in, and a row leaves when the parent hands down new lists. The card for
 * unnamed voices closes the page when it is available.
 */
import { Button } from '@renderer/components/ui/Button'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useT } from '@renderer/lib/i18n'
import { tidyFix, tidyKey } from '@renderer/lib/people/model'
import { tidyFixLabel, tidyLine } from '@renderer/lib/people/tidy'
import type { PersonSummary, TidySuggestion } from '@shared/cloud/people'
import type { SameVoicePair } from '@shared/cloud/voices'
import { useState } from 'react'
import { BulkMergeDialog } from './BulkMergeDialog'
import { PanelSection } from './PersonActivity'
import { PersonAvatar } from './PersonAvatar'
import { UnnamedVoicesCard } from './UnnamedVoicesCard'
import type { PeopleActions } from './use-people-actions'
import { peopleWords } from './words'

/** An answered one makes room for the next. */
const SHOWN = 5

interface TidyUpCardProps {
  suggestions: readonly TidySuggestion[]
  /** People whose voices sound like one. */
  pairs: readonly SameVoicePair[]
  /** Voices that nobody has named can be looked for, and get one of these names. */
  unnamed: { people: readonly PersonSummary[] } | null
  actions: PeopleActions
}

/** What the service would like to ask about the list of people. */
export function TidyUpCard({ suggestions, pairs, unnamed, actions }: TidyUpCardProps) {
  const { t } = useT(peopleWords)
  // Counts everything that is open, not just what is drawn. With 7 suggestions and 2 pairs the
  // title says 9, both pairs and 5 suggestions are shown, and the last line speaks of 2 more. At 0
  // the header says that all is done, unless the card for unnamed voices is there to fill the
  // space.
  const count = suggestions.length + pairs.length
  // The cut comes before the split into sections, so the two together never hold more than SHOWN
  // suggestions. Pairs are not cut.
  const shown = suggestions.slice(0, SHOWN)
  // These two kinds stand under the same heading as the voice pairs. Every other kind goes to the
  // second section.
  const isPair = ({ kind }: TidySuggestion) => kind === 'variant' || kind === 'turn_round'
  const alike = shown.filter(isPair)
  const others = shown.filter((suggestion) => !isPair(suggestion))
  // The key comes from the suggestion and not from its position, so a row's busy state stays with
  // its own question when an answered one above it goes away.
  const drawItem = (suggestion: TidySuggestion) => (
    <TidyItem key={tidyKey(suggestion)} suggestion={suggestion} actions={actions} />
  )
  return (
    <>
      {(count > 0 || !unnamed) && (
        <header>
          <h2 className="font-strong text-lead">{count > 0 ? t('tidyTitle', { count }) : t('tidyDone')}</h2>
          {count > 0 && <p className="text-tx2">{t('tidyBody')}</p>}
        </header>
      )}
      {pairs.length + alike.length > 0 && (
        <PanelSection title={t('tidySame')}>
          <ul>
            {pairs.map((pair) => (
              <SameVoiceItem key={`${pair.a.key} ${pair.b.key}`} pair={pair} actions={actions} />
            ))}
            {alike.map(drawItem)}
          </ul>
        </PanelSection>
      )}
      {others.length > 0 && (
        <PanelSection title={t('tidyOthers')}>
          <ul>{others.map(drawItem)}</ul>
        </PanelSection>
      )}
      {suggestions.length > SHOWN && (
        <p className="text-small text-tx3">{t('tidyMore', { count: suggestions.length - SHOWN })}</p>
      )}
      {unnamed && <UnnamedVoicesCard people={unnamed.people} />}
    </>
  )
}

/** Merging asks which of the two names stays. */
function SameVoiceItem({ pair: { a, b }, actions }: { pair: SameVoicePair; actions: PeopleActions }) {
  const { t } = useT(peopleWords)
  const [isMerging, setMerging] = useState(false)
  // Refusing acts at once, while merging first opens a dialog. The merge button is disabled during
  // the refusal so that a pair can't get both answers.
  const [refuse, isRefusing] = useBusyAction(() => actions.doNotSame(a, b))
  return (
    <li className="flex gap-3 py-2">
      <PersonAvatar person={a} className="size-7 text-note" />
      <div className="min-w-0 flex-1">
        <p className="wrap-anywhere text-pretty">{t('sameVoice', { a: a.name, b: b.name })}</p>
        <div className="mt-2 flex flex-wrap gap-1">
          <Button variant="ai" size="sm" disabled={isRefusing} onClick={() => setMerging(true)}>
            {t('tidyFixMerge')}
          </Button>
          <Button variant="ghost" size="sm" loading={isRefusing} onClick={refuse}>
            {t('notTheSame')}
          </Button>
        </div>
      </div>
      {isMerging && (
        <BulkMergeDialog
          people={[a, b]}
          onMerge={async (into, options) => {
            // The first argument is the person who is merged away, the second the one who stays.
            // If the dialog returns a, then b goes into a; otherwise a goes into b. The comparison
            // uses keys, so it holds even if the dialog hands back a copy.
            await actions.doMerge(into.key === a.key ? b : a, into, options)
          }}
          onClose={() => setMerging(false)}
        />
      )}
    </li>
  )
}

/**
 * tidyFix decides what the main button does and tidyFixLabel what it says, both from the same
 * suggestion. Each button is disabled while the other is working, so one suggestion isn't fixed
 * and dismissed at the same time.
 */
function TidyItem({ suggestion, actions }: { suggestion: TidySuggestion; actions: PeopleActions }) {
  const { t } = useT(peopleWords)
  const { person, other } = suggestion
  const fix = tidyFix(suggestion)
  const [apply, isApplying] = useBusyAction(() => {
    if (fix.kind === 'merge') return actions.doMerge(person, fix.into)
    if (fix.kind === 'rename') return actions.doTidyRename(person.key, fix.name)
    // Reached by every fix that is neither a merge nor a rename. The person is hidden in any case,
    // and the fix decides whether they are also marked as not a person. This object gives the
    // state before the change, with both flags off.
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
