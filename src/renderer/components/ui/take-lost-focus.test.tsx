/*
 * Opens dialogs, menus, popovers and selects in a browser, closes them, and checks where the
 * keyboard's focus ends up. It may belong on the opener, on an input that took it meanwhile, or on
 * the heading of the page when the opener is gone. The cases in `MENUS` feed two tables of tests,
 * and the small components between the tests hold the state that opens a dialog from a button,
 * from a menu entry or after a menu has closed. Closing takes time, so the tests wait for the
 * content to leave the document before they judge the focus.
 */
import { PAGE_ID } from '@renderer/lib/navigation/page-focus'
import { render } from '@test/pages/render'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { Button } from './Button'
import { ConfirmDialog } from './ConfirmDialog'
import { Dialog, DialogContent, DialogTitle, DialogTrigger } from './Dialog'
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from './DropdownMenu'
import { useMenuItems } from './menu-items'
import { Popover, PopoverContent, PopoverTrigger } from './Popover'
import { Select, SelectContent, SelectItem, SelectTrigger } from './Select'

/**
 * Matches the role as a whole, so an `alertdialog` is not found by it.
 */
const FLOATING = '[role=dialog], [role=menu], [role=listbox]'

/**
 * Each trigger has to render as a `button` element and come first in its case: the tests find it
 * as the first `button` of the document or by `h2 + button`.
 */
const MENUS = [
  {
    kind: 'a menu',
    element: (
      <DropdownMenu>
        <DropdownMenuTrigger>Open</DropdownMenuTrigger>
        <DropdownMenuContent>
          <DropdownMenuItem>Rename</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
    ),
  },
  {
    kind: 'a popover',
    element: (
      <Popover>
        <PopoverTrigger>Open</PopoverTrigger>
        <PopoverContent>Text</PopoverContent>
      </Popover>
    ),
  },
  {
    kind: 'a list of choices',
    element: (
      <Select defaultValue="a">
        <SelectTrigger aria-label="Open" />
        <SelectContent>
          <SelectItem value="a">A</SelectItem>
        </SelectContent>
      </Select>
    ),
  },
]

// The plain dialog joins the menus only in this table; the other one puts each case inside a
// dialog already.
test.each([
  {
    kind: 'a dialog',
    element: (
      <Dialog>
        <DialogTrigger>Open</DialogTrigger>
        <DialogContent aria-describedby={undefined}>
          <DialogTitle>Title</DialogTitle>
        </DialogContent>
      </Dialog>
    ),
  },
  ...MENUS,
])('whoever moves on while $kind closes keeps the focus', async ({ element }) => {
  // The input stands outside whatever floats, as the place to which somebody moves on.
  render(
    <>
      {element}
      <input />
    </>,
  )
  const field = document.querySelector('input') as HTMLInputElement
  const opener = document.querySelector('button') as HTMLButtonElement
  // Resolves as soon as the content has left the document, not when the focus has settled. The
  // caller can so act in the gap between the two.
  async function openAndClose() {
    opener.focus()
    await userEvent.keyboard('{Enter}')
    // `closest` accepts the content itself as well as an entry or a control inside it, as the
    // kinds differ in what they focus first.
    await expect.poll(() => document.activeElement?.closest(FLOATING)).toBeTruthy()
    // Watching starts before Escape is pressed. Started afterwards, it could miss the removal, and
    // the promise would never resolve.
    const closed = new Promise<void>((resolve) => {
      const observer = new MutationObserver(() => {
        // Other changes to the body also end up here, and they are ignored while the content is
        // still there.
        if (document.querySelector(FLOATING)) return
        observer.disconnect()
        resolve()
      })
      observer.observe(document.body, { childList: true, subtree: true })
    })
    await userEvent.keyboard('{Escape}')
    await closed
  }
  // The first round leaves the focus alone and shows that it does return to the opener. Without
  // that, the second round would also pass if nothing ever returned it.
  await openAndClose()
  await expect.element(opener).toHaveFocus()

  await openAndClose()
  // Has to follow the removal directly, before a return of the focus that is still waiting can
  // run.
  field.focus()
  // Lets timers that are already due run first, so that a late return of the focus would show in
  // the next line.
  await new Promise((resolve) => setTimeout(resolve))
  expect(document.activeElement).toBe(field)
})

test.each(MENUS)(
  'of two quick Escapes the first closes $kind, and the second the dialog below it',
  async ({ element }) => {
    render(
      <Dialog defaultOpen>
        <DialogContent aria-describedby={undefined}>
          <DialogTitle>Title</DialogTitle>
          {element}
        </DialogContent>
      </Dialog>,
    )
    // The case is drawn right after the title, which renders as an `h2`, so its trigger is the
    // next sibling.
    const opener = document.querySelector<HTMLElement>('h2 + button')
    opener?.focus()
    await userEvent.keyboard('{Enter}')
    // Once the focus has left the trigger, the panel is open and the first Escape is meant for it.
    await expect.poll(() => document.activeElement).not.toBe(opener)
    // Both presses go in one call with no wait between them, so the second comes while the panel
    // has only just been told to close.
    await userEvent.keyboard('{Escape}{Escape}')
    await expect.element(page.getByText('Title')).not.toBeInTheDocument()
  },
)

