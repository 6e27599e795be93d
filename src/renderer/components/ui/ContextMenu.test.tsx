/*
 * Checks that a context menu can be opened again straight after a choice, with a small component
 * that reopens it from within the chosen action.
 */
import { render } from '@test/pages/render'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { ContextMenu } from './ContextMenu'

/** A text whose menu is opened once more as soon as something was chosen. */
function Text({ onCopy }: { onCopy(): void }) {
  const [place, setPlace] = useState<{ x: number; y: number } | null>({ x: 10, y: 10 })
  if (!place) return null
  function copy() {
    onCopy()
    // `onClose` has set the place to null by now, so this must bring a fresh, open menu. Were both
    // changes drawn as one, the old menu would only move to 20, 20 and stay closed.
    setPlace({ x: 20, y: 20 })
  }
  return (
    <ContextMenu {...place} label="Text" items={[{ label: 'Copy', onClick: copy }]} onClose={() => setPlace(null)} />
  )
}

test('a right-click opens the menu again, however soon it comes after the last choice', async () => {
  const onCopy = vi.fn()
  render(<Text onCopy={onCopy} />)
  const entry = page.getByRole('menuitem', { name: 'Copy' })
  await entry.click()
  await expect.poll(() => onCopy.mock.calls.length).toBe(1)
  await expect.element(entry).toBeVisible()
})
