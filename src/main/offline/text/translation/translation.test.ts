/*
 * Checks the translation of segments in batches, from reading a model's answer to the status of
 * the whole run. `lines` makes the source, `toCapitals` plays a model that answers well, and
 * `translate` joins them with fixed languages. The failing cases replace or wrap `toCapitals`, so
 * a capitalised text marks a line that was translated and a small one a line that kept its source.
 */
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { qwen3LabelToBcp47Code } from '@shared/translation/language-codes'
import { parseTranslationsResponse } from '@shared/translation/parse-answer'
import { BATCH_SIZE, type BatchRunner, translateSegmentsWithQwen3 } from '@shared/translation/translate-segments'
import { expect, test, vi } from 'vitest'

/**
 * The brace inside quotes and the backslash at the end would mislead a parser that looks for the
 * end of the JSON by counting braces without minding strings and escapes.
 */
const ENTRY = { index: 0, speaker: 'Speaker A', translated_text: 'Un "}" et un \\' }
const ENVELOPE = JSON.stringify({ translations: [ENTRY] })

function lines(count: number): TranscriptSegment[] {
  return Array.from({ length: count }, (_, index) => {
    const line = { text: `line ${index}`, start: index * 5, end: index * 5 + 5 }
    return { ...line, speaker: 'Mara', words: [line] }
  })
}

/**
 * Answers in reverse order and under another speaker, so the results come out right only if
 * entries are matched by `index` and the speaker is kept from the source.
 */
const toCapitals: BatchRunner = async ({ prompt }) => {
  const segments: { index: number; text: string }[] = JSON.parse(prompt).segments
  const entries = segments.map(({ index, text }) => ({ index, speaker: 'X', translated_text: text.toUpperCase() }))
  return JSON.stringify({ translations: entries.reverse() })
}

const translate = (segments: TranscriptSegment[], runBatch: BatchRunner, signal = new AbortController().signal) =>
  translateSegmentsWithQwen3({ segments, sourceLanguage: 'en', translateTo: 'fr', runBatch, signal })

test.each([ENVELOPE, `\`\`\`json\n${ENVELOPE}\n\`\`\``, `Here: ${ENVELOPE} Done.`, `${ENVELOPE}\nNote: {placeholder}`])(
  'reads the answer %j',
  (answer) => expect(parseTranslationsResponse(answer)).toEqual({ translations: [ENTRY] }),
)

// The third case has lost its closing brackets, and the last has its index as a string, which is
// not accepted as a number.
test.each(['', 'No JSON.', ENVELOPE.slice(0, -3), ENVELOPE.replace('0', '"0"')])('finds nothing in %j', (answer) =>
  expect(parseTranslationsResponse(answer)).toBeNull(),
)

test('changes only the text and the words, across batches and silent segments', async () => {
  const source = lines(BATCH_SIZE + 3).map((line, index) => (index === 1 ? { ...line, text: '', words: [] } : line))
  // A translated line gets a single word that spans its whole time, since the timing of the spoken
  // words doesn't fit the new text. The silent line keeps its empty list.
  const translatedSegments = source.map(({ start, end, text }) => {
    const line = { start, end, text: text.toUpperCase() }
    return { ...line, speaker: 'Mara', words: text ? [line] : [] }
  })
  expect(await translate(source, toCapitals)).toEqual({
    translatedSegments,
    translationStatus: 'translated',
    error: null,
  })
})

// The second answer is valid JSON but of no use: one text is blank, and index 10 lies past the ten
// lines of the first batch.
test.each(['Sorry.', '{"translations":[{"index":0,"translated_text":" "},{"index":10,"translated_text":"x"}]}'])(
  'a batch that is answered with %j is asked for once more, and then keeps its source',
  async (answer) => {
    const source = lines(BATCH_SIZE + 1)
    const runBatch = vi.fn(toCapitals).mockResolvedValueOnce(answer)
    expect((await translate(source, runBatch)).translationStatus).toBe('translated')
    // The eleven lines make two batches: the bad answer, its repeat, and the batch with the last
    // line.
    expect(runBatch).toHaveBeenCalledTimes(3)

    runBatch.mockImplementation((batch) =>
      batch.prompt.includes('line 0') ? Promise.resolve(answer) : toCapitals(batch),
    )
    const result = await translate(source, runBatch)
    expect(result.translationStatus).toBe('partial')
    expect(result.translatedSegments).toMatchObject([...source.slice(0, -1), { text: 'LINE 10' }])
  },
)

test('gives up on a model that keeps failing', async () => {
  const source = lines(BATCH_SIZE * 9)
  const runBatch = vi.fn<BatchRunner>().mockRejectedValue(new Error('out of memory'))
  expect(await translate(source, runBatch)).toEqual({
    translatedSegments: source,
    translationStatus: 'failed',
    error: expect.stringContaining('out of memory'),
  })
  // Ninety lines make nine batches, yet the run ends after three failed calls and returns the
  // source as it was.
  expect(runBatch).toHaveBeenCalledTimes(3)
})

// Three batches fail in the second case too, but others succeed between them, so the run goes on
// to its end.
test.each([
  { failing: 'every batch from line 40 on', fails: (line: number) => line >= 40, status: 'failed' },
  { failing: 'a batch here and there', fails: (line: number) => [10, 40, 80].includes(line), status: 'partial' },
])('has $status when $failing fails', async ({ fails, status }) => {
  const runBatch: BatchRunner = async (batch) => {
    // The first line number in the prompt is that of the batch's first line, which is why the
    // failing lines are multiples of ten.
    if (fails(Number(/line (\d+)/.exec(batch.prompt)?.[1]))) throw new Error('out of memory')
    return toCapitals(batch)
  }
  const result = await translate(lines(BATCH_SIZE * 9), runBatch)
  expect(result).toMatchObject({ translationStatus: status, error: expect.stringContaining('out of memory') })
})

test('starts no batch after a cancel', async () => {
  const controller = new AbortController()
  const runBatch = vi.fn<BatchRunner>(async (batch) => {
    // The cancel comes while the first batch is running. That batch still answers, but the second
    // is not asked for.
    controller.abort()
    return toCapitals(batch)
  })
  expect((await translate(lines(BATCH_SIZE * 2), runBatch, controller.signal)).translationStatus).toBe('cancelled')
  expect(runBatch).toHaveBeenCalledOnce()
})

// Case and outer spaces don't matter, but a code must be known: `xx` has the form of one and still
// gives null.
test.each([
  [' english ', 'en'],
  ['Mandarin Chinese', 'zh'],
  ['EN_UK', 'en_uk'],
  ['Klingon', null],
  ['xx', null],
  [undefined, null],
])('the code of %j is %j', (label, code) => expect(qwen3LabelToBcp47Code(label)).toBe(code))
