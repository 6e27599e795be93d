import { type SpellingSuggestionGroup, spelling } from '@bridge/namespaces/offline/spelling'
import { asStagingId } from '@shared/ids'
import { refusal } from '@shared/results'
import { delay } from '@shared/time/delay'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeReaderPage, inReader } from '@test/pages/reader-page'
import { render } from '@test/pages/render'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { SpellingSuggestions } from './SpellingSuggestions'

const button = (name: string) => page.getByRole('button', { name, exact: true })

function misheard(original: string, term: string, count: number): SpellingSuggestionGroup {
  const occurrences = Array.from({ length: count }, (_, index) => ({
    id: `${term}-${index}`,
    segmentIndex: index,
    time: index * 10,
    before: 'on ',
    original,
    after: '.',
  }))
  return { key: term, from: original, to: term, count, occurrences }
}

test('a place leads to its moment, the keyboard goes on to the next suggestion, and a refusal is said', async () => {
  let suggestions = [misheard('Superbase', 'Supabase', 5), misheard('Jones', 'Jonas', 1)]
  fakeDesktop.handle(spelling.spellingSuggestions, () => ({
    ok: true as const,
    suggestions,
    autoApplied: [],
    busy: false,
  }))
  fakeDesktop.handle(spelling.acceptSpellingSuggestions, async ({ key }) => {
    // Meanwhile the button that was pressed is disabled.
    await delay(50)
    if (key === 'Jonas') return refusal('BUSY', 'busy')
    suggestions = suggestions.slice(1)
    return { ok: true as const, replaced: 5 }
  })
  const reader = fakeReaderPage()
  render(inReader(<SpellingSuggestions id="local:a" stagingId={asStagingId('a')} />, reader))
  await button('2 words are spelled differently in your dictionary').click()
  await button('Show all 5').click()
  await button('Show the words at 0:40').click()
  expect(reader.showMoment).toHaveBeenCalledWith(40)

  button('Replace “Superbase” with “Supabase”').element().focus()
  await userEvent.keyboard('{Enter}')
  await expect.element(button('Replace “Jones” with “Jonas”')).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Try again in a moment')
  await expect.element(button('Replace “Jones” with “Jonas”')).toHaveFocus()
})
