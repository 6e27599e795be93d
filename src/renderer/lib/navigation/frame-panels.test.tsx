import { render } from '@test/pages/render'
import { expect, onTestFinished, test } from 'vitest'
import { useClosePanelsOnPageChange, useFramePanels } from './frame-panels'

function Window({ pathname }: { pathname: string }) {
  useClosePanelsOnPageChange(pathname)
  return null
}

test('the next page closes the panels of the last one, but not one that was opened while it loaded', () => {
  const { hash } = location
  onTestFinished(() => {
    location.hash = hash
    useFramePanels.getState().close()
  })
  const { rerender } = render(<Window pathname="/" />)

  location.hash = '#/calendar?day=1'
  useFramePanels.getState().open('search')
  rerender(<Window pathname="/calendar" />)
  expect(useFramePanels.getState().openPanel).toBe('search')

  location.hash = '#/people'
  rerender(<Window pathname="/people" />)
  expect(useFramePanels.getState().openPanel).toBeNull()
})
