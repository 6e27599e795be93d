/*
 * Shows one person in full and offers the changes that can be made to them. The person is loaded
 * by key, and the outcome decides between the details, a placeholder and an error. Most changes
 * run through the actions object handed in from outside, while the email card saves its own. At
 * most one form is open at a time, under the header with the rest still visible. The menu button
 * is where focus returns when a form or a button that held it has gone.
 */
import { Button } from '@renderer/components/ui/Button'
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from '@renderer/components/ui/DropdownMenu'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { IconButton } from '@renderer/components/ui/IconButton'
import { type ContextMenuItem, useMenuItems } from '@renderer/components/ui/menu-items'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { formatDate, parseDate } from '@renderer/lib/dates'
import { explainError } from '@renderer/lib/errors'
import { statusOf } from '@renderer/lib/errors/friendly'
import { commonWords, useT } from '@renderer/lib/i18n'
import { allMergeSuggestions } from '@renderer/lib/people/model'
import { usePerson } from '@renderer/lib/people/queries'
import type {
  PersonAlias,
  PersonCompany,
  PersonDetail,
  PersonMergeSuggestion,
  PersonSummary,
} from '@shared/cloud/people'
import { Building2, Ellipsis, Eye, EyeOff, GitMerge, Pencil, Sparkles, Unlink, UserX } from 'lucide-react'
import { useRef, useState } from 'react'
import { Link } from 'react-router'
import { PersonBadges } from './PeopleList'
import { PanelSection, PersonActivity } from './PersonActivity'
import { PersonAvatar } from './PersonAvatar'
import { PersonEmailCard } from './PersonEmailCard'
import { CompanyForm, MergeForm, RenameForm } from './PersonForms'
import { PersonVoicePanel } from './PersonVoicePanel'
import type { PeopleActions } from './use-people-actions'
import { peopleWords } from './words'

/**
 * The key is used up by the loading step; everything else is passed on to the details unchanged.
 */
interface PersonPanelProps {
  personKey: string
  /** The others of the list. */
  people: PersonSummary[]
  companies: PersonCompany[]
  actions: PeopleActions
  companyHref(key: string): string
  /** The third column has what they promised and when they met. */
  hasActivity: boolean
  /** To the user's own voice. */
  onOpenYou(): void
}

export function PersonPanel({ personKey, ...props }: PersonPanelProps) {
  const { t } = useT(peopleWords)
  const common = useT(commonWords)
  const { data, error, isFetching, refetch } = usePerson(personKey)
  // Somebody who was in no recording is gone from People with their voice.
  const isGone = statusOf(error) === 404
  // Data already loaded stays visible when a later request fails, except on a 404, which means the
  // person is gone. The key remounts the details for another person, so an open form with its
  // typed text is not carried over to somebody else.
  if (data && !isGone) return <PersonDetails key={data.key} person={data} {...props} />
  // Neither data nor an error yet: still loading. Past this line there is an error, and a retry is
  // offered unless the person is gone, when asking again would not help.
  if (!error) return <PanelPlaceholder />
  return (
    <EmptyState
      role="alert"
      title={t(isGone ? 'personGone' : 'personFailed')}
      description={!isGone && explainError(error)}
      action={
        !isGone && (
          <Button loading={isFetching} onClick={() => refetch()}>
            {common.t('tryAgain')}
          </Button>
        )
      }
    />
  )
}

/**
 * The three forms are drawn from one place with the same set of props, so a form that needs no
 * companies simply ignores them.
 */
type PersonForm = typeof RenameForm | typeof CompanyForm | typeof MergeForm

