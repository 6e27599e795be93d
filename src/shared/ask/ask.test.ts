import { expect, onTestFinished, test, vi } from 'vitest'
import { asStagingId } from '../ids'
import { readAskedTime } from './asked-time'
import { type AskPassage, contextBudget, passageBudget, rankPassages, selectPassages } from './choose'
import { normalizeInlineCitations } from './markers'
import { linesToPassages, stagingPassages, textToPassages } from './passages'
import { citePassages, passagesPrompt, withForgottenMarkers } from './prompt'
import {
  askTerms,
  cjkMatchExpression,
  estimateTokens,
  ftsMatchExpression,
  passageCoverage,
  termVariants,
} from './terms'
import { isFormOf } from './word-forms'

test('only the telling words of a question are looked up, each with its stems', () => {
  expect(askTerms('What did we promise Ewa about the budgets?')).toEqual({
    words: ['promise', 'ewa', 'budgets'],
    cjk: [],
  })
  expect(askTerms('Was haben wir beschlossen? Und wann?')).toEqual({ words: ['beschlossen'], cjk: [] })
  expect(askTerms('最后的价格是多少')).toMatchObject({ words: [], cjk: expect.arrayContaining(['价格']) })
  expect(askTerms('スケジュールはいつですか')).toEqual({ words: [], cjk: ['スケジュール'] })
  expect(askTerms('ราคาประตูเท่าไหร่')).toMatchObject({ words: [], cjk: expect.arrayContaining(['ราคา', 'ประตู']) })
  expect(askTerms('Готов ли отчёт?')).toEqual(askTerms('Готов ли отчет?'))
  expect(askTerms('What did we?')).toEqual({ words: [], cjk: [] })
  expect(termVariants('pricing')).toEqual(['pricing', 'pric'])
  expect(termVariants('meetings')).toEqual(['meetings', 'meeting', 'meetin'])
  expect(ftsMatchExpression(['pricing', 'q3'])).toBe('"pricing"* OR "pric"* OR "q3"')
  expect(ftsMatchExpression(['a"b', 'ok'])).toBe('"ok"')
  expect(cjkMatchExpression(['价格'])).toBe('"价  格"')
})

test('a passage covers a word by its beginning, and a pair of characters anywhere', () => {
  const terms = askTerms('pricing Indonesia packs')
  expect(passageCoverage('Anna: The price for Indonesia is fine.', terms)).toBe(2)
  expect(passageCoverage('Nothing of it.', terms)).toBe(0)
  expect(passageCoverage('我们最后确定了价格。', askTerms('价格'))).toBe(1)
  expect([estimateTokens('价格价格'), estimateTokens('a'.repeat(35))]).toEqual([4, 10])
})

test.each([
  ['griffen', 'griffe', true],
  ['livree', 'livraison', false],
  ['аптечку', 'аптечка', true],
  ['company', 'compare', false],
  ['contact', 'contract', false],
])('%s and %s', (word, other, isForm) => {
  expect(isFormOf(word, other)).toBe(isForm)
})

