/** What the service would like to ask about the list of people, in words. */
import type { Translator } from '@renderer/lib/i18n'
import { defineWords } from '@renderer/lib/i18n/define'
import type { TidySuggestion } from '@shared/cloud/people'
import { tidyFix } from './model'

export const tidyWords = defineWords('people', {
  tidyVariant: '{a} looks like another form of {b}.',
  tidyTurnRound: '{name} looks turned round.',
  tidyNotPerson: '{name} looks like a room or a group.',
  tidyIsYou: '{name} looks like you.',
  tidyFixMerge: 'Merge',
  tidyFixRename: 'Rename to {name}',
  tidyFixHide: 'Hide',
  tidyKeepTwo: 'Two people',
  tidyKeep: 'Keep',
  notPerson: 'Not a person',
})

type T = Translator<typeof tidyWords>['t']

export function tidyLine({ kind, person: { name }, other }: TidySuggestion, t: T): string {
  if (kind === 'variant') return t('tidyVariant', { a: name, b: other?.name ?? '' })
  if (kind === 'turn_round') return t('tidyTurnRound', { name })
  return t(kind === 'not_person' ? 'tidyNotPerson' : 'tidyIsYou', { name })
}

export function tidyFixLabel(suggestion: TidySuggestion, t: T): string {
  const fix = tidyFix(suggestion)
  if (fix.kind === 'merge') return t('tidyFixMerge')
  if (fix.kind === 'rename') return t('tidyFixRename', { name: fix.name })
  return t(fix.notPerson ? 'notPerson' : 'tidyFixHide')
}
