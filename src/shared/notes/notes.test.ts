/*
 * Checks the text helpers around the notes: AI block markers, template headings, pictures taken
 * out and put back, time stamps, and the keys for saving enhanced notes. Each test passes literal
 * strings to these functions and compares what they return, mostly to the character, so changed
 * blank lines count as failures too.
 */
import { expect, test } from 'vitest'
import { momentStamp } from '../time/clock'
import { parseAiMarkers, stripAiMarkers, stripAllAiBlocks } from './ai-markers'
import { buildScaffold, fixHeadingShorthand, smartMergeHeadings } from './headings'
import { reinjectImages, stripBase64ImagesForLLM } from './pictures'
import { enhancedNotesSaveKeys } from './save-keys'
import { parseTimestamp, TIMESTAMP } from './timestamps'

const ai = (text: string) => `<!--ai-start-->\n${text}\n<!--ai-end-->`
const picture = (data: string) => `![](data:image/png;base64,${data} "screenshot-65s")`

test('AI blocks are found, unwrapped and removed', () => {
  const notes = `# A\n\n${ai('one')}\n\nai-start\n-\n${ai('two')}`
  // `strippedStart` and `strippedEnd` are offsets into `stripped`, and the end lies past the
  // closing newline: "one" fills 5 to 8 and the block ends at 9. The lone bullet above the second
  // marker is drawn into its block, while the bare word "ai-start" stays text.
  expect(parseAiMarkers(notes)).toEqual({
    stripped: '# A\n\none\n\nai-start\n- two\n',
    blocks: [
      { text: 'one', strippedStart: 5, strippedEnd: 9 },
      { text: '- two', strippedStart: 19, strippedEnd: 25 },
    ],
  })
  expect(stripAiMarkers(notes)).toBe('# A\n\none\n\nai-start\n-\ntwo')
  // A start marker without an end removes nothing after it.
  expect(stripAllAiBlocks(`${notes}\n<!--ai-start-->`)).toBe('# A\n\nai-start\n-\n\n<!--ai-start-->')
})

test.each([
  ['', ['A', ' ', ' B '], '# A\n\n# B'],
  ['## Action items:\n', ['Action Items', 'Risks'], '## Action items:\n\n# Risks'],
  ['# 議題', ['議題', '予算', 'الميزانية'], '# 議題\n\n# 予算\n\n# الميزانية'],
  ['# Q3 予算', ['Q3 目標'], '# Q3 予算\n\n# Q3 目標'],
  ['# A\n', ['a'], '# A\n'],
])("%j gets the template's missing headings", (notes, headings, expected) => {
  expect(smartMergeHeadings(notes, headings)).toBe(expected)
})

test('a scaffold of blank headings is none, and a heading gets its missing space', () => {
  expect(buildScaffold([{ heading: ' ' }])).toBe('')
  // "#12" stays as it is, since a number after the sign does not make a heading.
  expect(fixHeadingShorthand('##Agenda\n#12 is a #tag\n#議題')).toBe('## Agenda\n#12 is a #tag\n# 議題')
})

test.each([
  ['under their heading', '# Deck\nx\n\n# End\ny', `# Deck\nx\n\n${picture('AA')}\n\n# End\ny\n\n${picture('BB')}`],
  ['for the placeholder', 'x\n\n[screenshot]\n\ny', `x\n\ny\n\n${picture('AA')}\n\n${picture('BB')}`],
  ['only once', picture('BB'), `${picture('BB')}\n\n${picture('AA')}`],
  [
    'outside the next AI block',
    `# Deck\n${ai('# End')}`,
    `# Deck\n\n${picture('AA')}\n\n${ai('# End')}\n\n${picture('BB')}`,
  ],
])('pictures are put back %s', (_name, rewritten, expected) => {
  // "Deck" matches although its level differs, and "Gone" has no match, so its picture goes to the
  // end.
  expect(reinjectImages(`## Deck\n${picture('AA')}\n# Gone\n${picture('BB')}`, rewritten)).toBe(expected)
})

test('a picture of 20 MB is kept from the model, and put back after it', () => {
  const huge = picture('QUJD'.repeat(7_000_000))
  expect(stripBase64ImagesForLLM(`${huge} <img alt="" src="data:image/svg+xml;base64,AA">`)).toBe(
    '[screenshot] [screenshot]',
  )
  // Comparing first keeps a failure from printing 28 million characters.
  expect(reinjectImages(huge, 'x') === `x\n\n${huge}`).toBe(true)
})

test.each([
  [0, '[~00:00]'],
  [167, '[~02:47]'],
  [3767, '[~1:02:47]'],
])('%i seconds are written as %s and read again', (seconds, stamp) => {
  // The extra 999 ms show that a stamp rounds down.
  expect(momentStamp(seconds * 1000 + 999)).toBe(stamp)
  const found = [...`[~123:45] [1:00] ${stamp}`.matchAll(TIMESTAMP)]
  expect(found.map(([, time = '']) => parseTimestamp(time))).toEqual([seconds])
})

test.each([
  ['m1', 'local-staging:abc', ['m1', 'local-staging:abc']],
  ['m1', 'cloud-id', ['m1']],
  ['local-staging:abc', 'local-staging:abc', ['local-staging:abc']],
  ['', null, []],
])('enhanced notes of %s and %s are saved under %j', (session, transcript, keys) => {
  expect(enhancedNotesSaveKeys(session, transcript)).toEqual(keys)
})
