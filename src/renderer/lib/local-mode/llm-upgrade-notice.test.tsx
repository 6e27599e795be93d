import { Toasts } from '@renderer/components/activity/Toasts'
import { useDesktopSettingsStore } from '@renderer/lib/settings'
import { fakeLocalMode, LLM } from '@test/pages/fake-local-mode'
import { render } from '@test/pages/render'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { offerLlmUpgrade } from './llm-upgrade-notice'

const OLD = 'qwen3.5-27b-ud-q4-k-xl'

test.each([
  ['Download (16.6 GB)', 'accepted', [LLM.xl]],
  ['Keep this one', 'declined', []],
])('a newer model is offered until the person has answered: %s', async (button, answer, downloads) => {
  const computer = fakeLocalMode({ ready: [OLD] })
  render(<Toasts />)
  await offerLlmUpgrade()
  await offerLlmUpgrade()
  await page.getByRole('button', { name: button }).click()
  expect(useDesktopSettingsStore.getState().values).toEqual({ [`llm_upgrade_notice:${LLM.xl}`]: answer })
  expect(computer.downloads()).toEqual(downloads)

  await expect.element(page.getByRole('button', { name: button })).not.toBeInTheDocument()
  await offerLlmUpgrade()
  expect(page.getByRole('button', { name: button }).query()).toBeNull()
})
