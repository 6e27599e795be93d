/*
 * Checks in a browser page how toasts treat the focus, where they stand, how long they stay and
 * how they get along with dialogs. Tests about the toasts alone render `Toasts`; those that need
 * captions or reminders render `ActivityHosts` and push events through `fakeDesktop`. Sonner keeps
 * its toasts outside the rendered tree, which is why they are dismissed before each test. An
 * infinite duration marks a toast that must not go by itself while the test is at work.
 */
import { calendar } from '@bridge/namespaces/calendar'
import { liveCaptions } from '@bridge/namespaces/live-captions'
import { Dialog, DialogContent, DialogTitle } from '@renderer/components/ui/Dialog'
import { Sheet, SheetContent, SheetTitle } from '@renderer/components/ui/Sheet'
import { Tabs, TabsList, TabsTrigger } from '@renderer/components/ui/Tabs'
import { notify } from '@renderer/lib/notify'
import { MINUTE } from '@shared/time/durations'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { toast } from 'sonner'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { ActivityHosts } from './ActivityHosts'
import { Toasts } from './Toasts'

// Those of the test before would be shown again.
beforeEach(() => void toast.dismiss())

test('a click on a toast leaves the focus where it is, and the next click elsewhere is not lost', async () => {
  render(
    <>
      <Tabs defaultValue="transcript">
        <TabsList>
          <TabsTrigger value="transcript">Transcript</TabsTrigger>
          <TabsTrigger value="summary">Summary</TabsTrigger>
        </TabsList>
      </Tabs>
      <input />
      <Toasts />
    </>,
  )
  const field = page.getByRole('textbox')
  const summary = page.getByRole('tab', { name: 'Summary' })
  // Gives the focus a place to be lost from.
  await field.click()
  notify('success', 'Renamed', { duration: Infinity })
  // Hits the text and not a button. `Toasts` prevents the default of the mouse press, so the field
  // keeps the focus.
  await page.getByText('Renamed').click()
  await expect.element(field).toHaveFocus()
  // One click has to be enough. Had the toast taken the focus, this is the click that would be
  // lost.
  await summary.click()
  await expect.element(summary).toHaveAttribute('aria-selected', 'true')
})

test('captions, which float over the lower part of the screen, cover neither a notice nor a question', async () => {
  // Set before rendering, so that the captions count as open from the first answer on.
  fakeDesktop.handle(liveCaptions.getState, () => ({ available: true, open: true }))
  render(
    <>
      <Dialog defaultOpen>
        <DialogContent aria-describedby={undefined}>
          <DialogTitle>May we keep your voice?</DialogTitle>
          <div className="shrink-0" style={{ height: 600 }} />
        </DialogContent>
      </Dialog>
      <ActivityHosts />
    </>,
  )
  await expect.element(page.getByRole('dialog')).toBeVisible()
  notify('success', 'Forgotten', { duration: Infinity })
  const middles = () =>
    [page.getByRole('dialog'), page.getByText('Forgotten')].map((each) => {
      const { top, bottom } = each.element().getBoundingClientRect()
      // True when the middle lies more than 50 pixels above that of the window and more than 220
      // pixels stay free below. In a window 1000 high, a box from 40 to 700 passes with its middle
      // at 370 and its end before 780. Centred from 170 to 830 it has its middle at 500 and fails.
      return (top + bottom) / 2 < innerHeight / 2 - 50 && bottom < innerHeight - 220
    })
  await expect.poll(middles).toEqual([true, true])
  fakeDesktop.push(liveCaptions.onState, { available: true, open: false })
  // With the captions closed the dialog is centred again and the toast is back at the bottom, so
  // neither passes.
  await expect.poll(middles).toEqual([false, false])
})

