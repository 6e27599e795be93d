import { localStore } from '@renderer/lib/local-store'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { render } from '@test/pages/render'
import { useRef } from 'react'
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { resetAllHelpDismissals } from './dismissals'
import { HotspotBeacon } from './HotspotBeacon'
import { BannerCard } from './SectionHelp'
import { transcribeHubHelp } from './sections'

beforeEach(async () => {
  resetAllHelpDismissals()
  await pushCurrentUserToMain(null)
})

const gotIt = page.getByRole('button', { name: 'Got it' })
const banner = <BannerCard {...transcribeHubHelp} content={transcribeHubHelp.banner} />

test('a banner that was closed stays away, until another account signs in or all hints are wanted again', async () => {
  render(banner)
  await gotIt.click()
  await expect.element(gotIt).not.toBeInTheDocument()
  expect(localStore.read('qv_help_anon_banner_transcribe-hub')).toBe('1')
  const { unmount } = render(banner)
  await expect.element(gotIt).not.toBeInTheDocument()
  unmount()

  await pushCurrentUserToMain('mara')
  render(banner).unmount()
  const other = render(banner)
  await expect.element(gotIt).toBeVisible()
  other.unmount()

  await pushCurrentUserToMain(null)
  localStore.write('another-key', '1')
  render(banner)
  resetAllHelpDismissals()
  await expect.element(gotIt.first()).toBeVisible()
  expect(localStore.read('another-key')).toBe('1')
})

function Page() {
  const button = useRef<HTMLButtonElement>(null)
  return (
    <>
      <button ref={button} type="button">
        Camera
      </button>
      <p id="notes">Words to select</p>
      <p id="outside">Other words</p>
      <HotspotBeacon hotspotKey="camera" title="Show it" body="Takes a picture." anchorRef={button} />
      <HotspotBeacon
        trigger="first-selection"
        hotspotKey="notes"
        title="Rewrite"
        body="With AI."
        targetSelector="#notes"
      />
    </>
  )
}

function select(selector: string) {
  const element = document.querySelector(selector)
  if (element) document.getSelection()?.selectAllChildren(element)
}

test('a beacon explains one control, and is gone once that was read', async () => {
  render(<Page />)
  const beacon = page.getByRole('button', { name: 'Hint: Show it' })
  await userEvent.hover(beacon)
  await expect.element(page.getByText('Takes a picture.')).toBeVisible()
  await gotIt.click()
  await expect.element(beacon).not.toBeInTheDocument()
})

test('another one waits until text is selected in its place', async () => {
  render(<Page />)
  const beacon = page.getByRole('button', { name: 'Hint: Rewrite' })
  select('#outside')
  await expect.element(page.getByRole('button', { name: 'Hint: Show it' })).toBeVisible()
  await expect.element(beacon).not.toBeInTheDocument()
  select('#notes')
  await expect.element(beacon).toBeVisible()
})
