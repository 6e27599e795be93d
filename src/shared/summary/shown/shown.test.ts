/*
 * Checks how stored summaries, sentiments and action items become what is shown. The samples go
 * through three kinds of work: removing or splitting inline marks, dividing a summary into its
 * parts, and replacing fixed English words with those of the interface. Where whole strings are
 * compared, a stray blank line or a lost space fails the test as well.
 */
import { describe, expect, test } from 'vitest'
import { boldRuns, inlineKeepBold, plainInline } from './inline-marks'
import { localizeActionItemsMarkdown, localizeSentimentMarkdown, sentimentRating } from './localize'
import { splitSummary, withoutTasks } from './split-summary'

// Each row holds a line, its plain form and its form with bold kept. Underscores inside code or
// inside a word survive, and so do stars with spaces around them.
test.each([
  ['**Kim** said *yes* to `a_b_c`', 'Kim said yes to a_b_c', '**Kim** said yes to a_b_c'],
  ['__Kim__ moved user_id and file_id', 'Kim moved user_id and file_id', '**Kim** moved user_id and file_id'],
  ['2 * 3 * 4 is _not_ **_6_**', '2 * 3 * 4 is not 6', '2 * 3 * 4 is not **6**'],
])('the marks of %j', (line, plain, bold) => {
  expect([plainInline(line), inlineKeepBold(line)]).toEqual([plain, bold])
})

test('bold runs keep their spaces, and an unclosed mark is text', () => {
  const run = (text: string, bold = false) => ({ text, bold })
  expect(boldRuns('**Kim** pays **2,000** today')).toEqual([
    run('Kim', true),
    run(' pays '),
    run('2,000', true),
    run(' today'),
  ])
  expect(boldRuns('an ** unclosed mark')).toEqual([run('an ** unclosed mark')])
  // Splitting an empty string gives one empty part, which has to be filtered out.
  expect(boldRuns('')).toEqual([])
})

describe('splitting a summary', () => {
  test('takeaways, decisions and the rest each go to their place', () => {
    // The first line ends in a carriage return, so the heading has to be recognised with Windows
    // line endings too.
    const summary = `# Summary\r
## Key Takeaways
- **Oak** is out
  - a nested reason
- Larch is in

## Detailed Summary
- The roof
  - leaks

**Decisions Made**
- Ship on **12 March**
- **None**

## Next
Soon.`
    // The nested reason is no takeaway of its own, "None" is no decision, and "Detailed Summary"
    // loses its heading while "Next" keeps it.
    expect(splitSummary(summary)).toEqual({
      takeaways: ['**Oak** is out', 'Larch is in'],
      decisions: ['Ship on **12 March**'],
      rest: '- The roof\n  - leaks\n\n## Next\nSoon.',
    })
  })

  test('the fallback only gives decisions, and only to a summary without such a section', () => {
    const fallback = '## Topics\n- a\n\n**Decisions Made**\n- b'
    expect(splitSummary('All well.', fallback)).toEqual({ takeaways: [], decisions: ['b'], rest: 'All well.' })
    // A section that says "None" still counts as a decisions section, so the fallback is not
    // consulted.
    expect(splitSummary('## Decisions\n- None', fallback).decisions).toEqual([])
    expect(splitSummary(null, fallback).decisions).toEqual(['b'])
  })
})

test('tasks that are listed elsewhere are left out, with the heading that stood above them alone', () => {
  const writeUp =
    '## Railing\n- Larch\n- [ ] Call Kim (Aiko)\n\n## Action items\n- [ ] **Order** signs (Kim, Ben)\n\n## Next\nSoon.'
  // Both tasks match in spite of bold marks and the names in brackets. "Action items" goes because
  // nothing is left below it, while "Railing" still has Larch.
  expect(withoutTasks(writeUp, ['Call Kim', 'Order signs'])).toBe('## Railing\n- Larch\n\n## Next\nSoon.')
  expect(withoutTasks(writeUp, [])).toBe(writeUp)
})

const SENTIMENT = `## Overall Sentiment
**Rating:** Mixed
**Key Factors:** time
## Notable Sentiments (if applicable)
- **Budget:** [Very negative] - over by half
- Kim: Positive
**By Topic:**`

describe('a stored sentiment', () => {
  test('is drawn in the language of the interface', () => {
    // The region in "fr-CA" is ignored. Only fixed words change: "time" and "over by half" are the
    // model's own and stay.
    expect(localizeSentimentMarkdown(SENTIMENT, 'fr-CA')).toBe(`## Ambiance générale
**Mitigé**
**Facteurs clés:** time
## Ambiances marquantes
- **Budget:** Très négatif - over by half
- Kim: Positif
**Par sujet:**`)
    expect(localizeSentimentMarkdown(SENTIMENT, 'en')).toBe(SENTIMENT.replace(' (if applicable)', ''))
  })

  // The third row has its rating on the line below the label, and one that no table knows, so it
  // comes back as written.
  test.each([
    [SENTIMENT, undefined, 'Mixed'],
    [SENTIMENT, 'fr', 'Mitigé'],
    ['**Sentiment:**\n[Plutôt tendu]', 'fr', 'Plutôt tendu'],
    ['All is well', 'fr', null],
    [null, undefined, null],
  ])('has the rating of %j in %s: %s', (markdown, language, expected) => {
    expect(sentimentRating(markdown, language)).toBe(expected)
  })
})

test('action items lose what says nothing, and are drawn in the language of the interface', () => {
  const items = `# Action Items
- **Unassigned:** Call the ferry office | Due: Not specified
- **Kim:** Order signs | Due: Friday | Priority: High
  ↳ Context: ten days ahead`
  // The first item loses its owner and due date in English too; "Friday" is a real date and stays.
  expect(localizeActionItemsMarkdown(items, 'en')).toBe(`- Call the ferry office
- **Kim:** Order signs | Due: Friday | Priority: High
  ↳ Context: ten days ahead`)
  expect(localizeActionItemsMarkdown(items, 'de')).toBe(`- Call the ferry office
- **Kim:** Order signs | Fällig: Friday | Priorität: Hoch
  ↳ Zusammenhang: ten days ahead`)
})
