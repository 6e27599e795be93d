import { renderHook } from '@test/pages/render'
import { useLocation, useNavigate } from 'react-router'
import { expect, onTestFinished, test } from 'vitest'
import { pageHistory } from './page-history'
import { useGoBackTo } from './use-go-to'

test('Back leaves a list at once to which its own button has led back', async () => {
  const { state } = history
  onTestFinished(() => {
    history.replaceState(state, '')
    pageHistory.reset()
  })
  const { result: router } = renderHook(() => ({
    address: useLocation(),
    navigate: useNavigate(),
    goBackTo: useGoBackTo(),
  }))
  const isAt = (href: string) =>
    expect.poll(() => router.current.address.pathname + router.current.address.search).toBe(href)
  for (const [at, href] of ['/', '/people', '/people?person=bo'].entries()) {
    if (at > 0) router.current.navigate(href)
    await isAt(href)
    pageHistory.record(at, href, 'PUSH')
    history.replaceState({ idx: at }, '')
  }
  router.current.goBackTo('/people')
  await isAt('/people')
  router.current.navigate(-1)
  await isAt('/')
})
