import { useCallback, useLayoutEffect, useRef } from 'react'
import { type NavigateOptions, useLocation, useNavigate } from 'react-router'
import { isLeavingPage } from './page-history'

/** For the end of a request: whoever has left the page meanwhile is not called back from the next one. */
export function useNavigateUnlessLeft(): (to: string, options?: NavigateOptions) => void {
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const hasLeft = useRef(false)
  // As the next page appears. Other effects end some time after that.
  useLayoutEffect(() => {
    hasLeft.current = false
    return () => {
      hasLeft.current = true
    }
  }, [])
  return useCallback(
    (to, options) => {
      if (!hasLeft.current && !isLeavingPage(pathname)) void navigate(to, options)
    },
    [navigate, pathname],
  )
}
