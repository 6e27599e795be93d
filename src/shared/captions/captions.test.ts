/*
 * Drives the caption code from incoming words to the rows on screen, and pins which words may move
 * and when. Frames go through a stateful layout, whose rows then pass to the phrase filter, and
 * both carry their earlier state from call to call, so the order of calls within a test matters.
 * Time is a plain number handed in, so nothing waits on a real clock. Building frames from
 * recording state, cutting long lines and reading stored settings are checked on their own.
 */
import { describe, expect, test } from 'vitest'
import { buildCaptionFrame, captionFrameKey, clampLine, splitPartial } from './build-frame'
import { LIVE_CAPTION_MAX_CHARS, type LiveCaptionLine } from './frame'
import {
  CAPTION_TAIL_HOLD_MS,
  type CaptionLayoutOptions,
  type CaptionLayoutState,
  captionAdvance,
  layoutCaptionRows,
  visibleCaptionRows,
} from './layout'
import {
  CAPTION_PHRASE_WAIT_MS,
  CAPTION_WORD_STABLE_MS,
  type CaptionPhraseState,
  revealCaptionPhrases,
} from './phrases'
import { captionHeightFor, captionLinesFor, parseCaptionSettings } from './settings'

type Line = Partial<LiveCaptionLine>

/** Rows are 20 units wide, and a character is one. */
function captions(options: Partial<CaptionLayoutOptions> = {}) {
  // Each call lays out on top of the one before. A test that needs a clean start calls
  // `captions()` again.
  let state: CaptionLayoutState | null = null
  return (lines: Line[], now = 0): CaptionLayoutState => {
    // The shared default id makes successive frames count as the same block. Lines shown together
    // need ids of their own.
    const frame = { lines: lines.map((line) => ({ text: '', tail: '', id: 'ln-1', ...line })), paused: false }
    state = layoutCaptionRows(state, frame, {
      width: 20,
      signature: '20',
      // With one unit per character, a row of 20 takes words up to 19, because wrapping fills only
      // 95% of the width. A lone closing mark may use all 20.
      measure: (text) => text.length,
      now,
      ...options,
    })
    return state
  }
}

/**
 * The bar marks where words that may still change begin. The tail brings its own leading space, so
 * `so the plan is| to` is a row with both kinds, and `|go` has only changeable words.
 */
const textsOf = ({ rows }: CaptionLayoutState) => rows.map(({ text, tail }) => (tail ? `${text}|${tail}` : text))
const keysOf = ({ rows }: CaptionLayoutState) => rows.map(({ key }) => key)

