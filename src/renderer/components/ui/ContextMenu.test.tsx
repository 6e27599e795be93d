import { render } from '@test/pages/render'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { ContextMenu } from './ContextMenu'

test('a right-click opens the menu again, however soon it comes after the last choice', async () => {
  const onCopy = vi.fn()
  function Text() {
    const [place, setPlace] = useState<{ x: number; y: number } | null>({ x: 10, y: 10 })
    const copy = () => {
      onCopy()
      setPlace({ x: 20, y: 20 })
    }
    const items = [{ label: 'Copy', onClick: copy }]
    return place && <ContextMenu {...place} label="Text" items={items} onClose={() => setPlace(null)} />
  }
  render(<Text />)
  const entry = page.getByRole('menuitem', { name: 'Copy' })
  await entry.click()
  await expect.poll(() => onCopy.mock.calls.length).toBe(1)
  await expect.element(entry).toBeVisible()
})
