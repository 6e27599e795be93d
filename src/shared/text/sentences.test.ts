/*
 * Checks that joining skips empty and false parts, and adds a blank unless the text so far ends
 * wide.
 */
import { expect, test } from 'vitest'
import { joinSentences } from './sentences'

test('sentences are set apart by a blank, which a wide full stop has in itself', () => {
  expect(joinSentences(false, 'Saved.', null, '2 left.', '')).toBe('Saved. 2 left.')
  expect(joinSentences('保存しました。', 'Quorvelを閉じます。')).toBe('保存しました。Quorvelを閉じます。')
  expect(joinSentences('已保存', 'OK')).toBe('已保存 OK')
})
