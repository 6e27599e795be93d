/*
 * Tests how long a draft lives, through the real hook and its shared store.
 */
import { renderHook } from '@test/pages/render'
import { flushSync } from 'react-dom'
import { expect, test } from 'vitest'
import { useDraft } from './drafts'
import { resetUserStores } from './user-keys'

/** A dialog over a text that may change while it is open. */
function open(text: string) {
  const stored = { text }
  // The spread makes a new object for each render, so a draft has to be matched by content, not by
  // identity.
  const { result, unmount } = renderHook(() => useDraft('note 1', { ...stored }))
  return {
    stored,
    unmount,
    read: () => result.current.draft.text,
    type: (text: string) => flushSync(() => result.current.change({ text })),
    dropper: () => result.current.drop,
  }
}

test('a draft outlives its dialog, but not a change of the text that it began from', () => {
  const first = open('Hello')
  first.type('Hello all')
  first.stored.text = 'Goodbye'
  first.type('Hello all of you')
  expect(first.read(), 'while somebody writes').toBe('Hello all of you')
  first.unmount()
  expect(open('Hello').read()).toBe('Hello all of you')
  // The draft's origin is the text "Hello", so a dialog that opens on "Goodbye" ignores it.
  expect(open('Goodbye').read()).toBe('Goodbye')
})

test('it goes once it is saved, without what was typed since, and with its user', () => {
  const { read, type, dropper } = open('')
  type('One')
  // This `drop` is bound to the draft "One". After more typing the store holds another object, and
  // the call changes nothing.
  const drop = dropper()
  type('One, two')
  flushSync(drop)
  expect(read()).toBe('One, two')
  flushSync(dropper())
  expect(read()).toBe('')
  type('Three')
  flushSync(resetUserStores)
  expect(read()).toBe('')
})
