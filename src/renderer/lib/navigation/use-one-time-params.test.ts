import { renderHook } from '@test/pages/render'
import { useLocation, useNavigate } from 'react-router'
import { expect, onTestFinished, test, vi } from 'vitest'
import { useOneTimeParams } from './use-one-time-params'

function arriveAt(route: string) {
  const act = vi.fn()
  const { result: router } = renderHook(
    () => {
      useOneTimeParams({ state: ['askQuestion'], query: ['quicknote'] }, act)
      return { location: useLocation(), navigate: useNavigate() }
    },
    { route },
  )
  return { act, router }
}

test('what is handed over is acted on once, and going back to the page does not repeat it', async () => {
  const { act, router } = arriveAt('/record?quicknote=true')
  await expect.poll(() => router.current.location.search).toBe('')

  router.current.navigate('/ask?on=computer', { state: { askQuestion: 'Why?', from: 'home' } })
  await expect.poll(() => router.current.location.state).toEqual({ from: 'home' })
  expect(router.current.location.search).toBe('?on=computer')
  router.current.navigate(-1)
  await expect.poll(() => router.current.location.pathname).toBe('/record')

  expect(act.mock.calls).toEqual([[{ quicknote: 'true' }], [{ askQuestion: 'Why?' }]])
})

test('whoever moves on before the page is there is not called back, and finds nothing repeated on the way back', async () => {
  const address = location.hash
  onTestFinished(() => history.replaceState(history.state, '', address || location.pathname + location.search))
  history.replaceState(history.state, '', '#/library')
  const { act, router } = arriveAt('/record?quicknote=true')
  await expect.poll(() => act.mock.calls).toEqual([[{ quicknote: 'true' }]])
  expect(router.current.location.search).toBe('?quicknote=true')

  router.current.navigate('/library')
  await expect.poll(() => router.current.location.pathname).toBe('/library')
  history.replaceState(history.state, '', '#/record')
  router.current.navigate(-1)
  await expect.poll(() => router.current.location).toMatchObject({ pathname: '/record', search: '' })
  expect(act).toHaveBeenCalledTimes(1)
})