function PersonDetails({
  person,
  people,
  companies,
  actions,
  companyHref,
  hasActivity,
  onOpenYou,
}: Omit<PersonPanelProps, 'personKey'> & { person: PersonDetail }) {
  const { t } = useT(peopleWords)
  // The component sits inside an object because a React state setter calls any function it is
  // given. Passing the form directly would run it as an updater instead of storing it.
  const [form, setForm] = useState<{ Form: PersonForm } | null>(null)
  const menuButton = useRef<HTMLButtonElement>(null)
  // Waits a frame so that the form has left the page before focus is moved to the menu button.
  function closeForm() {
    setForm(null)
    requestAnimationFrame(() => takeLostFocus(menuButton.current))
  }
  // The pressed button disappears along with its alias once the two are separated, so focus is
  // offered to the menu button. While one alias is being separated, the buttons of all are
  // disabled.
  const [separate, isSeparating] = useBusyAction(async (alias: PersonAlias) => {
    await actions.doUnmerge(alias)
    takeLostFocus(menuButton.current)
  })
  // Either flag alone is enough to count as not shown.
  const isShown = !person.hidden && !person.notPerson
  // Whoever was added with their voice may be in no recording yet.
  const isMet = person.recordingCount > 0
  // Returns a click handler and does not open anything yet; setVisibility below works the same
  // way.
  const open = (Form: PersonForm) => () => setForm({ Form })
  const setVisibility = (hidden: boolean, notPerson: boolean) => () =>
    actions.doVisibility([person], { hidden, notPerson })
  // The entries follow the two flags. Somebody shown can be hidden or marked as not a person.
  // Somebody merely hidden can be shown or marked. Somebody marked can only be shown again, which
  // clears both flags, just as marking sets both.
  const items: ContextMenuItem[] = [
    { label: t('rename'), icon: Pencil, onClick: open(RenameForm) },
    { label: t('changeCompany'), icon: Building2, onClick: open(CompanyForm) },
    { label: t('mergeWith'), icon: GitMerge, onClick: open(MergeForm) },
    isShown
      ? { label: t('hide'), icon: EyeOff, onClick: setVisibility(true, false) }
      : { label: t('show'), icon: Eye, onClick: setVisibility(false, false) },
    ...(person.notPerson ? [] : [{ label: t('notPerson'), icon: UserX, onClick: setVisibility(true, true) }]),
  ]
  const menu = useMenuItems()

  return (
    <>
      <header className="flex items-center gap-3.5">
        <PersonAvatar person={person} className="size-13 text-head" />
        <div className="min-w-0 flex-1">
          <h2 className="wrap-anywhere font-strong text-lead">
            <bdi>{person.name}</bdi> <PersonBadges person={person} />
          </h2>
          {person.company && (
            <Link
              to={companyHref(person.company.key)}
              aria-label={t('showCompany', { company: person.company.name })}
              className="wrap-anywhere rounded-mark text-tx2 underline-offset-3 hover:underline"
            >
              <bdi>{person.company.name}</bdi>
            </Link>
          )}
          {person.aliases.length > 0 && (
            <ul className="flex flex-wrap gap-x-3 text-small text-tx3">
              {person.aliases.map((alias) => (
                <li key={alias.key} className="flex min-w-0 items-center gap-0.5">
                  <span className="wrap-anywhere">{t('alsoCalled', { names: alias.name })}</span>
                  <IconButton
                    size="sm"
                    label={t('separateAgain', { name: alias.name })}
                    disabled={isSeparating}
                    onClick={() => void separate(alias)}
                    className="size-6"
                  >
                    <Unlink className="size-3.5" />
                  </IconButton>
                </li>
              ))}
            </ul>
          )}
        </div>
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <Button
              ref={menuButton}
              variant="ghost"
              size="icon"
              aria-label={t('actionsFor', { name: person.name })}
              className="-me-2 self-start"
            >
              <Ellipsis />
            </Button>
          </DropdownMenuTrigger>
          <DropdownMenuContent align="end" onCloseAutoFocus={menu.onCloseAutoFocus}>
            {menu.drawItems(items)}
          </DropdownMenuContent>
        </DropdownMenu>
      </header>
      {form && <form.Form person={person} companies={companies} actions={actions} onClose={closeForm} />}
      {isMet ? <Facts person={person} /> : <p className="text-tx2">{t('notMetYet')}</p>}
      {allMergeSuggestions(person, people).map((suggestion) => (
        <SameAs key={`${suggestion.from.key} ${suggestion.into.key}`} {...{ person, suggestion, actions }} />
      ))}
      {hasActivity && isMet && <PersonActivity person={person} />}
      <PanelSection title={t('email')}>
        <PersonEmailCard person={person} />
      </PanelSection>
      <PersonVoicePanel person={person} onOpenYou={onOpenYou} />
    </>
  )
}

