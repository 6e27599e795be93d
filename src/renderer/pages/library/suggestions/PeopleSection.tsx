import { useT } from '@renderer/lib/i18n'
import { tidyFix, tidyKey } from '@renderer/lib/people/model'
import {
  usePeopleMerge,
  usePeopleVisibility,
  useRenamePerson,
  useTidyDismissal,
  useTidySuggestions,
} from '@renderer/lib/people/queries'
import { tidyFixLabel, tidyLine, tidyWords } from '@renderer/lib/people/tidy'
import { useKeptPlaces } from '@renderer/lib/use-kept-places'
import type { TidySuggestion } from '@shared/cloud/people'
import { AnswerButton, type DescribeError, InboxSection, type Outcome, TriageRow, useCardAnswers } from './inbox'
import { inboxWords } from './words'

const NONE: TidySuggestion[] = []

/** Names that may be one person, rooms and groups. People has the same questions. */
export function PeopleSection({ describeError }: { describeError: DescribeError }) {
  const { t } = useT(inboxWords)
  const tidy = useT(tidyWords)
  const answers = useCardAnswers(describeError)
  const suggestions = useTidySuggestions().data ?? NONE
  const items = useKeptPlaces(suggestions, tidyKey, answers.isTouched)
  const applyFix = useTidyFix()
  const dismiss = useTidyDismissal()

  const keep = ({ kind, person, other }: TidySuggestion) => {
    const dismissal = { kind, key: person.key, ...(other && { other: other.key }) }
    return async (): Promise<Outcome> => {
      await dismiss({ ...dismissal, dismissed: true })
      return { message: t('v2InboxNotSuggestedAgain'), undo: () => dismiss({ ...dismissal, dismissed: false }) }
    }
  }

  if (items.length === 0) return null
  return (
    <InboxSection id="people" title={t('v2InboxPeople')} count={answers.countUnanswered(items, tidyKey)}>
      {items.map((suggestion) => {
        const key = tidyKey(suggestion)
        const state = answers.stateOf(key)
        return (
          <TriageRow
            key={key}
            state={state}
            onUndo={() => answers.undo(key)}
            buttons={
              <>
                <AnswerButton
                  state={state}
                  which="accepted"
                  triage="accept"
                  onClick={() => void answers.run(key, 'accepted', () => applyFix(suggestion))}
                >
                  {tidyFixLabel(suggestion, tidy.t)}
                </AnswerButton>
                <AnswerButton
                  state={state}
                  which="rejected"
                  triage="reject"
                  onClick={() => void answers.run(key, 'rejected', keep(suggestion))}
                >
                  {tidy.t(suggestion.other ? 'tidyKeepTwo' : 'tidyKeep')}
                </AnswerButton>
              </>
            }
          >
            <bdi className="wrap-anywhere">{tidyLine(suggestion, tidy.t)}</bdi>
          </TriageRow>
        )
      })}
    </InboxSection>
  )
}

/** Each fix says how it is taken back. */
function useTidyFix() {
  const { t } = useT(inboxWords)
  const people = usePeopleMerge()
  const rename = useRenamePerson()
  const setVisibility = usePeopleVisibility()
  return async (suggestion: TidySuggestion): Promise<Outcome> => {
    const { key, name } = suggestion.person
    const fix = tidyFix(suggestion)
    if (fix.kind === 'merge') {
      const { alias } = await people.merge({ from: key, into: fix.into.key })
      const message = t('v2InboxPeopleMerged', { from: name, into: fix.into.name })
      return { message, tone: 'good', undo: () => people.undo(alias.key) }
    }
    if (fix.kind === 'rename') {
      await rename({ key, name: fix.name, alsoInTranscripts: false })
      const undo = () => rename({ key, name: null, alsoInTranscripts: false })
      return { message: t('v2InboxPersonRenamed', { name: fix.name }), tone: 'good', undo }
    }
    await setVisibility({ keys: [key], hidden: true, notPerson: fix.notPerson })
    const undo = () => setVisibility({ keys: [key], hidden: false, notPerson: false })
    return { message: t('v2InboxPersonHidden', { name }), tone: 'good', undo }
  }
}
