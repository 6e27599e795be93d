/*
 * Tests the way from a model's raw answer to the fields, chapters and action items of a summary.
 * The first group runs one untidy answer through polishing and then parses the tidy result, so
 * `TIDY` is both the expected output and the next input. Later tests cover the check for unusable
 * answers, the filling of the prompt, and how a new list of action items takes over keys, ticks
 * and typed fields from the present one.
 */
import { describe, expect, test } from 'vitest'
import { normaliseActionItemOwner, parseActionItems, polishActionItems, typedAfter } from './action-items'
import { toActionItems, withPresentTicks } from './analysis'
import { parseLocalChapters } from './chapters-answer'
import { localSummaryProblem } from './check'
import { extractLabeledValue, parseQuorvelLLMOutput } from './parse'
import { polishLocalSummaryOutput, polishSuggestedName } from './polish'
import { DEFAULT_COMBINED_PROMPT_OFFLINE, fillSummaryPrompt } from './prompt'
import { summaryStyleOf } from './styles'
import { actionItemsFromWriteUp } from './write-up'

/**
 * Gathers many faults in one answer: a think block with a heading in it, a code fence, quotes, a
 * file ending on the name, mixed bullets, a topic named twice and sections without blank lines.
 */
const UNTIDY = `<think>
# Summary of my plan
</think>
\`\`\`markdown
# One-liner Summary
**one-liner:** "The launch moves to May"

# Suggested Transcript Name
- **Name:** launch_plan_review.docx

# Summary   
## Key Takeaways
* **Date:** May it is.
    * A detail.

## Detailed Summary
* **(Budget):** Dr. Lee agreed. It is 4.5 million. 2 teams share it!

# Topics
1. **Label:** Hiring
**Importance:** high
2. **Label:** **Launch**
**Tooltip:** When we ship
**Importance:** High
**Mentions:** 4 times
3. **Label:** launch

# Sentiment
**Rating:** [very positive].

# Action items
* **Speaker B**: Book  the room | Due: Not specified | Priority: low
* **Ana (sales):** Call Lee | **Due:** Friday
\`\`\``

/**
 * "Dr." and "4.5" don't end a sentence, so Budget splits into three points. Launch comes first as
 * High. Hiring ends as Medium because its "high" is in lower case. The action items stay as
 * written, double space included, since `polishActionItems` cleans them later.
 */
const TIDY = `# One-liner Summary
- **One-liner:** The launch moves to May.

# Suggested Transcript Name
- **Name:** launch plan review

# Summary
## Key Takeaways
- Date: May it is.

## Detailed Summary
- **Budget:**
  - Dr. Lee agreed.
  - It is 4.5 million.
  - 2 teams share it!

# Topics

1. **Label:** Launch
   **Tooltip:** When we ship
   **Importance:** High
   **Mentions:** 4

2. **Label:** Hiring
   **Importance:** Medium
   **Mentions:** 0

# Sentiment
**Rating:** Very positive

# Action items
- **Speaker B**: Book  the room | Due: Not specified | Priority: low
- **Ana (sales):** Call Lee | **Due:** Friday
`

