/*
 * Checks where the live transcript starts a new block. Each row gives only the fields that matter
 * and the expected number of turns per block, so a row reads as the places where the list is cut.
 */
import { expect, test } from 'vitest'
import type { TranscriptTurn } from './meeting-state'
import { type BlockOptions, groupTurnsIntoBlocks, MAX_TURNS_PER_BLOCK } from './turn-blocks'

type Fields = Partial<TranscriptTurn>

const ordered = (...orders: (number | undefined)[]) => orders.map((turnOrder) => ({ turnOrder }))
const named = { speakerOverride: 'Ben' }
const nobody = { speaker: undefined }

// The first row leaves 34,000 - 25,000 = 9,000 ms of silence, within the limit of ten seconds; the
// second leaves 33,000.
test.each<[string, Fields[], number[], BlockOptions?]>([
  ['nine seconds of silence keep a block', [{ endMs: 25_000 }, { startMs: 34_000 }], [2]],
  ['a long silence ends it', [{ endMs: 1000 }, { startMs: 34_000 }], [1, 1]],
  ['a monologue is cut up', Array(MAX_TURNS_PER_BLOCK + 1).fill({}), [MAX_TURNS_PER_BLOCK, 1]],
  ['turns with a name of their own stand alone', [{}, named, named, {}, {}], [1, 1, 1, 2]],
  ['so do turns without a speaker', [{}, {}, { speaker: 'B' }, nobody, nobody], [2, 1, 1, 1]],
  ['so does the turn whose speaker is being changed', [{}, {}, {}, {}], [1, 1, 2], { isolateIdx: 1 }],
  ['a reconnect ends a block', ordered(1, 2, 100_001, 100_002, 200_001), [2, 2, 1]],
  ['a turn without an order does not hide a reconnect', ordered(1, undefined, 100_001), [2, 1]],
  ['tentative words continue a block', ordered(1, undefined), [2], { provisional: { idx: 1, turnOrder: 2 } }],
  ['but not after a reconnect', ordered(1, undefined), [1, 1], { provisional: { idx: 1, turnOrder: 100_001 } }],
])('%s', (_, fields, sizes, options) => {
  // By default all turns share a speaker and have no gap, so only a row's own fields can cut them.
  const turns = fields.map((each) => ({ text: 'word', speaker: 'A', startMs: 0, endMs: 0, isFinal: true, ...each }))
  const blocks = groupTurnsIntoBlocks(turns, options)
  expect(blocks.map(({ indexes }) => indexes.length)).toEqual(sizes)
  // Rows need distinct keys. These turns have no ids, so keys come from order or position, such as
  // 'order:1' and 'position:1' in the last row.
  expect(new Set(blocks.map(({ key }) => key)).size).toBe(sizes.length)
})
