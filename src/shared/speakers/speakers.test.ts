import { describe, expect, test } from 'vitest'
import { friendlySpeakerLabel, isPlaceholderName, sameSpeakerLabel } from './labels'
import { readSpeakerNames, SPEAKER_NAMES_MAX_ENTRIES, sameSpeakerName, withSpeakerName } from './names'
import { combinedTranscribePercent, diarizePercentWithWindows, estimatedDiarizePercent } from './progress'
import { type SegmentSpeaker, segmentWithParagraphSpeaker, speakerDisplayName } from './segment-speakers'
import { applySegmentSpeakerChangeToNestedWords, segmentSpeakerTargets } from './speaker-change'

describe('labels and names', () => {
  test.each([
    ['Speaker B', 'b', true],
    ['speaker_b', 'B', true],
    ['0:B', '1:B', false],
    [undefined, 'B', false],
    [undefined, undefined, false],
  ])('%s and %s are the same label: %s', (a, b, isSame) => {
    expect(sameSpeakerLabel(a, b)).toBe(isSame)
  })

  test('labels go on with two letters after Z', () => {
    expect([0, 25, 26, 27, 52, 701].map(friendlySpeakerLabel)).toEqual(
      ['A', 'Z', 'AA', 'AB', 'BA', 'ZZ'].map((letters) => `Speaker ${letters}`),
    )
  })

  test('only the label itself is a placeholder', () => {
    const names = ['speaker b', 'B', 'Speaker A', 'Bea']
    expect(names.map((name) => isPlaceholderName(name, '0:B'))).toEqual([true, true, false, false])
    // Omar was named for a single turn of a meeting.
    expect(['Omar', 'JP', 'Speaker B'].map((label) => isPlaceholderName(label, label))).toEqual([false, false, true])
  })

  test('a stored map is cleaned, and what is dropped does not count towards its limit', () => {
    for (const value of [null, 'Ada', ['Ada']]) expect(readSpeakerNames(value)).toEqual({})
    const many = Array.from({ length: SPEAKER_NAMES_MAX_ENTRIES }, (_, index) => [`S${index}`, 'Someone'])
    const names = readSpeakerNames({
      ' ': 'Ben',
      B: ' ',
      C: 7,
      'Speaker a': ' Ada\n King ',
      ...Object.fromEntries(many),
    })
    expect(Object.entries(names)[0]).toEqual(['A', 'Ada King'])
    expect(Object.keys(names)).toHaveLength(SPEAKER_NAMES_MAX_ENTRIES)
    expect(sameSpeakerName('ADA  KING ', 'Ada King')).toBe(true)
  })

  test('a name replaces that of the same label, and a blank one clears it', () => {
    expect(withSpeakerName({ 'Speaker A': 'Ada', B: 'Ben' }, 'a', 'Eve')).toEqual({ A: 'Eve', B: 'Ben' })
    expect(withSpeakerName({ 'Speaker A': 'Ada', B: 'Ben' }, 'Speaker A', '')).toEqual({ B: 'Ben' })
  })
})

describe('the speaker that a line shows', () => {
  const lines: SegmentSpeaker[] = [
    { speaker: 'A' },
    { speaker: 'A', speakerOverrideLabel: 'B', speakerOverride: 'Gamma' },
    { speaker: 'A', speakerOverride: 'Delta' },
  ]
  const names = { A: 'Epsilon', B: 'Zeta', DELTA: 'Other' }

  test('a picked speaker follows a later rename, and a typed name is never looked up', () => {
    expect(lines.map(segmentWithParagraphSpeaker)).toStrictEqual([
      { speaker: 'A' },
      { speaker: 'B' },
      { speaker: 'Delta', speakerOverride: 'Delta' },
    ])
    expect(lines.map((line) => speakerDisplayName(line, names))).toEqual(['Epsilon', 'Zeta', 'Delta'])
  })

  test.each([
    ['A', 'Speaker A'],
    ['1:B', 'Speaker B'],
    ['Speaker AA', 'Speaker AA'],
    ['AB', 'Speaker AB'],
    ['0:TJ', 'Speaker TJ'],
    ['AJ', 'AJ'],
    ['JP', 'JP'],
    ['Bo', 'Bo'],
    ['Host', 'Host'],
    ['UNKNOWN', null],
    [undefined, null],
  ])('without a name, %s reads %s', (speaker, shown) => {
    expect(speakerDisplayName({ speaker }, {})).toBe(shown)
  })
})

describe('changing the speaker of lines', () => {
  const PICK = { kind: 'speaker', label: 'Speaker B', name: 'Gamma' } as const
  const LATER = { laterSameSpeaker: true }

  test('reaches a range, or every later line of the same speaker', () => {
    const lines = [...'ABABA'].map((speaker) => ({ speaker }))
    expect(segmentSpeakerTargets(lines, 0, 1)).toEqual([0, 1])
    expect(segmentSpeakerTargets(lines, 2, 2, true)).toEqual([2, 4])
    expect(segmentSpeakerTargets(lines, 5, 9)).toEqual([])
  })

  test('one undo restores lines and words exactly, also after two picks', () => {
    const lines = [
      {
        speaker: 'Speaker A',
        words: [
          { start: 0, end: 1 },
          { start: 1, end: 2, speaker: 'Speaker A' },
        ],
      },
      { speaker: 'Speaker D', words: [{ start: 2.5, end: 3 }] },
      { speaker: 'Speaker A' },
    ]
    const first = applySegmentSpeakerChangeToNestedWords(lines, 0, 0, { ...PICK, label: 'Speaker C' }, LATER).segments
    const picked = applySegmentSpeakerChangeToNestedWords(first, 0, 0, PICK, LATER).segments
    const override = { speaker: 'Speaker A', speakerOverride: 'Gamma', speakerOverrideLabel: 'Speaker B' }
    const words = [
      { start: 0, end: 1, speaker: 'Speaker B', originalSpeaker: null },
      { start: 1, end: 2, speaker: 'Speaker B', originalSpeaker: 'Speaker A' },
    ]
    expect(picked).toStrictEqual([{ ...override, words }, lines[1], override])
    expect(applySegmentSpeakerChangeToNestedWords(picked, 0, 0, { kind: 'revert' }, LATER).segments).toStrictEqual(
      lines,
    )
  })

  test('a typed name replaces a picked speaker', () => {
    const line = { start: 0, end: 1, speaker: 'A', speakerOverride: 'Gamma', speakerOverrideLabel: 'B' }
    const { segments } = applySegmentSpeakerChangeToNestedWords([line], 0, 0, { kind: 'name', name: 'Delta' })
    expect(segments).toStrictEqual([{ start: 0, end: 1, speaker: 'A', speakerOverride: 'Delta' }])
  })
})

describe('progress', () => {
  test('the estimate keeps rising when the work takes longer, and never says done', () => {
    const percents = [0, 3000, 6000, 12_000, 600_000].map((elapsedMs) => estimatedDiarizePercent(elapsedMs, 60, 6000))
    expect(percents).toEqual([...new Set(percents)].sort((a, b) => a - b))
    expect(percents.at(-1)).toBeLessThan(100)
    expect(estimatedDiarizePercent(1000, 0, 6000)).toBe(0)
  })

  test('finished windows raise a slow estimate, and waiting ones hold back a fast one', () => {
    const windows = { done: 1, running: 1, total: 4 }
    expect([5, 40, 90].map((estimate) => diarizePercentWithWindows(estimate, windows))).toEqual([25, 40, 50])
    expect(combinedTranscribePercent(100, 50)).toBe(85)
  })
})
