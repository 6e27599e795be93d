/*
 * Tests the record of visited pages by itself, then the mapping of keys to directions, and last
 * the hook that joins them to a router. The record's tests pass an index, a path and a kind of
 * navigation by hand. The later ones press real keys or dispatch mouse events and read the path
 * that is shown.
 */
import { createNavHistory, type NavHistory } from '@renderer/lib/navigation/page-history'
import { render, renderHook } from '@test/pages/render'
import { createRoot } from 'react-dom/client'
import { HashRouter, useLocation } from 'react-router'
import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { useKeyboardShortcuts } from '../shortcuts/use-keyboard-shortcuts'
import { historyDirectionForKey } from './directions'
import { useHistoryNavigation } from './HistoryNavigation'

// Going from index 2 to 0 as a POP keeps the later entries, so Forward is possible.
test('going back opens the way forward, and a new page closes it', () => {
  const history = createNavHistory()
  for (const [at, path] of ['/', '/ask', '/people'].entries()) history.record(at, path, 'PUSH')
  history.record(0, '/', 'POP')
  expect([history.canGoBack(), history.canGoForward()]).toEqual([false, true])

  // A PUSH at index 1 replaces '/ask' and drops '/people' at index 2, as a browser does with its
  // forward entries.
  history.record(1, '/calendar', 'PUSH')
  expect([history.canGoBack(), history.canGoForward(), history.entryAt(2)]).toEqual([true, false, null])
})

// Index 1 was never recorded, yet Back from 2 is possible because an older entry at 0 is known.
test('Back works from a page that was opened before the last one was shown', () => {
  const history = createNavHistory()
  history.record(0, '/', 'PUSH')
  history.record(2, '/people', 'PUSH')
  expect([history.canGoBack(), history.entryAt(1)]).toEqual([true, null])
})

// The record begins at index 4, so nothing known lies before it. The NaN push is ignored: '/ask'
// stays the current entry.
test('entries from before a reload, and indexes that are none, lead nowhere', () => {
  const history = createNavHistory()
  history.record(4, '/ask', 'POP')
  history.record(Number.NaN, '/people', 'PUSH')
  expect([history.canGoBack(), history.canGoForward(), history.entryAt(4)]).toEqual([false, false, '/ask'])
})

test.each([
  [{ key: '[', metaKey: true }, true, 'back'],
  [{ key: '[', ctrlKey: true }, true, null],
  [{ key: ']', ctrlKey: true }, false, 'forward'],
  [{ key: ']', metaKey: true }, false, null],
  [{ key: '[', ctrlKey: true, shiftKey: true }, false, null],
  [{ key: 'ArrowLeft', altKey: true }, false, 'back'],
  [{ key: 'ArrowLeft', altKey: true }, true, null],
])('%o, on a Mac: %s', (keys, isMac, expected) => {
  expect(historyDirectionForKey(new KeyboardEvent('keydown', keys), isMac)).toBe(expected)
})

// The first ArrowLeft comes with Alt held and is stopped in the capture phase on the window,
// before it gets to the button. Alt by itself and the second, plain ArrowLeft are no steps and
// pass through.
test('a slider that has the focus does not move with a step back', async () => {
  renderHook(() => useHistoryNavigation(createNavHistory(), false))
  const slider = document.body.appendChild(document.createElement('button'))
  onTestFinished(() => slider.remove())
  const heard: string[] = []
  slider.addEventListener('keydown', ({ key }) => heard.push(key))
  slider.focus()
  await userEvent.keyboard('{Alt>}{ArrowLeft}{/Alt}{ArrowLeft}')
  expect(heard).toEqual(['Alt', 'ArrowLeft'])
})

function Page({ visited }: { visited: NavHistory }) {
  useHistoryNavigation(visited, false)
  useKeyboardShortcuts({ onShowCommandPalette() {} })
  return <output>{useLocation().pathname}</output>
}

test('a shortcut leads to a page, and a mouse button back from it', async () => {
  // Numbers the current browser entry 1, so that it follows the '/' recorded at 0 and is not
  // treated as unnumbered.
  window.history.replaceState({ idx: 1 }, '')
  const visited = createNavHistory()
  visited.record(0, '/', 'PUSH')
  // Button 3 means back. The event is cancelable, as the hook prevents the default action before
  // it steps.
  const pressBack = () => window.dispatchEvent(new MouseEvent('mouseup', { button: 3, cancelable: true }))
  render(<Page visited={visited} />, { route: '/people' })
  const place = page.getByRole('status')
  await userEvent.keyboard('{Control>}2{/Control}')
  await expect.element(place).toHaveTextContent('/transcripts')

  pressBack()
  await expect.element(place).toHaveTextContent('/people')
})

test('Back also leads away from a page that was opened past the router', async () => {
  const { href } = location
  // A real HashRouter is needed here, since the test changes the hash of the browser's own
  // address.
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => {
    root.unmount()
    window.history.replaceState(null, '', href)
  })
  location.hash = '/record'
  root.render(
    <HashRouter>
      <Page visited={createNavHistory()} />
    </HashRouter>,
  )
  const place = page.getByRole('status')
  await expect.element(place).toHaveTextContent('/record')
  // Setting the hash adds a browser entry without an index. The hook numbers it and records it as
  // a PUSH, which is what gives the Alt+ArrowLeft below a way back to '/record'.
  location.hash = '/screen-editor/s1'
  await expect.element(place).toHaveTextContent('/screen-editor/s1')
  await userEvent.keyboard('{Alt>}{ArrowLeft}{/Alt}')
  await expect.element(place).toHaveTextContent('/record')
})