test('a question says when something was recorded, in any language', () => {
  const now = new Date(2026, 11, 29, 12).getTime()
  const read = (question: string) => {
    const time = readAskedTime(question, now)
    const dayOf = (date: number) => new Date(date).toLocaleDateString('sv')
    return time && [dayOf(time.from), dayOf(time.to), time.rest]
  }
  expect([
    read('What did Tom say last week?'),
    read('Was haben wir gestern besprochen?'),
    read('Was ist hier passiert?'),
    read('Qu’est-ce qu’on a dit hier ?'),
    read('Co ustaliliśmy w zeszłym miesiącu?'),
    read('What did we say on 12 May?'),
    read('What did we say in May 2025?'),
    read('What may we do?'),
    read('What did Marco say in April?'),
    read('¿Qué marca elegimos?'),
    read('O que gravei em março?'),
    read('Who called on Friday?'),
    read('昨天我们决定了什么？'),
    read('13天前说了什么？'),
    read('15天前说了什么？'),
    read('3日前に何を決めましたか'),
    read('2か月前の会議'),
    read('¿Qué se decidió en todas las reuniones?'),
    read('O que foi dito na segunda parte?'),
    read('O que foi dito na segunda-feira?'),
    read('Welche Qualität hat der Ton hier?'),
    read('Résume la réunion d’hier'),
    read('Jakie zadania mają termin?'),
    read('Senin fikrin neydi?'),
    read('Rapat apa dalam dua minggu?'),
    read('Apa yang dibahas hari Senin?'),
  ]).toEqual([
    ['2026-12-21', '2026-12-28', 'what did tom say'],
    ['2026-12-28', '2026-12-29', 'was haben wir besprochen'],
    null,
    ['2026-12-28', '2026-12-29', 'qu est ce qu on a dit'],
    ['2026-11-01', '2026-12-01', 'co ustalilismy'],
    ['2026-05-12', '2026-05-13', 'What did we say on 12 May?'],
    ['2025-05-01', '2025-06-01', 'What did we say in May 2025?'],
    null,
    ['2026-04-01', '2026-05-01', 'What did Marco say in April?'],
    null,
    ['2026-03-01', '2026-04-01', 'O que gravei em março?'],
    ['2026-12-25', '2026-12-26', 'Who called on Friday?'],
    ['2026-12-28', '2026-12-29', ' 我们决定了什么？'],
    ['2026-12-16', '2026-12-17', ' 说了什么？'],
    null,
    ['2026-12-26', '2026-12-27', ' に何を決めましたか'],
    ['2026-10-01', '2026-11-01', ' の会議'],
    null,
    null,
    ['2026-12-28', '2026-12-29', 'O que foi dito na segunda-feira?'],
    null,
    ['2026-12-28', '2026-12-29', 'resume la reunion d'],
    null,
    null,
    null,
    ['2026-12-28', '2026-12-29', 'Apa yang dibahas hari Senin?'],
  ])
})

test('a transcript is cut between its lines, and every passage tells who speaks', () => {
  const segments = Array.from({ length: 60 }, (_, index) => ({
    start: index * 10,
    end: index * 10 + 10,
    speaker: index < 30 ? 'Speaker A' : 'Speaker B',
    text: `Line ${index} of what was said that day.`,
  }))
  const file = { clientStagingId: asStagingId('talk'), segments, speakerNames: { A: 'Ewa' } }
  const passages = stagingPassages(file)
  expect(passages.length).toBeGreaterThan(1)
  expect(passages.every(({ text }) => text.length < 1300)).toBe(true)
  expect(passages.map(({ text }) => text.split('\n').length).reduce((sum, lines) => sum + lines)).toBe(60)
  const [first, second] = passages
  expect(first?.text).toMatch(/^Ewa: Line 0 of .*\nLine 1 of /)
  expect(second?.text).toMatch(/^Ewa: /)
  const [from = 0, startMs] = second?.lines[1] ?? []
  expect(second?.text.slice(from)).toMatch(new RegExp(`^Line ${Number(startMs) / 10_000} of`))

  expect(stagingPassages({ ...file, segments: [], originalText: 'Only a text.' })).toMatchObject([
    { startMs: null, text: 'Only a text.' },
  ])
  const long = linesToPassages([{ startMs: 5, speaker: null, text: 'A sentence that ends. '.repeat(200) }])
  expect(long.every(({ text, startMs }) => text.endsWith('.') && startMs === 5)).toBe(true)
  expect(textToPassages('# One\nText\n\n- a\n- b', 'summary')).toMatchObject([{ text: '# One\nText\n- a\n- b' }])
})

const passage = (changes: Partial<AskPassage> = {}): AskPassage => ({
  recordingId: 'local:price',
  origin: 'local',
  title: 'Pricing review',
  recordedAt: new Date(2026, 9, 12).getTime(),
  kind: 'transcript',
  startMs: 95_000,
  text: 'Ewa: Packs stay at one dollar.',
  ...changes,
})

test('the passages that hold most of the question come first, a few of each recording, as many as fit', () => {
  const terms = askTerms('price of packs')
  const found = [
    passage({ text: 'The price.' }),
    passage({ recordingId: 'b', title: null, text: 'Nothing.' }),
    ...Array.from({ length: 9 }, () => passage({ text: 'The price of the packs.' })),
    passage({ recordingId: 'c', text: 'Packs.' }),
  ]
  const ranked = rankPassages(found, terms)
  expect(ranked[0]?.text).toBe('The price of the packs.')
  expect(
    selectPassages(ranked, 4000)
      .map(({ recordingId }) => recordingId)
      .sort(),
  ).toEqual(['c', ...Array(5).fill('local:price')])
  expect(selectPassages(ranked, 80)).toHaveLength(2)
  expect([passageBudget([4096, 16_384]), passageBudget([32_768]), passageBudget([])]).toEqual([2596, 4000, 2500])
  expect(contextBudget([])).toMatchObject({ effectiveMode: 'full', percentage: 0 })
  expect(contextBudget([{ duration: 36_000 }])).toMatchObject({ effectiveMode: 'retrieval', percentage: 100 })
})

