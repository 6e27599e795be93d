import { renderHook } from '@test/pages/render'
import { useLocation, useNavigate } from 'react-router'
import { expect, test, vi } from 'vitest'
import { useOneTimeParams } from './use-one-time-params'

test('what is handed over is acted on once, and going back to the page does not repeat it', async () => {
  const act = vi.fn()
  const { result: router } = renderHook(
    () => {
      useOneTimeParams({ state: ['askQuestion'], query: ['quicknote'] }, act)
      return { location: useLocation(), navigate: useNavigate() }
    },
    { route: '/record?quicknote=true' },
  )
  await expect.poll(() => router.current.location.search).toBe('')

  router.current.navigate('/ask?on=computer', { state: { askQuestion: 'Why?', from: 'home' } })
  await expect.poll(() => router.current.location.state).toEqual({ from: 'home' })
  expect(router.current.location.search).toBe('?on=computer')
  router.current.navigate(-1)
  await expect.poll(() => router.current.location.pathname).toBe('/record')

  expect(act.mock.calls).toEqual([[{ quicknote: 'true' }], [{ askQuestion: 'Why?' }]])
})