describe('rows', () => {
  // In the first case `we fixed the numbers` is 20 long, over the limit of 19, so `numbers` wraps.
  // In the second, `so the plan is towards` is 22 long and no longer fits its full row, so the row
  // keeps its old words, while `go` still marks where the next row begins. In the fourth, a second
  // `to` stands two words further on, but the place before `go` is nearer and wins.
  test.each<{ title: string; frames: Line[]; rows: string[][] }>([
    {
      title: 'new words go to the bottom row',
      frames: [{ text: 'we fixed the' }, { text: 'we fixed the numbers in' }],
      rows: [['we fixed the'], ['we fixed the', 'numbers in']],
    },
    {
      title: 'a full row keeps a word that grows too long for it',
      frames: [
        { text: 'so the plan is', tail: 'to go' },
        { text: 'so the plan is', tail: 'to go now and then' },
        { text: 'so the plan is towards', tail: 'go now and then' },
      ],
      rows: [
        ['so the plan is| to', '|go'],
        ['so the plan is| to', '|go now and then'],
        ['so the plan is| to', '|go now and then'],
      ],
    },
    {
      title: 'the end of a turn settles the rows in place',
      frames: [{ text: 'we paid twenty', tail: 'five dollars', live: true }, { text: 'We paid 25 dollars.' }],
      rows: [
        ['we paid twenty| five', '|dollars'],
        ['We paid 25', 'dollars.'],
      ],
    },
    {
      title: 'a word that stands twice does not move the end of a row',
      frames: [{ text: 'so the plan is to go to school' }, { text: 'so the plan is two go to school' }],
      rows: [
        ['so the plan is to', 'go to school'],
        ['so the plan is two', 'go to school'],
      ],
    },
    {
      title: 'words that were moved to another line leave their rows',
      frames: [{ text: 'one two three four five six seven' }, { text: 'one two' }],
      rows: [['one two three four', 'five six seven'], ['one two']],
    },
  ])('$title', ({ frames, rows }) => {
    const layout = captions()
    // Frames come a second apart, well past the time for which dropped words are held, so only
    // wrapping and correction are at work here.
    const states = frames.map((line, index) => layout([{ live: true, ...line }], index * 1000))
    expect(states.map(textsOf)).toEqual(rows)
    const last = states.at(-1)
    // Keys in order of first appearance must begin with the keys of the last frame. A row that was
    // renumbered would fail here even if its text were right.
    expect(last && keysOf(last)).toEqual(
      states
        .flatMap(keysOf)
        .filter((key, at, all) => all.indexOf(key) === at)
        .slice(0, last?.rows.length),
    )
  })

  test('what is being heard is a block of its own, and keeps its rows when it is committed', () => {
    const layout = captions()
    const [a, b] = ['A', 'B'].map((label) => ({ label, name: null, you: false }))
    const hello = { text: 'Hello there', speaker: a }
    const before = layout([hello, { id: 'ln-2', text: 'how are you doing', tail: 'today', speaker: b, live: true }])
    const after = layout([hello, { id: 'ln-2', text: 'How are you doing today?', speaker: b }])

    expect(textsOf(before)).toEqual(['Hello there', 'how are you doing', '|today'])
    // The first block is complete although it has a single row, because it is neither live nor has
    // a tail. In the live block only the bottom row is still open.
    expect(before.rows.map(({ first, done, speaker }) => [speaker?.label, first, done])).toEqual([
      ['A', true, true],
      ['B', true, true],
      ['B', false, false],
    ])
    expect(textsOf(after)).toEqual(['Hello there', 'How are you doing', 'today?'])
    // The open bottom row hands its number on when it is wrapped again, so `today?` takes the key
    // that `today` had.
    expect(keysOf(after)).toEqual(keysOf(before))
  })

  test('a word that drops out for a moment stays on screen', () => {
    const layout = captions()
    const heard = (tail: string, now: number) => layout([{ text: 'so the plan is', tail, live: true }], now)
    heard('to', 0)
    heard('to be', 10)
    // `be` was last seen at 10, so it is due to go at 210. The second call repeats the first at
    // the same time and must not push that back.
    expect([textsOf(heard('to', 100)), heard('to', 100).recheckAt]).toEqual([
      ['so the plan is| to', '|be'],
      10 + CAPTION_TAIL_HOLD_MS,
    ])
    // The line is the same as at 100. It is laid out again only because a recheck was pending;
    // otherwise the early return for unchanged text would keep `be` for good.
    const later = heard('to', 11 + CAPTION_TAIL_HOLD_MS)
    expect([textsOf(later), later.recheckAt]).toEqual([['so the plan is| to'], null])
  })

  test('words that are cut from the front take whole rows with them', () => {
    const layout = captions()
    const before = layout([{ text: 'one two three four five six seven eight nine ten eleven twelve' }])
    // Positions include the words that were cut, so `five` is still word 4. The first row ended at
    // 4 and goes, and the others keep their places and keys.
    const after = layout([{ text: 'five six seven eight nine ten eleven twelve thirteen', cut: 4 }])
    expect(textsOf(before)).toEqual(['one two three four', 'five six seven', 'eight nine ten', 'eleven twelve'])
    expect(textsOf(after)).toEqual(['five six seven', 'eight nine ten', 'eleven twelve', 'thirteen'])
    expect(keysOf(after).slice(0, 3)).toEqual(keysOf(before).slice(1))
    expect(after.rows[0]?.first).toBe(false)

    // A cut at 6 falls inside the row that spans 4 to 7. That row keeps `five six seven` rather
    // than shrinking to `seven`.
    const halfway = layout([{ text: 'seven eight nine ten eleven twelve thirteen', cut: 6 }])
    expect(textsOf(halfway)).toEqual(textsOf(after))
  })

  test('scripts without spaces break between characters or words, and a full stop begins no row', () => {
    const japanese = captions({ width: 10 })([{ text: '今日の会議では新しい橋の計画と予算についてお話し' }])
    expect(textsOf(japanese).map((text) => text.length)).toEqual([9, 9, 6])
    // Nine characters fit under the limit of 9.5, and `す` would be the tenth, so it wraps and
    // takes the full stop with it. In the next case the tenth character is the full stop itself,
    // which may use the full width of 10.
    expect(textsOf(captions({ width: 10 })([{ text: '今日の会議は九時です。次は明日' }]))).toEqual([
      '今日の会議は九時で',
      'す。次は明日',
    ])
    expect(textsOf(captions({ width: 10 })([{ text: '今日の会議は九時だ。次は明日' }]))).toEqual([
      '今日の会議は九時だ。',
      '次は明日',
    ])
    // Where the Thai text breaks is left open. The joined rows must give the same string back,
    // with no space added.
    expect(textsOf(captions({ width: 12 })([{ text: 'สวัสดีครับวันนี้อากาศดีมาก' }])).join('')).toBe('สวัสดีครับวันนี้อากาศดีมาก')
  })

  test('the name stands on the first row with room for it, also when it is known late', () => {
    const text = 'alpha beta gamma delta'
    const named = ({ rows }: CaptionLayoutState) => rows.map((row) => [row.text, row.named])
    // The name takes 8 of 20, which leaves 12 and a limit of 11.4. `alpha beta` is 10 long and
    // fits, but `gamma` would make it 16.
    expect(named(captions({ indent: () => 8 })([{ text }]))).toEqual([
      ['alpha beta', true],
      ['gamma delta', false],
    ])
    let indent = 0
    const late = captions({ indent: () => indent })
    late([{ text, live: true }])
    // The full first row uses 16, and 8 more would overflow it, so the name goes to the next row
    // instead of wrapping the first again. The changed indent alone forces the new layout, as the
    // text is the same.
    indent = 8
    expect(named(late([{ text, live: true }]))).toEqual([
      ['alpha beta gamma', false],
      ['delta', true],
    ])
  })

  test('through a long talk no row ever changes once it is full, and no word is lost', () => {
    // The squares modulo 6 repeat `so the at opens at the`, so the same words keep coming back
    // near the ends of rows, where a wrong match would shift them.
    const words = Array.from(
      { length: 300 },
      (_, index) => ['so', 'the', 'bridge', 'opens', 'at', 'noon'][(index * index) % 6],
    )
    const layout = captions()
    const full = new Map<string, string>()
    let last: CaptionLayoutState | undefined
    for (let count = 1; count <= words.length; count++) {
      const settled = Math.max(0, count - (count % 5))
      const line = {
        text: words.slice(0, settled).join(' '),
        tail: words.slice(settled, count).join(' '),
        live: true,
      } as const
      last = layout([clampLine({ ...line, id: 'ln-1' })], count * 300)
      for (const { key, text, tail, done } of last.rows) {
        // The first sight of a full row passes and is stored below; later ones must equal it. Text
        // and tail are compared together, since words may settle without changing the row.
        if (done) expect(full.get(key) ?? text + tail).toBe(text + tail)
        if (done) full.set(key, text + tail)
      }
    }
    const bottom = last?.rows.at(-1)
    expect([...full.values(), `${bottom?.text}${bottom?.tail}`].join(' ')).toBe(words.join(' '))
  })

  test('a new width lays everything out again', () => {
    const text = 'one two three four five six'
    const narrow = captions()([{ text }])
    const frame = { lines: [{ id: 'ln-1', text, tail: '' }], paused: false }
    // Another signature discards the earlier blocks, so the full rows of the narrow layout do not
    // bind the wide one.
    const wide = layoutCaptionRows(narrow, frame, { width: 40, signature: '40', measure: (it) => it.length, now: 0 })
    expect([narrow.rows.length, wide.rows.length]).toEqual([2, 1])
  })

  test('the window shows the last rows, and knows how far they moved', () => {
    const { rows } = captions()([{ text: 'one two three four five six seven eight nine ten eleven' }])
    expect([visibleCaptionRows(rows, 2), visibleCaptionRows(rows, 2, 1)]).toEqual([rows.slice(-2), rows.slice(-3)])
    const moves = [
      ['a', 'b'],
      ['a', 'b', 'c'],
      ['b', 'c', 'd'],
      ['x', 'y'],
    ].map((keys) => captionAdvance(['a', 'b'], keys))
    // The advance is how many rows now stand below the old last one, `b`. It is 0 when `b` is gone
    // or there was nothing before, so a fresh set of rows does not slide.
    expect([...moves, captionAdvance([], ['x'])]).toEqual([0, 1, 2, 0, 0])
  })
})