test.each([
  { zone: 'Australia/Sydney', recordedAt: '2026-10-11T22:00Z' },
  { zone: 'America/Los_Angeles', recordedAt: '2026-10-13T01:00Z' },
])('in $zone, a model is told the day on which it was there', ({ zone, recordedAt }) => {
  vi.stubEnv('TZ', zone)
  onTestFinished(() => void vi.unstubAllEnvs())
  const { transcript } = passagesPrompt('When?', [passage({ recordedAt: Date.parse(recordedAt) })])
  expect(transcript).toContain('(2026-10-12)')
})

test('a model gets numbered passages, and only their numbers count in its answer', () => {
  const passages = [passage(), passage({ title: 'Board call', recordedAt: null, kind: 'summary', startMs: null })]
  const { system, transcript, question } = passagesPrompt('And the price?', passages, {
    history: [
      { role: 'user', text: 'What about Indonesia?' },
      { role: 'assistant', text: 'They stay [1].' },
    ],
    askedBy: 'Ada Berg',
    now: new Date(2026, 11, 28, 23).getTime(),
  })
  expect(system).toMatch(/do not guess[\s\S]*\nToday is Monday, 2026-12-28\.\nThe person who asks is Ada Berg\.$/)
  expect(transcript).toContain('[1] "Pricing review" (2026-10-12), at 1:35\nEwa: Packs stay at one dollar.')
  expect(transcript).toContain('[2] "Board call" (date unknown), summary\n')
  expect(question).toBe(
    'Conversation so far:\nUser: What about Indonesia?\n\nAssistant: They stay [1].\n\nCurrent question: And the price?',
  )
  const cited = citePassages('Packs stay at one dollar [1, 1:35]. The board agreed [2] [7].', passages)
  expect(cited.content).toBe('Packs stay at one dollar [1]. The board agreed [2].')
  expect(cited.citations).toMatchObject([
    { refNumber: 1, transcriptId: 'local:price', startMs: 95_000, quoteSnippet: 'Ewa: Packs stay at one dollar.' },
    { refNumber: 2, startMs: 0 },
  ])
})

test('an answer without markers gets those of the passages that say the same', () => {
  const passages = [passage(), passage({ text: 'Tom: The battery costs 6.20, and lasts for eleven years.' })]
  expect(withForgottenMarkers('The battery costs 6.20. It is blue.\n- Packs stay at one dollar', passages)).toBe(
    'The battery costs 6.20 [2]. It is blue.\n- Packs stay at one dollar [1]',
  )
  expect(withForgottenMarkers('## The battery costs\n\nIt is blue.', passages)).not.toContain('[')
  expect(withForgottenMarkers('[7] The battery costs 6.20.', passages)).toBe('[7] The battery costs 6.20 [2].')
  expect(withForgottenMarkers('The battery costs 6.20. Packs stay at one dollar [1].', passages)).toBe(
    'The battery costs 6.20. Packs stay at one dollar [1].',
  )
})

test.each([
  ['[1, 1:35]', '[1]'],
  ['[1, 2]', '[1][2]'],
  ['[1, 1, 2]', '[1][2]'],
  ['[1 at 1:02:03; 2]', '[1][2]'],
  ['[2]', '[2]'],
  ['[1, 9]', '[1, 9]'],
  ['[1:35, 1]', '[1:35, 1]'],
  ['[1, 1:35, 2:10]', '[1, 1:35, 2:10]'],
  ['`[1, 2]` and [1, 2](x)', '`[1, 2]` and [1, 2](x)'],
])('the group of references %s becomes %s', (written, normalized) => {
  expect(normalizeInlineCitations(written, new Set([1, 2]))).toBe(normalized)
})

test('without known numbers a group counts only with a time', () => {
  expect(normalizeInlineCitations('[1, 2] [1, 1:35]')).toBe('[1, 2] [1]')
})