describe('a combined summary', () => {
  test('is brought into one layout, which then stays', () => {
    // Windows line ends must give the same result.
    expect(polishLocalSummaryOutput(UNTIDY.replaceAll('\n', '\r\n'))).toBe(TIDY)
    // A second pass must change nothing, so an already polished summary can be polished again.
    expect(polishLocalSummaryOutput(TIDY)).toBe(TIDY)
  })

  test('is read into its fields', () => {
    const parsed = parseQuorvelLLMOutput(TIDY)
    expect(parsed).toMatchObject({
      oneLinerSummary: 'The launch moves to May.',
      suggestedTranscriptName: 'launch plan review',
      sentimentMarkdown: '# Sentiment\n**Rating:** Very positive',
      topicLabels: ['Launch', 'Hiring'],
    })
    // "Speaker B" names nobody and "Not specified" is no date, so both become empty. "(sales)"
    // falls off the owner, and a missing priority becomes Medium.
    expect(polishActionItems(parsed.actionItems)).toEqual([
      { owner: '', action: 'Book the room', due: '', priority: 'Low' },
      { owner: 'Ana', action: 'Call Lee', due: 'Friday', priority: 'Medium' },
    ])
  })

  // Covers full-width colons and bars' neighbours in Chinese, a German label for the date, and
  // "N/A" inside a task, which must not be taken for an empty value. `toMatchObject` compares only
  // the fields that a row names.
  test.each([
    [
      '- **张伟**：发送预算 | Due：周五 | Priority：high',
      { owner: '张伟', action: '发送预算', due: '周五', priority: 'High' },
    ],
    ['- **Jo:** Anrufen | **Fällig:** Freitag', { owner: 'Jo', action: 'Anrufen', due: 'Freitag' }],
    ['- Anrufen | Fällig: Nicht angegeben', { owner: '', action: 'Anrufen', due: '' }],
    ['- Исправить N/A в отчёте', { action: 'Исправить N/A в отчёте' }],
  ])('has the action item %j', (line, item) => {
    expect(polishActionItems(parseActionItems(line))).toMatchObject([item])
  })

  // In the second row the deeper "Action items" heading belongs to the Summary. Only the one on
  // the top level opens the section, and its "No explicit action items." must not become an item.
  test.each([
    ['other levels and orders', '### Sentiment Analysis\nCalm\n### Summary:\n- A', '### Summary:\n- A'],
    [
      'a template heading inside it',
      '# Summary\n## Action items\n- A\n# Action items\n- No explicit action items.',
      '# Summary\n## Action items\n- A',
    ],
  ])('is found with %s', (_, answer, summaryMarkdown) => {
    expect(parseQuorvelLLMOutput(answer)).toMatchObject({ summaryMarkdown, actionItems: [] })
  })

  // A placeholder in angle brackets counts as no value, "Title" is accepted in place of "Name",
  // and a section without a label gives its plain text.
  test.each([
    ['# Name\n- **Name:** <a title>', ''],
    ['# Name\n**Title:** “Plan”', 'Plan'],
    ['# Name\n- **Name:**', ''],
    ['# Name\n- **Name**：预算', '预算'],
    ['# Name\nNames and places', 'Names and places'],
  ])('gives the value of %j', (section, value) => expect(extractLabeledValue(section, 'Name')).toBe(value))

  // "meeting" falls off the end of "Q3 budget meeting" but stays where a single word would be
  // left. The long name is cut from twenty words to ten, without a comma at its end.
  test.each([
    ['"Q3 budget meeting."', 'Q3 budget'],
    ['Budget meeting', 'Budget meeting'],
    ['word, '.repeat(20), `${'word, '.repeat(9)}word`],
  ])('cleans the name %j', (raw, name) => expect(polishSuggestedName(raw)).toBe(name))

  // "Speaker Johnson" stays, unlike "Speaker B" above, because a surname follows. A value that is
  // no string gives an empty owner.
  test.each([
    ['(Unassigned)', ''],
    ['[Design team]', 'Design team'],
    ['**Ana** -', 'Ana'],
    ['Speaker Johnson', 'Speaker Johnson'],
    [7, ''],
  ])('cleans the owner %j', (raw, owner) => expect(normaliseActionItemOwner(raw)).toBe(owner))
})

// Null means that the answer can be used. A friendly opening is a problem only when no summary
// follows it, and a heading with nothing under it doesn't count as a Summary section.
test.each([
  ['<think>never finished', 'write-up', 'the model returned nothing'],
  ['Sure, happy to help!', 'write-up', 'the model replied to the instructions instead of summarising the meeting'],
  ['I understand and will adhere to these guidelines.', 'chapters', 'the answer has no chapters'],
  ['Some prose.', 'write-up', null],
  ["- Ship on Friday\n\nTHE PERSON'S NOTES:\n- Ship", 'write-up', 'the model repeated its instructions'],
  ['# Summary\n## Key Takeaways', 'combined-summary', 'the answer has no Summary section'],
  ['Sure, here it is:\n# Summary\n- A', 'combined-summary', null],
] as const)('the check of %j as %s', (answer, check, problem) => {
  expect(localSummaryProblem(answer, check)).toBe(problem)
})

// 1:02:05 is 3725 seconds and moves to the line at 3720. 12 and 0:14 both fall on the line at 10,
// so the second is dropped, and the first chapter is stretched back to 0. 1:10:06 is 4206, past
// the end at 4200, and is dropped too.
test('chapters are put on the lines of the transcript and cover the recording', () => {
  const answer = `1. **Start:** [1:02:05]
**End:** 1:10:00
**Headline:** "Wrap-up."
**Summary:** They agree
on a date.

2. **Start**: 12
**Title:** Welcome
3. Start: 0:14
Headline: The same line again
4. **Start:** 1:10:06
**Headline:** After the end`
  expect(parseLocalChapters(answer, [10, 3720, 4000], 4200)).toEqual([
    { start: 0, end: 3720, headline: 'Welcome', summary: '' },
    { start: 3720, end: 4200, headline: 'Wrap-up', summary: 'They agree on a date.' },
  ])
})