test('whoever is elsewhere when a reminder comes finds its button until the meeting has begun', async () => {
  // Only timeouts and the date are faked. Animation frames stay real, so the page can still draw.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  // Stands for a user who is in another window.
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(false)
  onTestFinished(() => {
    hasFocus.mockRestore()
    vi.useRealTimers()
  })
  render(<ActivityHosts />)
  const startTime = Date.now() + 5 * MINUTE
  fakeDesktop.push(calendar.onReminder, { eventId: 'e', title: 'Weekly', startTime })
  const button = page.getByRole('button', { name: 'Record', exact: true })
  await expect.element(button).toBeVisible()
  // This is the very start of the meeting, and the button must still be there. Two minutes later,
  // seven after the reminder, it must be gone.
  await vi.advanceTimersByTimeAsync(5 * MINUTE)
  await expect.element(button).toBeVisible()
  await vi.advanceTimersByTimeAsync(2 * MINUTE)
  await expect.element(button).not.toBeInTheDocument()

  // The second round hides the page as well. The toast's time must not run out while nobody can
  // see it, even when the start of the meeting is reached.
  const isMinimised = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  onTestFinished(() => isMinimised.mockRestore())
  fakeDesktop.push(calendar.onReminder, { eventId: 'f', title: 'Later', startTime: Date.now() + 15 * MINUTE })
  await expect.element(button).toBeVisible()
  await vi.advanceTimersByTimeAsync(15 * MINUTE)
  await expect.element(button).toBeVisible()
  isMinimised.mockReturnValue(false)
  // The faked getter fires no event of its own, so the page's return has to be announced by hand.
  document.dispatchEvent(new Event('visibilitychange'))
  // The toast's timeout must be set before the clock is moved on, or the two minutes would pass
  // without it.
  await expect.poll(vi.getTimerCount, { message: 'its time runs' }).toBe(1)
  await vi.advanceTimersByTimeAsync(2 * MINUTE)
  await expect.element(button).not.toBeInTheDocument()
})

test('the other toasts go in their time after Undo was pressed in one', async () => {
  render(
    <>
      <input />
      <Toasts />
    </>,
  )
  // Never ends by itself, so only the press on Undo can remove it.
  notify('success', 'Deleted', { duration: Infinity, action: { label: 'Undo', onClick: () => {} } })
  for (const title of ['Renamed', 'Copied']) notify('success', title, { duration: 2000 })
  // The pointer is left where the toast was, and Sonner still takes it to be over the list.
  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.element(page.getByText('Deleted')).not.toBeInTheDocument()
  // Moving onto the field is what makes `Toasts` send the list the `mouseout` it missed, and the
  // clocks of the other two run again.
  await page.getByRole('textbox').hover()
  for (const title of ['Renamed', 'Copied']) await expect.element(page.getByText(title)).not.toBeInTheDocument()
})

// The toast lies outside the floating element, so a press on it could count as a press outside and
// close it. A dialog and a sheet are held to the same rule.
test.each([
  {
    kind: 'a dialog',
    element: (
      <Dialog defaultOpen>
        <DialogContent aria-describedby={undefined}>
          <DialogTitle>Title</DialogTitle>
        </DialogContent>
      </Dialog>
    ),
  },
  {
    kind: 'a sheet',
    element: (
      <Sheet defaultOpen>
        <SheetContent aria-describedby={undefined}>
          <SheetTitle>Title</SheetTitle>
        </SheetContent>
      </Sheet>
    ),
  },
])('$kind stays open when Undo is pressed in a toast', async ({ element }) => {
  render(
    <>
      {element}
      <Toasts />
    </>,
  )
  const floating = page.getByRole('dialog')
  await expect.element(floating).toBeVisible()
  const undo = vi.fn()
  notify('success', 'Added', { action: { label: 'Undo', onClick: undo } })
  await page.getByRole('button', { name: 'Undo' }).click()
  // Once the toast has gone the press has been dealt with, and the state checked below is the one
  // after it.
  await expect.element(page.getByText('Added')).not.toBeInTheDocument()
  expect(undo).toHaveBeenCalledOnce()
  // Asks for the state and not for visibility, since an element that is closing can still be seen
  // while it fades.
  await expect.element(floating).toHaveAttribute('data-state', 'open')
})
