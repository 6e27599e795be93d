/*
 * Checks in a real browser how the confirm dialog handles focus, double clicks and slow or failing
 * actions. Each test draws `Page`, which holds the open state and can open the dialog from a plain
 * button or from a menu entry.
 */
import { render } from '@test/pages/render'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ConfirmDialog } from './ConfirmDialog'
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from './DropdownMenu'

/**
 * Locators look the element up anew at each use, so they can be made before anything is drawn.
 */
const dialog = page.getByRole('alertdialog')
const button = (name: string) => page.getByRole('button', { name })

function Page({ onConfirm }: { onConfirm: () => unknown }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        Ask
      </button>
      <DropdownMenu>
        <DropdownMenuTrigger>More</DropdownMenuTrigger>
        <DropdownMenuContent>
          <DropdownMenuItem onSelect={() => setOpen(true)}>Discard</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <ConfirmDialog open={isOpen} onOpenChange={setOpen} description="It goes away." onConfirm={onConfirm} />
    </>
  )
}

test.each(['Ask', 'More'])(
  'opened from %s, the safe answer has the focus, and Escape hands it back',
  async (opener) => {
    const onConfirm = vi.fn()
    render(<Page onConfirm={onConfirm} />)
    await button(opener).click()
    if (opener === 'More') await page.getByRole('menuitem').click()
    // The closing menu also moves the focus, so the test waits until it has left the page before
    // it looks at Cancel.
    await expect.poll(() => document.querySelector('[role="menu"]')).toBeNull()
    await expect.element(button('Cancel')).toHaveFocus()

    await userEvent.keyboard('{Escape}')
    await expect.element(button(opener)).toHaveFocus()
    expect(onConfirm).not.toHaveBeenCalled()
    // Radix blocks the pointer on the body while a modal layer is open. With a menu closing as the
    // dialog opens, that block must still be lifted at the end, or the page would take no clicks.
    expect(getComputedStyle(document.body).pointerEvents).toBe('auto')
  },
)

test('a double click confirms once', async () => {
  const onConfirm = vi.fn()
  render(<Page onConfirm={onConfirm} />)
  await button('Ask').click()
  // The second click lands while the dialog is closing, and must not run the action again.
  await button('Confirm').dblClick()
  await expect.element(dialog).not.toBeInTheDocument()
  expect(onConfirm).toHaveBeenCalledOnce()
})

test('it stays open and busy while the action runs, and closes even when that fails', async () => {
  // Filled with the promise's `reject` once the action starts, so that the test decides when it
  // fails.
  let fail = (_error: Error) => {}
  render(
    <Page
      onConfirm={() =>
        new Promise((_resolve, reject) => {
          fail = reject
        })
      }
    />,
  )
  await button('Ask').click()
  await button('Confirm').click()
  // Escape must do nothing during the wait; the two checks below would fail if it closed the
  // dialog.
  await userEvent.keyboard('{Escape}')
  await expect.element(button('Confirm')).toHaveAttribute('aria-busy', 'true')
  await expect.element(dialog).toHaveAttribute('data-state', 'open')

  fail(new Error('refused'))
  await expect.element(dialog).not.toBeInTheDocument()
})