// In a replacement string `$&` would insert the matched text, and a second round of filling would
// replace the title placeholder that was spoken.
test('placeholders and replacement patterns in a transcript stay words', () => {
  const transcript = 'A: it costs $& and {{meeting_title}}'
  const prompt = fillSummaryPrompt(DEFAULT_COMBINED_PROMPT_OFFLINE, { transcript })
  expect(prompt).toContain(transcript)
  // With the transcript taken out, no placeholder may be left, though only one value was given.
  expect(prompt.replace(transcript, '')).not.toContain('{{')
})

// "Write" is ticked in the notes, but its earlier action item has `done: false`, and that wins.
test('a task that was ticked in the notes is done, unless its action item says otherwise', () => {
  const tasks = actionItemsFromWriteUp('- [x] Book a room (Ana)\n- [ ] Call Lee\n- [X] Write')
  const earlier = { key: 'x', action: 'Write', owner: null, due: null, done: false }
  expect(toActionItems(tasks, [earlier]).map(({ action, done }) => [action, done])).toEqual([
    ['Book a room', true],
    ['Call Lee', false],
    ['Write', false],
  ])
})

test('a new summary keeps the owner and the date that a person typed or emptied, and corrects those of a model', () => {
  const written = { key: 'x', action: 'Order signs', owner: 'Jon', due: null, done: false }
  const again = { ...written, key: 'y', owner: 'John', due: 'Friday' }
  // `typedAfter` compares the edit with what the model wrote, and only fields that differ count as
  // typed. The same case then goes through both functions, which must agree.
  const withEdit = (edit: { owner: string | null; due: string | null }) => {
    const present = [{ ...written, ...edit, typed: typedAfter(written, edit) }]
    const parsed = { ...again, priority: 'Medium' as const }
    const results = [withPresentTicks([again], present), toActionItems([parsed], present)].flat()
    return results.map(({ owner, due }) => [owner, due])
  }
  const both = (...fields: (string | null)[]) => [fields, fields]
  // Nothing was changed here, so the new owner and date both replace the old ones.
  expect(withEdit({ owner: 'Jon', due: null })).toEqual(both('John', 'Friday'))
  expect(withEdit({ owner: 'Jon', due: '12 May' })).toEqual(both('John', '12 May'))
  // Emptying the owner is an edit and lasts. The date was empty before, so Friday fills it.
  expect(withEdit({ owner: null, due: null })).toEqual(both(null, 'Friday'))
})

test('an item of a new list has the key and the tick that it has by now, and no key that another item had', () => {
  const item = (key: string, action: string, done = false) => ({ key, action, done, owner: null, due: null })
  const present = [item('local-0', 'Call Anna', true), item('x', 'Write'), item('local-1', 'Order signs')]
  const written = [
    item('local-0', 'Book a room'),
    item('local-1', 'Write', true),
    item('a', 'Write'),
    item('b', 'Call Anna '),
  ]
  // The room's `local-0` already belongs to "Call Anna", so it needs a new key. The first "Write"
  // takes over `x` and its missing tick, the second finds no partner left and keeps `a`, and "Call
  // Anna " matches despite the space at its end.
  const [room, ...rest] = withPresentTicks(written, present)
  expect(room?.key).not.toMatch(/^local/)
  expect(rest.map(({ key, done }) => [key, done])).toEqual([
    ['x', false],
    ['a', false],
    ['local-0', true],
  ])
})

// Carl comes first in the new list but must not take Anna's or Ben's item just because the task is
// the same. Ben's typed date outlasts the empty one.
test('of two people with the same task, each keeps the tick, the key and the date of their own', () => {
  const item = { action: 'Send feedback', due: null }
  const present = [
    { ...item, key: 'a', owner: 'Anna', done: true },
    { ...item, key: 'b', owner: 'Ben', done: false, due: '12 May', typed: ['due' as const] },
  ]
  const written = ['Carl', 'Ben', 'Anna'].map((owner) => ({ ...item, owner, due: '', priority: 'Medium' as const }))
  const [carl, ben, anna] = toActionItems(written, present)
  expect([anna, ben]).toMatchObject([
    { key: 'a', owner: 'Anna', done: true, due: null },
    { key: 'b', owner: 'Ben', done: false, due: '12 May' },
  ])
  expect(carl).toMatchObject({ key: expect.not.stringMatching(/^[ab]$/), owner: 'Carl', done: false, due: null })
})

// Case counts, so "Brief" is unknown too.
test('an unknown style reads as auto', () => {
  expect(['interview', 'Brief', '', 3, undefined].map(summaryStyleOf)).toEqual([
    'interview',
    'auto',
    'auto',
    'auto',
    'auto',
  ])
})