/**
 * Expects somebody with at least one recording; the details show a sentence instead for people not
 * met yet.
 */
function Facts({ person: { recordingCount, totalSeconds, firstMetAt } }: { person: PersonDetail }) {
  const { t, locale } = useT(peopleWords)
  const hours = totalSeconds / 3600
  // Below one hour the time is given in minutes, from there on in whole hours. 2700 seconds are
  // 0.75 hours and show as 45 minutes; 5400 seconds are 1.5 hours and round to 2. The unit names
  // are those that Intl number formatting expects.
  const [amount, unit] = hours < 1 ? [Math.round(hours * 60), 'minute'] : [Math.round(hours), 'hour']
  // A first meeting this year uses the "monthName" format, any other the "month" format. If the
  // date cannot be parsed to a year, the comparison is false and "month" is used.
  const isThisYear = parseDate(firstMetAt)?.getFullYear() === new Date().getFullYear()
  // Pairs of label and value. The label also serves as the React key, so no two may be the same.
  const facts = [
    [t('factMeetings'), recordingCount.toLocaleString(locale)],
    [t('factTogether'), amount.toLocaleString(locale, { style: 'unit', unit, unitDisplay: 'short' })],
    [t('factSince'), formatDate(firstMetAt, isThisYear ? 'monthName' : 'month', locale)],
  ]
  return (
    <dl className="flex flex-wrap gap-x-7 gap-y-2">
      {facts.map(([label, value]) => (
        <div key={label}>
          <dt className="text-note text-tx3">{label}</dt>
          <dd className="font-strong text-head tabular-nums">{value}</dd>
        </div>
      ))}
    </dl>
  )
}

interface SameAsProps {
  person: PersonDetail
  suggestion: PersonMergeSuggestion
  actions: PeopleActions
}

/**
 * Asks whether two entries are the same person. Yes merges them in the direction the suggestion
 * gives, and no records that they differ.
 */
function SameAs({ person, suggestion: { from, into }, actions }: SameAsProps) {
  const { t } = useT(peopleWords)
  // Each answer has its own busy flag: the pressed button shows the loading state and the other is
  // disabled, so the two cannot be sent at the same time.
  const [merge, isMerging] = useBusyAction(() => actions.doMerge(from, into))
  const [refuse, isRefusing] = useBusyAction(() => actions.doNotSame(from, into))
  // The open person may be on either side of the suggestion. For a merge of A into B, the panel of
  // A names B and the panel of B names A.
  const other = from.key === person.key ? into : from
  return (
    <div className="flex items-center gap-3 rounded-row bg-aibg py-2 ps-3.5 pe-2">
      <Sparkles aria-hidden className="text-aitx" />
      <span className="wrap-anywhere min-w-0 flex-1">{t('sameAs', { name: other.name })}</span>
      <span className="flex shrink-0">
        <Button
          variant="ghost"
          size="sm"
          loading={isMerging}
          disabled={isRefusing}
          onClick={merge}
          className="text-aitx"
        >
          {t('sameYes')}
        </Button>
        <Button variant="ghost" size="sm" loading={isRefusing} disabled={isMerging} onClick={refuse}>
          {t('sameNo')}
        </Button>
      </span>
    </div>
  )
}

/**
 * Stands in while a person loads. The bars mean nothing to a screen reader, so the status role and
 * its label say that something is loading.
 */
export function PanelPlaceholder() {
  const { t } = useT(commonWords)
  return (
    <div role="status" aria-label={t('loading')} className="flex flex-col gap-4">
      <Skeleton className="size-13 rounded-round" />
      {['w-3/5', 'w-2/5', 'w-4/5', 'w-1/2'].map((width) => (
        <Skeleton key={width} className={width} />
      ))}
    </div>
  )
}