test('phrases appear whole, and what is shown stays when the row goes on', () => {
  // The width keeps everything on one row, so its key, and with it the phrase state, lasts through
  // the test.
  const layout = captions({ width: 100 })
  let state: CaptionPhraseState | null = null
  const show = (line: Line, now: number) => {
    const revealed = revealCaptionPhrases(state, layout([{ live: true, ...line }], now).rows, now)
    state = revealed.state
    return [revealed.rows.map(({ text, tail }) => text + tail).join(), revealed.recheckAt]
  }
  expect(show({ tail: 'we' }, 0)).toEqual(['', CAPTION_WORD_STABLE_MS])
  expect(show({ text: 'we fixed', tail: 'it' }, 100)).toEqual(['', 100 + CAPTION_WORD_STABLE_MS])
  // Four settled words make a phrase and appear at once. At 100 there were only two, and at 300
  // `today` waits alone, so its recheck is the phrase wait and not the stable time.
  expect(show({ text: 'we fixed the bridge', tail: 'and' }, 200)).toEqual([
    'we fixed the bridge',
    200 + CAPTION_WORD_STABLE_MS,
  ])
  expect(show({ text: 'we fixed the bridge today' }, 300)).toEqual([
    'we fixed the bridge',
    300 + CAPTION_PHRASE_WAIT_MS,
  ])
  // An explicit undefined overrides the default `live`, which commits the line. The row is then
  // complete and shows everything without waiting, and at 500 it keeps that while `Now` is held
  // back.
  expect(show({ text: 'We fixed the bridge today.', live: undefined }, 400)[0]).toBe('We fixed the bridge today.')
  expect(show({ text: 'We fixed the bridge today.', tail: 'Now' }, 500)[0]).toBe('We fixed the bridge today.')
})

