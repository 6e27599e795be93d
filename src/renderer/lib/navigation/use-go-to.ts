import { useCallback } from 'react'
import { type NavigateOptions, useLocation, useNavigate } from 'react-router'
import { previousAddress } from './page-history'

/** Goes to an address as a link does: when it is on screen already, Back gets no second entry for it. */
export function useGoTo(): (to: string, options?: NavigateOptions) => void {
  const navigate = useNavigate()
  const { pathname, search } = useLocation()
  return useCallback(
    (to, options) => void navigate(to, { replace: to === pathname + search, ...options }),
    [navigate, pathname, search],
  )
}

/** For a button that leads back to a list. Where the list was the page before, Back gets no second entry for it. */
export function useGoBackTo(): (href: string) => void {
  const navigate = useNavigate()
  return useCallback(
    (href) => void (previousAddress() === href ? navigate(-1) : navigate(href, { replace: true })),
    [navigate],
  )
}
