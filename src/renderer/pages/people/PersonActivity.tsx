/*
 * Draws what is open between one person and the user, and the meetings they shared. The
 * wide-window column loads the person by key and hands the result on, while a narrower layout
 * passes in a person it already has. Both paths meet in one component, which takes its list
 * lengths from a single set of limits. Promises and meetings are then drawn as the same titled
 * sections and rows, so their left margins line up. Nothing here changes data: the rows only link
 * to recordings.
 */
import { Button } from '@renderer/components/ui/Button'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { useHeldFocus } from '@renderer/components/ui/use-held-focus'
import { dayLabel } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import { dueText } from '@renderer/lib/library/due-text'
import { recordingsHref } from '@renderer/lib/library-list/state'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import { namesInRecordings, personListLimits, sortActionItems } from '@renderer/lib/people/model'
import { usePerson } from '@renderer/lib/people/queries'
import type { PersonActionItem, PersonDetail } from '@shared/cloud/people'
import { speakerColour } from '@shared/speakers/colours'
import { type ReactNode, useId } from 'react'
import { Link } from 'react-router'
import { peoplePageWords, peopleWords } from './words'

/** The third column of a wide window. */
export function PersonActivityColumn({ personKey }: { personKey: string }) {
  // Only the key comes in, so the column reads the person through the same hook as the panel.
  const { data, isLoading } = usePerson(personKey)
  // The widths double as React keys, so each has to stay different from the others.
  if (isLoading) return ['w-40', 'w-56', 'w-48', 'w-52'].map((width) => <Skeleton key={width} className={width} />)
  // A failed load without data and a person with zero recordings both end here, and the column
  // stays empty without a message.
  return data?.recordingCount ? <PersonActivity person={data} isWide /> : null
}

/** What is still open between the person and the user, and when they met. */
export function PersonActivity({ person, isWide = false }: { person: PersonDetail; isWide?: boolean }) {
  const { t, locale } = useT(peopleWords)
  // Both lists are cut by this one object: limits.items for promises, limits.meetings for
  // recordings.
  const limits = personListLimits(isWide)
  return (
    <>
      <Promises person={person} limit={limits.items} />
      <PanelSection
        title={t('meetingsTitle')}
        action={
          <Button asChild variant="link" size="sm">
            <Link to={recordingsHref(person.name, namesInRecordings(person))}>{t('allRecordings')}</Link>
          </Button>
        }
      >
        <ul>
          {person.recordings.slice(0, limits.meetings).map(({ id, name, date }) => (
            <PanelRow key={id} margin={dayLabel(date, locale)}>
              <Link to={recordingHref(id)} className="flex min-w-0 rounded-mark underline-offset-3 hover:underline">
                <bdi className="truncate">{name.trim() || t('untitled')}</bdi>
              </Link>
            </PanelRow>
          ))}
        </ul>
      </PanelSection>
    </>
  )
}

/**
 * The limit applies to each side on its own: with a limit of 5, up to 5 of theirs and 5 of yours
 * can show. The note about older promises depends on truncated alone, so it can stand below an
 * empty list too.
 */
function Promises({ person, limit }: { person: PersonDetail; limit: number }) {
  const { t } = useT(peopleWords)
  const page = useT(peoplePageWords)
  const { theirs, yours, truncated } = person.actionItems
  // Everything before the first space: "Anna Maria Berg" gives "Anna", and a name without a space
  // is kept whole.
  const [firstName] = person.name.split(' ')
  return (
    <PanelSection title={t('promised')}>
      {theirs.length + yours.length === 0 ? (
        <p className="text-tx2">{page.t('v2SearchPeopleNothingOpen')}</p>
      ) : (
        <>
          <PromiseList items={theirs} limit={limit} who={firstName ?? ''} colour={speakerColour(person.key)} />
          <PromiseList items={yours} limit={limit} who={t('promisedByYou')} />
        </>
      )}
      {truncated && <p className="mt-1 text-small text-tx3">{t('promisesOfOlder')}</p>}
    </PanelSection>
  )
}

interface PromiseListProps {
  items: readonly PersonActionItem[]
  limit: number
  who: string
  /**
   * Left out for the user's own promises, whose label then inherits the text colour of the row.
   */
  colour?: string
}

/**
 * Sorts before cutting, so the limit keeps the first items in sorted order and not in the order
 * received. The name stands in the margin of the first row only and is hidden from screen readers
 * there, because the list already carries it as its label. With 8 items and a limit of 5, five
 * rows show and a last row counts the other 3.
 */
function PromiseList({ items, limit, who, colour }: PromiseListProps) {
  const { t, locale } = useT(peoplePageWords)
  // Without this, a side with no promises would leave an empty, labelled list behind.
  if (items.length === 0) return null
  return (
    <ul aria-label={who}>
      {sortActionItems(items)
        .slice(0, limit)
        .map(({ key, action, due, recording }, index) => (
          <PanelRow
            key={`${recording.id} ${key}`}
            margin={
              index === 0 && (
                <bdi aria-hidden className="font-strong" style={{ color: colour }}>
                  {who}
                </bdi>
              )
            }
          >
            <div className="min-w-0 flex-1">
              <Link
                to={recordingHref(recording.id)}
                className="rounded-mark underline-offset-3 hover:underline"
                dir="auto"
              >
                {action}
                <span className="sr-only"> {dayLabel(recording.date, locale)}</span>
              </Link>
              {due && (
                <span className="block text-small text-tx2">
                  {t('v2SearchPeopleDue', { due: dueText(due, recording.date) })}
                </span>
              )}
            </div>
          </PanelRow>
        ))}
      {items.length > limit && (
        <PanelRow>
          <span className="text-small text-tx3">{t('v2SearchPeopleMoreItems', { count: items.length - limit })}</span>
        </PanelRow>
      )}
    </ul>
  )
}

interface PanelSectionProps {
  title: string
  /** How many there are of what the title says. */
  count?: number
  /**
   * Stands at the far end of the title line, such as a link to the full list.
   */
  action?: ReactNode
  children: ReactNode
}

export function PanelSection({ title, count, action, children }: PanelSectionProps) {
  // Ties the section to its heading, so that the title names the region for assistive technology.
  // A generated id keeps several sections on one page apart.
  const id = useId()
  // Spread onto the section before className, so the class written there is the one that counts.
  const heldFocus = useHeldFocus<HTMLElement>()
  return (
    <section aria-labelledby={id} {...heldFocus} className="outline-none">
      <div className="mb-1.5 flex min-h-7 items-center justify-between gap-3">
        <h3 id={id} className="font-strong">
          {title}
          {count !== undefined && <span className="ms-2 font-text text-small text-tx3">{count}</span>}
        </h3>
        {action}
      </div>
      {children}
    </section>
  )
}

interface PanelRowProps {
  /** A date, a name or a word, with what belongs to it beside it. */
  margin?: ReactNode
  children: ReactNode
}

/**
 * The margin column is drawn at its set width even when nothing is passed for it. That keeps the
 * text of later rows aligned with the first one, which has the name beside it.
 */
function PanelRow({ margin, children }: PanelRowProps) {
  return (
    <li className="flex items-baseline gap-3 py-1.5">
      <span className="w-17 shrink-0 truncate text-small text-tx2">{margin}</span>
      <span className="wrap-anywhere flex min-w-0 flex-1">{children}</span>
    </li>
  )
}