describe('frames', () => {
  const recording = { status: 'recording', segments: [{ text: 'Hello there.', lineId: 'ln-1', speaker: 'A' }] }
  const linesOf = (state: object) =>
    buildCaptionFrame({ ...recording, ...state }).lines.map(({ id, text, tail, live }) => [id, text, tail, live])

  // The last case differs from its committed line in capitals and the full stop, and still counts
  // as the same words.
  test.each([
    {
      title: 'a line of their own',
      state: { partialFinalText: 'how are', partialUnfinalText: 'you', partialLineId: 'ln-2' },
      last: ['ln-2', 'how are', 'you', true],
    },
    {
      title: 'the committed line that they continue',
      state: {
        segments: [{ text: 'Hello there.', lineId: 'ln-1', turnId: 't-1' }],
        partialTailTurnId: 't-1',
        partialTranscript: 'how are you',
      },
      last: ['ln-1', 'Hello there.', 'how are you', true],
    },
    {
      title: 'no line when theirs is committed already',
      state: { partialTranscript: 'hello there', partialLineId: 'ln-1' },
      last: ['ln-1', 'Hello there.', '', undefined],
    },
  ])('words being heard have $title', ({ state, last }) => {
    expect(linesOf(state).at(-1)).toEqual(last)
  })

  test('name the speakers, and have a key that changes with all that is drawn', () => {
    const named = { ...recording, liveSpeakerNames: { A: ' Mara ' }, liveSpeakingNow: 'A', liveYouLabels: ['A'] }
    const you = { label: 'A', name: 'Mara', you: true }
    expect(buildCaptionFrame(named)).toMatchObject({ lines: [{ speaker: you }], speakingNow: you })
    // The field must be absent here, not null: null means that nobody speaks, absent that there
    // are no live labels.
    expect(buildCaptionFrame(recording)).not.toHaveProperty('speakingNow')

    const states = [recording, named, { ...named, liveSpeakingNow: null }, { ...recording, status: 'paused' }]
    expect(new Set(states.map((state) => captionFrameKey(buildCaptionFrame(state)))).size).toBe(states.length)
  })

  test('a long line loses whole words at its front, and counts them', () => {
    const text = 'bridge '.repeat(400).trim()
    const line = clampLine({ text, tail: 'opens', cut: 3 })
    expect(line.text.length).toBeLessThan(LIVE_CAPTION_MAX_CHARS)
    expect(line.text).toMatch(/^bridge bridge/)
    // The count adds to the 3 words cut earlier. If 150 of the 400 words were left, it would be
    // 253. The layout relies on this total to keep rows in place.
    expect(line.cut).toBe(3 + 400 - line.text.split(' ').length)
    const short = { text: 'short', tail: '' }
    // `toBe` asks for the very same object, so a line that needs no cutting is not copied.
    expect(clampLine(short)).toBe(short)
  })

  // A word that ends the final part and also begins the unfinal part is kept once, in the tail.
  test.each([
    [
      { partialFinalText: 'how are you', partialUnfinalText: 'you' },
      { text: 'how are', tail: 'you' },
    ],
    [
      { partialFinalText: 'you', partialUnfinalText: 'you' },
      { text: '', tail: 'you' },
    ],
    [{ partialTranscript: ' how ' }, { text: '', tail: 'how' }],
  ])('%j splits into %j', (partial, split) => {
    expect(splitPartial(partial)).toEqual(split)
  })
})

test('stored settings are read, whatever wrote them', () => {
  const defaults = { fontPx: 36, opacity: 0.88, theme: 'dark', flow: 'words' }
  expect(parseCaptionSettings('junk')).toEqual(defaults)
  // The font size is rounded to a step of 2 counted from 14 and then limited to 160. The opacity
  // is rounded to two decimals.
  expect(parseCaptionSettings({ fontPx: 1e9, opacity: 0.601, theme: 'light', flow: 'lines' })).toEqual({
    fontPx: 160,
    opacity: 0.6,
    theme: 'light',
    flow: 'lines',
  })
  // `toString` exists on every plain object, so the lookup of old sizes must accept own keys only,
  // or it would return a function as the font size.
  expect(['s', 'm', 'toString'].map((size) => parseCaptionSettings({ size }).fontPx)).toEqual([14, 24, 36])
  // Three lines at 58 px need 258.2 and are rounded up to 259, which gives 3 again. Rounding down
  // to 258 would leave 226 for 226.2 and show only 2.
  expect([1, 3, 9].map((lines) => captionLinesFor(captionHeightFor(lines, 58), 58))).toEqual([1, 3, 9])
})
