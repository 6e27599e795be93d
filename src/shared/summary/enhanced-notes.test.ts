/*
 * Checks the way of enhanced notes from prompt to merged text. Most cases give `mergeWriteUp` a
 * person's notes and a model's write-up, and compare the whole result, since both the place of an
 * addition and the untouched lines around it matter. The rest cover notes that changed meanwhile,
 * the reading of an answer and the removal of pictures from the prompt.
 */
import { MODEL_ANSWER } from '@test/fixtures/engines'
import { expect, test } from 'vitest'
import { buildNotesPrompt, mergeWriteUp, readNotesAnswer } from './enhanced-notes'

/**
 * The block as the merge writes it, with each marker on a line of its own.
 */
const ai = (text: string) => `<!--ai-start-->\n${text}\n<!--ai-end-->`
const PICTURE = '![](data:image/png;base64,AAAA)'

// In the case of the moved line, `two` sets the place to the second line, and the later `one`
// can't move it back. So `three` goes below `two`.
test.each([
  {
    name: 'additions go under their lines, also without markers',
    notes: '## Budget\n- too high [~01:05]\n- السعر',
    writeUp: '## Budget\n* **Too high**\n  - By 10 %\n- السعر\n  - مرتفع',
    merged: `## Budget\n- too high [~01:05]\n${ai('  - By 10 %')}\n- السعر\n${ai('  - مرتفع')}`,
  },
  {
    name: 'lines and pictures that the model left out stay, above its new sections',
    notes: `- 予算\n${PICTURE}\n- 議題`,
    writeUp: `- 予算\n${ai('## Tasks\n- [ ] Send it (Anna)')}`,
    merged: `- 予算\n${PICTURE}\n- 議題\n\n${ai('## Tasks\n- [ ] Send it (Anna)')}`,
  },
  {
    name: 'a line that the model moved or repeated stands once',
    notes: 'one\ntwo',
    writeUp: 'two\none\ntwo\nthree',
    merged: `one\ntwo\n${ai('three')}`,
  },
  {
    name: 'nonsense, a stray marker and a remote picture touch nothing of the notes',
    notes: `mine\n${ai('earlier')}`,
    writeUp: 'xq <!--ai-end--> ![](https://evil.test/?words)',
    merged: `mine\n${ai('earlier')}\n${ai('xq')}`,
  },
  {
    name: 'rules, bare times and code are kept once',
    notes: '- plan\n\n---\n[~12:30]\n```\nrun({\n})\n```\n- end',
    writeUp: '- plan\n  - new\n\n---\n[~12:30]\n```\nrun({\n})\n```\n- end\n\n---\nmore',
    merged: `- plan\n${ai('  - new')}\n\n---\n[~12:30]\n\`\`\`\nrun({\n})\n\`\`\`\n- end\n${ai('---\nmore')}`,
  },
  {
    name: 'a rule or code that the model adds is not taken for one further down',
    notes: 'one\ntwo\n---\n```\ncode\n```',
    writeUp: 'one\n---\n```\nnew\n```\ntwo\nmore\n---\n```\ncode\n```',
    merged: `one\n${ai('---\n```\nnew\n```')}\ntwo\n${ai('more')}\n---\n\`\`\`\ncode\n\`\`\``,
  },
  { name: 'without notes all of it is marked', notes: '', writeUp: '## Plan\n- Go', merged: ai('## Plan\n- Go') },
])('$name', ({ notes, writeUp, merged }) => {
  // The third argument is left out, so no line counts as removed since the prompt was built.
  expect(mergeWriteUp(notes, writeUp)).toBe(merged)
})

test('a line that was changed or removed while the model wrote does not come back as the model’s', () => {
  const writeUp = '* **Too high**\n  - By 10 %\n- old\n- mine'
  // `Too high` and `old` stand only in the earlier notes, so both are skipped. The addition then
  // has no line of the person's above it and goes to the top.
  expect(mergeWriteUp('- far too high\n- mine', writeUp, '- too high\n- old\n- mine')).toBe(
    `${ai('  - By 10 %')}\n- far too high\n- mine`,
  )
})

test('a whole summary gives its text and its tasks, and an answer of no use throws', () => {
  const notes = readNotesAnswer(MODEL_ANSWER)
  expect(notes).toMatch(/Key Takeaways.*## Action items\n\n- \[ \] Send the budget \(Anna\)/s)
  expect(notes).not.toMatch(/Sentiment|One-liner/)
  // Notes that were read once have no one-liner any more, so a second reading returns them as they
  // are.
  expect(readNotesAnswer(notes)).toBe(notes)
  expect(readNotesAnswer(MODEL_ANSWER, 'fr')).toMatch(/Points clés.*## Actions/s)
  // Without a one-liner the answer is not taken for a whole summary, so its headings are not
  // translated.
  expect(readNotesAnswer('## Summary\n- mine', 'fr'), 'headings of the person').toBe('## Summary\n- mine')
  for (const answer of [' ', '<think>Hm.</think>', 'Sure, please send the transcript.']) {
    // All three reasons must contain these words, including the text of `NO_ANSWER` for the first
    // two.
    expect(() => readNotesAnswer(answer)).toThrow('the model')
  }
})

test('no picture reaches the prompt', () => {
  const { prompt } = buildNotesPrompt(
    { title: 'T', notes: `mine ${PICTURE}`, transcriptText: 'said', blueprint: null },
    {},
  )
  // The `s` flag lets the pattern run across lines. It also shows that the notes come before the
  // transcript.
  expect(prompt).toMatch(/mine.*said/s)
  expect(prompt).not.toContain('base64')
})
