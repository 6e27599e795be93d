/** What the service would like to ask about the list of people. It goes by the names alone. */

import type { User } from '@cloud/areas/account/users'
import type { TidySuggestion } from '@shared/cloud/people'
import { groupBy } from '@shared/group-by'
import { isRoomAttendee } from '@shared/speakers/attendees'
import { isShortFormOf, turnedRound } from '@shared/speakers/person-names'
import { fold, foldWords } from '@shared/text/fold'
import { type Directory, type Person, pairOf } from './directory'
import { refOf } from './replies'

/**
 * The first half must match the whole name, as "Everyone" does. The second needs only the last
 * word, so "Design Team" matches while "Team Lead" does not.
 */
const GROUP = /^(all|everyone|everybody|audience|participants|speakers?)$|\b(team|group|crew|committee|staff|office)$/i

/**
 * Each shown person yields at most one suggestion, since the checks in `suggestFor` run in a fixed
 * order and `flatMap` drops the nulls. Both groupings hold shown people only, but `people` also
 * has the hidden ones, which is why `pair` checks `hidden` again.
 */
export function suggestTidying({ people, notSame, dismissed }: Directory, user: User): TidySuggestion[] {
  const shown = [...people.values()].filter(({ hidden }) => !hidden)
  const ownNames = [user.display_name, user.full_name].map((name) => foldWords(name ?? ''))
  const sameLetters = groupBy(shown, ({ name }) => fold(name))
  const sameStart = groupBy(shown, ({ name }) => startOf(name))
  return shown.flatMap((person) => suggestFor(person) ?? [])

  function suggestFor(person: Person): TidySuggestion | null {
    const { key, name, invitedAs } = person
    const isUser = ownNames.includes(foldWords(name)) || invitedAs.has(user.email)
    // Returns even if this was dismissed, so the user's own entry never reaches the later checks.
    if (isUser) return single({ kind: 'you', person: refOf(person) })
    if (isRoomAttendee(name) || GROUP.test(name)) return single({ kind: 'not_person', person: refOf(person) })

    const turned = turnedRound(name)
    if (turned) {
      const other = people.get(foldWords(turned))
      if (!other || other === person)
        return single({ kind: 'turn_round', person: refOf(person), suggestedName: turned })
      return pair(person, other, 'turn_round')
    }
    // Keys are folded words, so the entry "nair priya" looks up "priya nair".
    const reversed = people.get(key.split(' ').reverse().join(' '))
    // If the other name is itself recognised as turned round, its own pass raises the pair.
    // Otherwise `isRarer` lets just one of the two ask.
    if (reversed && !turnedRound(reversed.name) && isRarer(person, reversed))
      return pair(person, reversed, 'turn_round')

    const twin = sameLetters.get(fold(name))?.find((other) => isRarer(person, other))
    if (twin) return pair(person, twin, 'variant')
    const endsInInitial = / .$/u.test(foldWords(name))
    const full = endsInInitial && sameStart.get(startOf(name))?.filter((other) => isShortFormOf(name, other.name))
    // An initial counts only with a single candidate: "Priya N." beside both "Priya Nair" and
    // "Priya Novak" suggests nothing.
    return full && full.length === 1 && full[0] ? pair(person, full[0], 'variant') : null
  }

  function single(suggestion: TidySuggestion): TidySuggestion | null {
    return dismissed.has(`${suggestion.kind} ${suggestion.person.key}`) ? null : suggestion
  }

  function pair(person: Person, other: Person, kind: TidySuggestion['kind']): TidySuggestion | null {
    if (other.hidden || notSame.has(pairOf(person.key, other.key))) return null
    return { kind, person: refOf(person), other: refOf(other) }
  }
}

/** Of two entries for one person, the one with fewer meetings goes. */
function isRarer(person: Person, other: Person): boolean {
  const [count, otherCount] = [person.meetings.length, other.meetings.length]
  // The key breaks a tie, so that two entries with different keys never both give way: at three
  // meetings each, "bo" goes and "ana" stays.
  return person !== other && (count < otherCount || (count === otherCount && person.key > other.key))
}

/** "priya n" for "Priya N." and for "Priya Nair", so that only these are compared. */
function startOf(name: string): string {
  const words = foldWords(name).split(' ')
  // Spreading takes the initial as a whole code point, never half a surrogate pair. A single word
  // gets no initial, so "Priya" becomes "priya " and is not grouped with "priya n".
  return `${words[0]} ${[...(words.length > 1 ? (words.at(-1) ?? '') : '')][0] ?? ''}`
}