test('a question that says where the focus goes takes it from nobody', async () => {
  // Would keep the focus from returning by default, as a caller does that places it by itself.
  // With the input focused, it is expected not to be called at all.
  const place = vi.fn((event: Event) => event.preventDefault())
  const draw = (open: boolean) => (
    <>
      <ConfirmDialog open={open} onOpenChange={() => {}} description="" onConfirm={() => {}} onCloseAutoFocus={place} />
      <input />
    </>
  )
  const { rerender } = render(draw(true))
  const field = document.querySelector('input') as HTMLInputElement
  await expect.element(page.getByRole('button', { name: 'Cancel' })).toHaveFocus()
  // Only the `open` prop closes the question here, as `onOpenChange` does nothing. The input takes
  // the focus straight after, while the question may still be in the document.
  rerender(draw(false))
  field.focus()
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()
  await new Promise((resolve) => setTimeout(resolve))
  expect(place).not.toHaveBeenCalled()
  expect(document.activeElement).toBe(field)
})

/**
 * "Start" moves the step from `asking` to `done`, which closes the dialog and removes the "Offer"
 * button in the same render. No opener is left to return to, so the heading is expected to get the
 * focus; its `tabIndex` of -1 lets a script focus it.
 */
function PageWithOffer() {
  const [step, setStep] = useState<'offered' | 'asking' | 'done'>('offered')
  return (
    <main id={PAGE_ID}>
      <h1 tabIndex={-1}>Recording</h1>
      {step !== 'done' && <Button onClick={() => setStep('asking')}>Offer</Button>}
      <ConfirmDialog
        open={step === 'asking'}
        onOpenChange={() => {}}
        description=""
        confirmText="Start"
        onConfirm={() => setStep('done')}
      />
    </main>
  )
}

test('a dialog whose opener is gone leaves the focus at the top of the page', async () => {
  render(<PageWithOffer />)
  await page.getByRole('button', { name: 'Offer' }).click()
  await page.getByRole('button', { name: 'Start' }).click()
  await expect.element(page.getByRole('heading', { name: 'Recording' })).toHaveFocus()
})

/**
 * The entry sets the state in `onSelect`, while the menu still has the focus. When the dialog
 * closes, that entry is gone but the "More" button is not.
 */
function MenuWithDialog() {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger>More</DropdownMenuTrigger>
        <DropdownMenuContent>
          <DropdownMenuItem onSelect={() => setOpen(true)}>Rename</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <Dialog open={isOpen} onOpenChange={setOpen}>
        <DialogContent aria-describedby={undefined}>
          <DialogTitle>Title</DialogTitle>
        </DialogContent>
      </Dialog>
    </>
  )
}

test('a dialog that an entry of a menu opens returns the focus to the button of the menu', async () => {
  render(<MenuWithDialog />)
  await page.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Rename' }).click()
  await expect.element(page.getByRole('button', { name: 'Close' })).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('button', { name: 'More' })).toHaveFocus()
})

/**
 * The dialog is mounted only while it is open, and `autoFocus` moves the focus as soon as the
 * input is inserted. What had it before can therefore be read only while rendering, not in a later
 * handler. On closing, the whole dialog is unmounted at once.
 */
function ButtonWithForm() {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button onClick={() => setOpen(true)}>Add</Button>
      {isOpen && (
        <Dialog open onOpenChange={setOpen}>
          <DialogContent aria-describedby={undefined}>
            <DialogTitle>Title</DialogTitle>
            <input autoFocus aria-label="Name" />
          </DialogContent>
        </Dialog>
      )}
    </>
  )
}

test('a dialog whose first field asks for the focus returns it to where it was opened', async () => {
  render(<ButtonWithForm />)
  await page.getByRole('button', { name: 'Add' }).click()
  await expect.element(page.getByLabelText('Name')).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('button', { name: 'Add' })).toHaveFocus()
})

/**
 * Unlike in `MenuWithDialog`, the chosen action waits in `useMenuItems` until the menu's
 * `onCloseAutoFocus`, which also prevents the return to "More". The question thus opens when
 * neither the entry nor the button has the focus, and the heading is what remains.
 */
function MenuWithQuestion() {
  const [isOpen, setOpen] = useState(false)
  const menu = useMenuItems()
  return (
    <main id={PAGE_ID}>
      <h1 tabIndex={-1}>Prompts</h1>
      <DropdownMenu>
        <DropdownMenuTrigger>More</DropdownMenuTrigger>
        <DropdownMenuContent onCloseAutoFocus={menu.onCloseAutoFocus}>
          {menu.drawItems([{ label: 'Delete', onClick: () => setOpen(true) }])}
        </DropdownMenuContent>
      </DropdownMenu>
      <ConfirmDialog open={isOpen} onOpenChange={setOpen} description="Sure?" onConfirm={() => {}} />
    </main>
  )
}

test('a dialog that opens when its menu has closed leaves the focus at the top of the page', async () => {
  render(<MenuWithQuestion />)
  await page.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await expect.element(page.getByRole('button', { name: 'Cancel' })).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('heading', { name: 'Prompts' })).toHaveFocus()
})
