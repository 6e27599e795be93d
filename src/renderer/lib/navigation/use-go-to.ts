import { useCallback } from 'react'
import { type NavigateOptions, useLocation, useNavigate } from 'react-router'

/** Goes to an address as a link does: when it is on screen already, Back gets no second entry for it. */
export function useGoTo(): (to: string, options?: NavigateOptions) => void {
  const navigate = useNavigate()
  const { pathname, search } = useLocation()
  return useCallback(
    (to, options) => void navigate(to, { replace: to === pathname + search, ...options }),
    [navigate, pathname, search],
  )
}
